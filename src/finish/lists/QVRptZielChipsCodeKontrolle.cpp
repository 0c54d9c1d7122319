#include "finish/lists/QVRptZielChipsCodeKontrolle.h"

TQVRptZielChipsCodeKontrolleForm::TQVRptZielChipsCodeKontrolleForm(QWidget* owner)
    : TChipsRunForm(owner, "QVRptZielChipsCodeKontrolleForm",
                    {.Title = "Code-Kontrolle", .ReportId = ChipReport::CodeKontrolle}) {
    miRefresh->setToolTip("Code-Kontrolle erneut ausfuehren");
    FixedIconImageIndex = 1;
}

void TQVRptZielChipsCodeKontrolleForm::BeforeWrite() {
    TChipsRunForm::BeforeWrite();
    WriteStartLine("Start Code-Kontrolle:");
}

bool TQVRptZielChipsCodeKontrolleForm::IsDue(const TZielLaeufer& laeufer) {
    return CorrectedNCKen(*ChipTeilnRpt, laeufer.NCKen()).has_value();
}

std::vector<TCorrectedRunner>
TQVRptZielChipsCodeKontrolleForm::Correct(TCardTables& db, std::span<const int> idNrs) {
    return RecheckCards(db, idNrs);
}
