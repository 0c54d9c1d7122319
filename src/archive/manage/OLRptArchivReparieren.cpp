#include "archive/manage/OLRptArchivReparieren.h"

#include "data/competition/ArchivDaten.h"
#include "data/competition/DatenVerz.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

TOLRptArchivReparierenForm::TOLRptArchivReparierenForm(QWidget* owner)
    : TOLRptWKReparierenBaseForm(owner, "OLRptArchivReparierenForm") {
    setWindowTitle("Archiv reparieren");
}

void TOLRptArchivReparierenForm::InitForm() {
    TOLRptWKReparierenBaseForm::InitForm();
    HelpContext = 8090;
    ReportWriter.SetReportId(8090001);
}

void TOLRptArchivReparierenForm::OpenRepairWK() {
    const QString verz = AppCfg().LastArchivVerz;
    // Rejects the folder of a competition, since the repair would give it the archive's settings
    // table.
    if (TidyAndTestForOtherKind(ArchivKind, verz)) {
        ShowFehlerAbort(nullptr, MLText("Archiv nicht gefunden") + ": " + ToSystemPath(verz));
    }
    WKDaten = std::make_unique<TRepairDaten<TArchivDaten>>();
    WKDaten->Create(verz);
}

QString TOLRptArchivReparierenForm::LostSettingsText() const {
    return MLText("Die Einstellungen des Archivs waren beschaedigt.") + '\n' +
           MLText("Geben Sie bitte seinen Namen und sein Datum neu ein.");
}
