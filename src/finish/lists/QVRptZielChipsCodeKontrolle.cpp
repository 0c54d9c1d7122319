#include "finish/lists/QVRptZielChipsCodeKontrolle.h"

#include "finish/cards/ManualDecision.h"

TQVRptZielChipsCodeKontrolleForm::TQVRptZielChipsCodeKontrolleForm(QWidget* owner)
    : TChipsRunForm(owner, "QVRptZielChipsCodeKontrolleForm",
                    {.Title = "Code-Kontrolle", .ReportId = ChipReport::CodeKontrolle}) {
    miRefresh->setToolTip("Code-Kontrolle erneut ausfuehren");
    FixedIconImageIndex = 1;
}

void TQVRptZielChipsCodeKontrolleForm::BeforeWrite() {
    TChipsRunForm::BeforeWrite();
    manuallyDecided_.clear();
    unchecked_.clear();
    WriteBeginLine("Start Code-Kontrolle:");
}

bool TQVRptZielChipsCodeKontrolleForm::InspectForCorrection(const TZielLaeufer& laeufer) {
    const TWKZeit ziel = TWKZeit().Init(laeufer.Ziel, laeufer.NCKen());
    // Runners of a class without any courses aren't reported as unchecked.
    const TRaceKat* const kat = laeufer.Staffel->Kat;
    const bool hasBahnen =
        kat && std::ranges::any_of(kat->Bahnen(), [](int bahnNr) { return bahnNr > 0; });
    const bool wasOnlyTried = IsTrialReading(*AktWK(), *ChipTeilnRpt,
                                             TrialReadingFactsOf(*laeufer.Staffel, laeufer.Leg()));
    if (hasBahnen && ChipTeilnRpt->Sollposten.isEmpty() && !wasOnlyTried)
        unchecked_.push_back(laeufer.IdNr);
    if (laeufer.IsDecided) manuallyDecided_.push_back(laeufer.IdNr);
    return !laeufer.IsDecided && !wasOnlyTried && CorrectedResult(*ChipTeilnRpt, ziel);
}

std::vector<TCorrectedRunner>
TQVRptZielChipsCodeKontrolleForm::CorrectRunners(TCardTables& db, std::span<const int> idNrs) {
    return CorrectResultsFromCards(db, idNrs);
}

void TQVRptZielChipsCodeKontrolleForm::AfterWrite() {
    WriteRunners("Von Hand gewertet und nicht geaendert:", manuallyDecided_);
    WriteRunners("Ohne Bahn oder Kombination, daher nicht geprueft:", unchecked_);
    TChipsRunForm::AfterWrite();
}

void TQVRptZielChipsCodeKontrolleForm::WriteRunners(const char* title,
                                                    const std::vector<int>& idNrs) {
    if (idNrs.empty()) return;
    WriteBetweenBlankLines(MLText(title));
    for (const int idNr : idNrs) WriteTeilnZeile(*Snapshot().FindLaeufer(idNr));
}
