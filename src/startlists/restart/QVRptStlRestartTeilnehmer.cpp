#include "startlists/restart/QVRptStlRestartTeilnehmer.h"

#include "data/rules/XtraLNr.h"
#include "framework/grid/GridCells.h"

static constexpr auto ClubText = "Club"; // column of the selection

TQVRptStlRestartTeilnehmerForm::TQVRptStlRestartTeilnehmerForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlRestartTeilnehmerForm",
                        "Neustart - Startliste Staffeln einzeln", 4090014, zlLaeufer) {
    DefineMemAuswahl({{TeilnSt::IdNr, ftInteger},
                      {Teiln::StartNr, ftInteger},
                      {TeilnSt::LNr, ftInteger},
                      {TeilnSt::Start, ftInteger},
                      {Kat::KatKurz, ftString},
                      {ClubText, ftString},
                      {Teiln::StBez, ftString},
                      {TeilnSt::Name, ftString},
                      {TeilnSt::Vorname, ftString}},
                     {.Key = TeilnSt::IdNr,
                      .SortBy = {Teiln::StartNr, TeilnSt::LNr},
                      .Name = TeilnSt::Name,
                      .Vorname = TeilnSt::Vorname},
                     {{TeilnSt::IdNr, "Eingabereihenfolge", 60, cvHidden},
                      {Teiln::StartNr, "Startnr", 80},
                      {TeilnSt::LNr, "QV_Strecke", 80},
                      {TeilnSt::Start, "Start", 80, cvShown, ZeitCells()},
                      {Kat::KatKurz, "Kategorie", 90},
                      {ClubText, "Verein", 200},
                      {Teiln::StBez, "Bez", 90},
                      {TeilnSt::Name, "Nachname", 130},
                      {TeilnSt::Vorname, "Vorname", 110}});
    ShowColumnAsLeg(TeilnSt::LNr);
    ZeitColumn = TeilnSt::Start;
}

void TQVRptStlRestartTeilnehmerForm::FillMemAuswahl() {
    for (const TStlStart& start : TStartliste::RestartLaeufer(Startliste().Staffeln())) {
        if (start.Strecke().Start == Zeit::Keine && !start.LacksStart()) continue;
        const auto& [staffel, laeufer] = start;
        AppendAuswahlRow({}, {{TeilnSt::IdNr, laeufer->IdNr},
                              {Teiln::StartNr, staffel->StartNr},
                              {TeilnSt::LNr, SortLNr(laeufer->LNr)},
                              {TeilnSt::Start, start.Strecke().Start},
                              {Kat::KatKurz, staffel->KatKurz()},
                              {ClubText, staffel->Club->Text(false)},
                              {Teiln::StBez, staffel->StBez},
                              {TeilnSt::Name, laeufer->Nachname},
                              {TeilnSt::Vorname, laeufer->Vorname}});
    }
}

void TQVRptStlRestartTeilnehmerForm::BeforeWrite() {
    TQVRptStlBaseForm::BeforeWrite();
    written_.clear();
}

void TQVRptStlRestartTeilnehmerForm::WriteRecord(int idNr, TGridRecord) {
    const auto start = Startliste().FindLaeufer(idNr);
    if (!start) return;
    WriteStart(*start);
    written_.push_back(*start);
}

void TQVRptStlRestartTeilnehmerForm::AfterWrite() {
    ReportWriter.WriteLeer();
    WriteOutdatedStarts(written_);
    TQVRptStlBaseForm::AfterWrite();
}
