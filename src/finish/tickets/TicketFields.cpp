#include "finish/tickets/TicketFields.h"

#include "data/export/ClubExport.h"
#include "data/export/QVLabels.h"
#include "data/race/RaceReader.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "finish/protocol/RunnerColumns.h"

void DefineTicketFields(ILabelFieldDefs& labelLayout) {
    labelLayout.InsertFeldDefs({Feld::Gesamtzeit, Feld::Zielzeit, Feld::Zeit, Feld::GutZeit,
                                Feld::StrafZeit, Feld::NCKommentar});
    DefineTeilnLabelFields(labelLayout);
    DefineTeilnStLabelFields(labelLayout);
    ClubLabelFields(labelLayout);
}

bool WriteTicketFields(ILabelPrint& label, int idNr, const TQVExportDBs& dbs,
                       const TListFormats& formats) {
    if (!LoadLabelTeilnSt(label, idNr, 0, formats.NameLayout, false, dbs)) return false;
    const int team = dbs.TeilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    if (!LoadLabelTeiln(label, team, formats.Anzeige, dbs)) return false;
    ClubLabelLoad(label, dbs.TeilnDB.FieldByName(Teiln::ClubNr).Value(), dbs.ClubDB);

    const TWKZeitFormat format = formats.Anzeige.WKZeitFormat;
    const TRaceLauf lauf = ReadLauf(dbs.TeilnStDB, dbs.TeilnDB, dbs.KatDB);
    label.DeleteFields(Feld::Startzeit); // removes the team's start
    label.WriteFeld(formats.ZeitText(lauf.Start), Feld::Startzeit);
    label.WriteFeld(formats.ZeitText(lauf.Ziel.Wert), Feld::Zielzeit);
    label.WriteFeld(lauf.Einzel.ToWKZeit(format).RptText(), Feld::Zeit);
    label.WriteFeld(lauf.Gesamt.ToWKZeit(format).RptText(), Feld::Gesamtzeit);
    return true;
}
