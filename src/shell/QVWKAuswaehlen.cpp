#include "shell/QVWKAuswaehlen.h"

#include "data/competition/DamagedData.h"
#include "data/competition/QVWKDaten.h"
#include "framework/config/QVAppCfg.h"

TQVWKAuswaehlenForm::TQVWKAuswaehlenForm(QWidget* owner)
    : TOLWKAuswaehlenForm(owner, "QVWKAuswaehlenForm", WettkampfKind) {
    setWindowTitle("Wettkampf auswaehlen");
}

void TQVWKAuswaehlenForm::InitForm() {
    TOLWKAuswaehlenForm::InitForm();
    HelpContext = 1010;
}

// Also accepts a damaged competition, so that it can be repaired.
void TQVWKAuswaehlenForm::OpenWKDaten(const QString& wkVerz) {
    isDamaged_ = false;
    try {
        TQVWKDaten().Create(wkVerz);
    } catch (const EDamagedData&) {
        isDamaged_ = true;
    }
}

void TQVWKAuswaehlenForm::SaveData() {
    TOLWKAuswaehlenForm::SaveData();
    if (!isDamaged_) return;
    SetDamagedWKVerz(NeuWKVerz);
    AppCfg().LastWKVerz.clear(); // no competition is open
}
