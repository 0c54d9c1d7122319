#include "archive/manage/OLArchivAuswaehlen.h"

#include "data/competition/ArchivDaten.h"
#include "data/competition/DamagedData.h"

TOLArchivAuswaehlenForm::TOLArchivAuswaehlenForm(QWidget* owner)
    : TOLWKAuswaehlenForm(owner, "OLArchivAuswaehlenForm", ArchivKind) {
    setWindowTitle("Archiv auswaehlen");
}

void TOLArchivAuswaehlenForm::InitForm() {
    TOLWKAuswaehlenForm::InitForm();
    HelpContext = 8040;
}

void TOLArchivAuswaehlenForm::OpenWKDaten(const QString& wkVerz) {
    try {
        TArchivDaten().Create(wkVerz);
    } catch (const EDamagedData&) {
        // Accepts a damaged archive: the user must select it before he can repair it.
    }
}
