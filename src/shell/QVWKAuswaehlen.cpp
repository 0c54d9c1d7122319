#include "shell/QVWKAuswaehlen.h"

#include "data/competition/QVWKDaten.h"

TQVWKAuswaehlenForm::TQVWKAuswaehlenForm(QWidget* owner)
    : TOLWKAuswaehlenForm(owner, "QVWKAuswaehlenForm", WettkampfVerz) {
    setWindowTitle("Wettkampf auswaehlen");
}

void TQVWKAuswaehlenForm::InitForm() {
    TOLWKAuswaehlenForm::InitForm();
    HelpContext = 1010;
}

void TQVWKAuswaehlenForm::OpenWKDaten(const QString& wkVerz) {
    TQVWKDaten().Create(wkVerz);
}
