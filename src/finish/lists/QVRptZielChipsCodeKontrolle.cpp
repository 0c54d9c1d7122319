#include "finish/lists/QVRptZielChipsCodeKontrolle.h"

TQVRptZielChipsCodeKontrolleForm::TQVRptZielChipsCodeKontrolleForm(QWidget* owner)
    : TChipsRunForm(owner, "QVRptZielChipsCodeKontrolleForm",
                    {.Title = "Code-Kontrolle", .ReportId = ChipReport::CodeKontrolle}) {
    miRefresh->setToolTip("Code-Kontrolle erneut ausfuehren");
    FixedIconImageIndex = 1;
}

void TQVRptZielChipsCodeKontrolleForm::BeforeWrite() {
    TChipsRunForm::BeforeWrite();
    kept_.clear();
    WriteStartLine("Start Code-Kontrolle:");
}

bool TQVRptZielChipsCodeKontrolleForm::IsDue(const TZielLaeufer& laeufer) {
    const TWKZeit ziel = TWKZeit().Init(laeufer.Ziel, laeufer.NCKen());
    if (IsKeptByHand(*ChipTeilnRpt, ziel)) kept_.push_back(laeufer.IdNr);
    return CorrectedNCKen(*ChipTeilnRpt, ziel).has_value();
}

std::vector<TCorrectedRunner>
TQVRptZielChipsCodeKontrolleForm::Correct(TCardTables& db, std::span<const int> idNrs) {
    return RecheckCards(db, idNrs);
}

void TQVRptZielChipsCodeKontrolleForm::AfterWrite() {
    if (!kept_.empty()) {
        WriteBetweenBlanks(MLText("Von Hand gewertet und nicht geaendert:"));
        for (const int idNr : kept_) WriteTeilnZeile(*Stand().FindLaeufer(idNr));
    }
    TChipsRunForm::AfterWrite();
}
