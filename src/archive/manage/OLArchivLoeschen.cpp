#include "archive/manage/OLArchivLoeschen.h"

TOLArchivLoeschenForm::TOLArchivLoeschenForm(QWidget* owner)
    : TOLWKLoeschenForm(owner, "OLArchivLoeschenForm", ArchivKind,
                        "Das gewaehlte Archiv wird geloescht.") {
    setWindowTitle("Archiv loeschen");
    btn_OK->setToolTip("Das markierte Archiv loeschen");
}

void TOLArchivLoeschenForm::InitForm() {
    TOLWKLoeschenForm::InitForm();
    HelpContext = 8060;
}
