#include "shell/QVWKLoeschen.h"

TQVWKLoeschenForm::TQVWKLoeschenForm(QWidget* owner)
    : TOLWKLoeschenForm(owner, "QVWKLoeschenForm", WettkampfKind,
                        "Der gewaehlte Wettkampf wird geloescht.") {
    setWindowTitle("Wettkampf loeschen");
    btn_OK->setToolTip("Den markierten Wettkampf loeschen");
}

void TQVWKLoeschenForm::InitForm() {
    TOLWKLoeschenForm::InitForm();
    HelpContext = 1100;
}
