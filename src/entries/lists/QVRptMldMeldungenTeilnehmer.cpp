#include "entries/lists/QVRptMldMeldungenTeilnehmer.h"

#include "data/rules/names/LookupTexts.h"
#include "framework/grid/GridCells.h"

// Fields of the selection.
static constexpr auto Verein = "Verein";
static constexpr auto Start = "Start";

TQVRptMldMeldungenTeilnehmerForm::TQVRptMldMeldungenTeilnehmerForm(QWidget* owner)
    : TQVRptMldMeldungenTeilnehmerForm(
          owner, "QVRptMldMeldungenTeilnehmerForm",
          {.Title = "Meldungen - Staffeln einzeln", .ReportId = 2010005, .RentedId = 2010018}) {}

TQVRptMldMeldungenTeilnehmerForm::TQVRptMldMeldungenTeilnehmerForm(QWidget* owner, const char* name,
                                                                   const TMldListe& liste)
    : TQVRptMldMeldungenBaseForm(owner, name, liste) {
    DefineMemAuswahl({{Teiln::IdNr, ftInteger},
                      {Teiln::StartNr, ftInteger},
                      {Verein, ftString},
                      {Teiln::StBez, ftString},
                      {Kat::KatKurz, ftString},
                      {Start, ftInteger}},
                     {.Key = Teiln::IdNr, .SortBy = {Teiln::IdNr}},
                     {{Teiln::IdNr, "Eingabereihenfolge", 160},
                      {Teiln::StartNr, "Startnr", 80},
                      {Verein, "Verein", 220},
                      {Teiln::StBez, "Bez", 140},
                      {Kat::KatKurz, "Kategorie", 100},
                      {Start, "Start", 90, cvShown, ZeitCells()}});
}

void TQVRptMldMeldungenTeilnehmerForm::FillMemAuswahl() {
    const TMeldungen meldungen(KatDB, ClubDB, TeilnDB, nullptr);
    for (const auto& [idNr, staffel] : meldungen.Staffeln()) {
        if (staffel.IsReserve) continue;
        AppendAuswahlRow({}, {{Teiln::IdNr, idNr},
                              {Teiln::StartNr, staffel.StartNr},
                              {Verein, FormatClubOrtAbk(staffel.Club->Ort, staffel.Club->Abk)},
                              {Teiln::StBez, staffel.StBez},
                              {Kat::KatKurz, staffel.Kat->KatKurz},
                              {Start, staffel.Kat->StartZ1}});
    }
}

TZNGridColumn* TQVRptMldMeldungenTeilnehmerForm::GetZeitColumn() {
    return &tvReportAuswahl->Column(Start);
}

void TQVRptMldMeldungenTeilnehmerForm::WriteRecord(int idNr, TGridRecord) {
    if (const TMldStaffel* const staffel = Meldungen().FindStaffel(idNr)) WriteStaffel(*staffel, 0);
}
