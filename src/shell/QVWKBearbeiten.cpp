#include "shell/QVWKBearbeiten.h"

#include "base/Abort.h"
#include "data/competition/DatenVerz.h"
#include "data/dialogs/ConfirmNullzeit.h"
#include "data/rules/times/Nullzeit.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"

namespace {
constexpr int SettingsImage = 5; // index in imlMenuWK
} // namespace

TQVWKBearbeitenForm::TQVWKBearbeitenForm(QWidget* owner)
    : TOLWKNeuBearbeitenBaseForm(owner, "QVWKBearbeitenForm") {
    setWindowTitle("Wettkampf-Einstellungen bearbeiten");
    fld_aktWKVerz->setReadOnly(true);
    btn_CSCfg = Named("btn_CSCfg", new TZNButton);
    btn_CSCfg->setText("Chip-System");
    btn_CSCfg->setToolTip("Einstellungen fuer das Chip-System");
    btn_CSCfg->SetImage(&ImageModul().imlMenuWK, SettingsImage);
    btn_CSCfg->OnClick = [this] { btn_CSCfgClick(); };
    BottomPanel->Items->insertWidget(0, btn_CSCfg);
}

void TQVWKBearbeitenForm::InitForm() {
    HelpContext = 1030;
}

void TQVWKBearbeitenForm::InitData() {
    AktWK()->ReadWKCfg();
    shown_ = AktWK()->Settings();
    fld_aktDatenVerz->setText(ToSystemPath(AppCfg().aktDatenVerz));
    fld_aktWKVerz->setText(ToSystemPath(AktWK()->aktWKVerz));
    ShowValues(*AktWK());
}

void TQVWKBearbeitenForm::ValidateData() {
    CheckValues();
    if (!ConfirmNullzeitChange(this, *AktWK(), fld_Nullzeit->Wert())) Abort();
    if (!ConfirmDateChange(this, *AktWK(), fld_nzDatum->Date())) Abort();
    ConfirmChangeOnServer(this, AktWK()->aktWKVerz);
}

// Reads the settings again first, since other PCs may have changed them.
void TQVWKBearbeitenForm::SaveData() {
    TQVWKDaten& wk = *AktWK();
    wk.ReadWKCfg();
    const int formerNullzeit = wk.NullZeit;
    const QDate formerTag = wk.NzDatum.date();
    ApplyValuesTo(wk);
    wk.MergeChangesOfOtherPCs(shown_);
    const bool checkPunches = wk.ChipOptions.ChipOptionsOK &&
                              (formerNullzeit != wk.NullZeit || formerTag != wk.NzDatum.date());
    StoreWKCfgAndShiftTimes(wk, formerNullzeit, HelpContext);
    if (checkPunches) wk.CheckStempelZeiten();
}

// Opens the settings of the punching system. They include the day and the zero time, too, so this
// dialog stores its values first and reads them again afterwards.
void TQVWKBearbeitenForm::btn_CSCfgClick() {
    const QPointer<QWidget> self = this;
    btn_OKClick();
    SetModalResult(mrNone);
    AktWK()->EditChipOptions(this, btn_CSCfg, true, false);
    if (!self || !AktWK()) return;
    shown_ = AktWK()->Settings();
    ShowValues(*AktWK());
}
