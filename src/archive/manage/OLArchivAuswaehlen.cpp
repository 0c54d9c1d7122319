#include "archive/manage/OLArchivAuswaehlen.h"

#include "data/competition/ArchivDaten.h"

TOLArchivAuswaehlenForm::TOLArchivAuswaehlenForm(QWidget* owner)
    : TOLWKAuswaehlenForm(owner, "OLArchivAuswaehlenForm", ArchivVerz) {
    setWindowTitle("Archiv auswaehlen");
}

void TOLArchivAuswaehlenForm::InitForm() {
    TOLWKAuswaehlenForm::InitForm();
    HelpContext = 8040;
}

void TOLArchivAuswaehlenForm::OpenWKDaten(const QString& wkVerz) {
    TArchivDaten().Create(wkVerz);
}
