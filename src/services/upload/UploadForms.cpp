#include "services/upload/UploadForms.h"

#include "framework/basics/TextWriter.h"
#include "services/upload/RadioControlList.h"

static constexpr int ZwischenergebnisCode = 6120001;

TUploadStlForm::TUploadStlForm(QWidget* owner, const TUploadInfo& info)
    : TUploadList(owner, info, ukStartliste) {
    gb_LabelSelect->hide();
}

// --- Results ---

TUploadErgForm::TUploadErgForm(QWidget* owner, const TUploadInfo& info)
    : TAutoUpload(owner, info, ukErgebnis, ErgCode::Kat) {
    fld_MitNamen->SetReadOnly(true);
    fld_ErgKatOffzExt->SetReadOnly(true);
}

void TUploadErgForm::ReadSettings() {
    TAutoUpload::ReadSettings();
    listMitNamen_ = fld_MitNamen->isChecked();
    listOffzExt_ = fld_ErgKatOffzExt->isChecked();
    fld_MitNamen->setChecked(true);
    fld_ErgKatOffzExt->setChecked(true);
}

void TUploadErgForm::WriteSettings() {
    fld_MitNamen->setChecked(listMitNamen_);
    fld_ErgKatOffzExt->setChecked(listOffzExt_);
    TAutoUpload::WriteSettings();
}

// Uploads the results, and warns the user if automatic live uploads will replace them.
void TUploadErgForm::PostFile(const QString& fileName) {
    const auto isRunningLiveUpload = [this](QWidget* window) {
        auto* const live = dynamic_cast<TUploadSpErgForm*>(window);
        return live && &live->Link() == &Link() && live->IsAutoReport;
    };
    const bool isReplaced =
        std::ranges::any_of(QApplication::topLevelWidgets(), isRunningLiveUpload);
    Link().Post(UploadPath(), UploadTitle(ukErgebnis), fileName,
                isReplaced ? "Die Live-Ergebnisse laufen noch und ersetzen dieses Ergebnis. Halten "
                             "Sie sie an, wenn es bleiben soll."
                           : QString());
}

TUploadSpErgForm::TUploadSpErgForm(QWidget* owner, const TUploadInfo& info)
    : TAutoUpload(owner, info, ukLiveErgebnis, ZwischenergebnisCode) {}

// --- Radio controls ---

TUploadFpForm::TUploadFpForm(QWidget* owner, const TUploadInfo& info)
    : TUploadList(owner, info, ukFunkposten) {
    spAuswahl->hide();
    miAnsicht->hide();
}

void TUploadFpForm::WriteAll() {
    SpKatDB.SetIndexName(SpKat::ByKatNr);
    for (SpKatDB.First(); !SpKatDB.Eof(); SpKatDB.Next()) {
        TReportFelder zeile(ReportWriter, 1);
        WriteLine(zeile);
        zeile.WriteList(SpKatDB.FieldByName(SpKat::IdNr).AsInteger());
    }
}

void TUploadFpForm::WriteXMLBody(TWartebox&, TTextWriter& file) {
    SpKatDB.SetIndexName(SpKat::ByKatNr);
    file.Write(RadioControlListXML(SpKatDB, KatDB, RadioXMLNamespace(Link().Service.Name)));
}
