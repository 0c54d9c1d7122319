#include "archive/manage/OLArchivWiederherstellen.h"

#include "archive/manage/OLArchivSichern.h"
#include "data/competition/ArchivDaten.h"
#include "data/competition/WKFolders.h"
#include "framework/config/QVAppCfg.h"

namespace {

class TArchivRestoreDaten : public TArchivDaten {
protected:
    QString GetDatenUnvollstText() const override {
        return "Archivdaten in der Sicherungsdatei sind nicht vollstaendig";
    }
};

// Reads the name without opening the archive, which may be damaged or missing.
QString AktArchivBez() {
    const QString verz = AppCfg().LastArchivVerz;
    if (verz.isEmpty()) return "- " + MLText("Kein Archiv ausgewaehlt") + " -";
    return TidyAndTestWKOfApp(verz, ArchivKind.WKApp, true) ? LastInspectedWK().Bez
                                                            : QDir(verz).dirName();
}

} // namespace

TOLArchivWiederherstellenForm::TOLArchivWiederherstellenForm(QWidget* owner)
    : TOLWKWiederherstellenForm(owner, "OLArchivWiederherstellenForm"),
      fld_ArchivBez(AddArchivBez(Items)) {
    setWindowTitle("Archiv wiederherstellen");
    IsArchiv = true;
    fld_aktWKVerz->setToolTip("Archiv-Ordner");
    fld_CreateNewRestoreEvent->setText("Neues Archiv anlegen");
}

void TOLArchivWiederherstellenForm::InitData() {
    TOLWKWiederherstellenForm::InitData();
    fld_ArchivBez->setText(AktArchivBez());
}

void TOLArchivWiederherstellenForm::OpenRestoreDaten() {
    WKDaten = std::make_unique<TArchivRestoreDaten>();
    WKDaten->Create(TempVerz);
}

void TOLArchivWiederherstellenForm::SetWKApp() {
    WKapp = ArchivKind.WKApp;
}
