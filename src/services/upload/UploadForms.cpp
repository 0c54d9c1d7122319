#include "services/upload/UploadForms.h"

#include "framework/basics/TextWriter.h"
#include "services/upload/RadioControlList.h"

static constexpr int ZwischenergebnisCode = 6120001;
static constexpr char LiveEndedText[] =
    "Live-Ergebnisse beendet: Sie wuerden das hochgeladene Ergebnis ersetzen.";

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

// The service shows the last list that it gets, and live ones have no team results.
void TUploadErgForm::PostFile(const QString& fileName) {
    std::vector<QPointer<TUploadSpErgForm>> ended;
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        auto* const live = dynamic_cast<TUploadSpErgForm*>(window);
        if (live && &live->Link() == &Link() && live->EndRun()) ended.emplace_back(live);
    }
    const bool isSent = Guarded([&] {
        Link().Post(UploadPath(), UploadTitle(ukErgebnis), fileName,
                    ended.empty() ? QString() : LiveEndedText);
    });
    for (const auto& live : ended) {
        if (live) isSent ? live->ShowStatusHint(LiveEndedText) : live->ResumeRun();
    }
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
    file.Write(RadioControlListXML(SpKatDB, KatDB, GetRadioSchema(Link().Service.Name)));
}
