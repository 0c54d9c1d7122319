#include "results/lists/QVRptErgTeilnehmer.h"

static constexpr auto Staffel = "Staffel"; // a field of the selection

TQVRptErgTeilnehmerForm::TQVRptErgTeilnehmerForm(QWidget* owner, int reportCode)
    : TErgListForm(owner, "QVRptErgTeilnehmerForm", reportCode) {
    DefineMemAuswahl({{Teiln::IdNr, ftInteger},
                      {Teiln::StartNr, ftInteger},
                      {Staffel, ftString},
                      {Kat::KatKurz, ftString},
                      {Club::Nat, ftString}},
                     {.Key = Teiln::IdNr, .SortBy = {Teiln::StartNr}},
                     {{Teiln::StartNr, "Startnr", 70},
                      {Staffel, "Staffel", 300},
                      {Kat::KatKurz, "Kategorie", 100},
                      {Club::Nat, "Nat", 60}});
}

void TQVRptErgTeilnehmerForm::FillMemAuswahl() {
    for (const TErgStaffel* staffel : StaffelnByKat([](const auto&) { return true; })) {
        AppendAuswahlRow({}, {{Teiln::IdNr, staffel->IdNr},
                              {Teiln::StartNr, staffel->StartNr},
                              {Staffel, staffel->Staffel},
                              {Kat::KatKurz, staffel->Kat->KatKurz},
                              {Club::Nat, staffel->Club->Nat}});
    }
}

void TQVRptErgTeilnehmerForm::WriteRecord(int idNr, TGridRecord) {
    const TErgStaffel* staffel = Ergebnisse().FindStaffel(idNr);
    if (!staffel) return;
    const std::size_t block = ReportWriter.BeginUnbrokenBlock();
    WriteStaffel(*staffel);
    ReportWriter.EndUnbrokenBlock(block);
}
