#include "finish/tickets/TicketFields.h"

#include "data/export/ClubExport.h"
#include "data/export/QVLabels.h"
#include "data/rules/QVZeiten.h"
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
                       const TListStyle& style) {
    if (!LoadLabelTeilnSt(label, idNr, 0, style.NameLayout, false, dbs)) return false;
    const int team = dbs.TeilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    if (!LoadLabelTeiln(label, team, style.Anzeige, dbs)) return false;
    ClubLabelLoad(label, dbs.TeilnDB.FieldByName(Teiln::ClubNr).Value(), dbs.ClubDB);

    const TRunnerTimes times = GetRunnerTimes(dbs, style);
    label.DeleteFields(Feld::Startzeit); // the team's
    label.WriteFeld(style.ZeitText(times.Start), Feld::Startzeit);
    label.WriteFeld(style.ZeitText(times.Ziel), Feld::Zielzeit);
    label.WriteFeld(times.Einzelzeit.RptText(), Feld::Zeit);

    TQVZeiten zeiten(style.Anzeige.Nullzeit, dbs.TeilnDB, dbs.KatDB);
    bool notstartOK = false;
    const TWKZeit gesamt =
        zeiten.CalcGesamtzeit(GetTeilnStLNr(dbs.TeilnStDB), notstartOK, style.Anzeige.WKZeitFormat);
    label.WriteFeld(gesamt.RptText(), Feld::Gesamtzeit);
    return true;
}
