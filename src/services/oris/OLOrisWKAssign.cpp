#include "services/oris/OLOrisWKAssign.h"

#include "framework/basics/AllgemeinText.h"
#include "services/oris/OMXMLEventlist.h"

static constexpr int FootOrienteering = 1; // default if the event has no sport

TOLOrisWKAssignForm::TOLOrisWKAssignForm(QWidget* owner)
    : TAssignForm(owner, "OLOrisWKAssignForm", "Waehlen Sie den richtigen Wettkampf aus ORIS!",
                  OrisCfgHelp,
                  {{"IdNr", "Nr", 60, cvShown, ftInteger},
                   {"WKBez", "Bezeichnung", 290, cvShown, ftString},
                   {"WKNzDatum", "Datum", 85, cvShown, ftDate},
                   {"OrisWKTyp", "ol_Discipline", 140, cvShown, ftString},
                   {"SportId", "ol_Sport", 80, cvShown, ftString}}) {
    tvListe->NoDataText = "Kein Wettkampf gefunden";
    tvListe->Column("WKNzDatum").SetSortOrder(soAscending);
    StartsAtLastRow = true;
}

void TOLOrisWKAssignForm::InitWKListe(const std::vector<TImportLine>& lines) {
    using namespace OrisEventFeld;
    const TGridUpdate update(*tvListe);
    for (const TImportLine& line : lines) {
        const QDate date = OrisStrToDate(line.Text(Datum));
        const int sport = line.Int(SportIdNr);
        events_.push_back({.OrisIdNr = line.Int(IdNr),
                           .OrisWKBez = line.Text(Bez),
                           .OrisWKTyp = line.Text(Typ),
                           .OrisNzDatum = date,
                           .OrisSportIdNr = sport < 0 ? FootOrienteering : sport,
                           .OrisSportId = line.Text(SportId)});
        AddLine({IntToVar(line.Int(IdNr)), line.Text(Bez), date.isValid() ? date : QVariant(),
                 line.Text(Typ), line.Text(SportId)});
    }
}
