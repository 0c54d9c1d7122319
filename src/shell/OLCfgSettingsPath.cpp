#include "shell/OLCfgSettingsPath.h"

#include "base/Abort.h"
#include "data/backup/LogCopy.h"
#include "data/competition/WKFolders.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/CertificateFile.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

namespace {

constexpr int Code = 9010;
constexpr int EditWidth = 380;
constexpr int GroupMargin = 8;
constexpr int GroupSpacing = 6;

QVBoxLayout* SetUpGroupLayout(TZNGroupbox* group) {
    group->SetUserCanFold(false);
    group->Items->setContentsMargins(GroupMargin, GroupMargin, GroupMargin, GroupMargin);
    group->Items->setSpacing(GroupSpacing);
    return group->Items;
}

bool IsSameFolder(const QString& a, const QString& b) {
    return QFileInfo(PathAsOnDisk(a)) == QFileInfo(PathAsOnDisk(b));
}

} // namespace

// --- The dialog ---

TOLCfgSettingsPathForm::TOLCfgSettingsPathForm(QWidget* owner)
    : TBaseDlgForm(owner, "OLCfgSettingsPathForm") {
    setWindowTitle("Programm-Ordners");
    AddFolderPanel();
    AddPresetPanel();
}

void TOLCfgSettingsPathForm::AddFolderPanel() {
    FolderPanel = Named("FolderPanel", new TZNGroupbox("Ordner"));
    QFormLayout* fields = AddFormRows(SetUpGroupLayout(FolderPanel));
    fld_AppInstallVerz =
        AddRow<TZNTextEdit>(fields, "fld_AppInstallVerz", "Programm-Installation", EditWidth,
                            "Benutzen Sie das Installationsprogramm, um diesen Ordner zu aendern");
    fld_AppInstallVerz->setReadOnly(true);
    fld_AppSettingsVerz =
        AddRow<TZNVerzEdit>(fields, "fld_AppSettingsVerz", "Programm-Einstellungen", EditWidth,
                            "Aendern Sie hier den Ordner fuer die Programm-Einstellungen!");
    fld_aktDatenVerz =
        AddRow<TZNVerzEdit>(fields, "fld_aktDatenVerz", "Wettkaempfe", EditWidth,
                            "Waehlen Sie den Stamm-Ordner fuer die Wettkaempfe aus!");
    fld_aktArchivDatenVerz =
        AddRow<TZNVerzEdit>(fields, "fld_aktArchivDatenVerz", "Archive", EditWidth,
                            "Waehlen Sie den Stamm-Ordner mit allen Archiven aus!");
    Items->addWidget(FolderPanel);
}

void TOLCfgSettingsPathForm::AddPresetPanel() {
    PresetPanel = Named("PresetPanel", new TZNGroupbox("Schnell-Anpassung"));
    QVBoxLayout* items = SetUpGroupLayout(PresetPanel);
    rb_ZN = AddRadioButton(items, "rb_ZN", "Tessarivandel Standard");
    rb_Win = AddRadioButton(items, "rb_Win", "Windows Standard");
    rb_Programm =
        AddRadioButton(items, "rb_Programm", "Untergeordnet zum Programm-Installations-Ordner");
    rb_ZN->setChecked(true);
    btn_Preset = Named("btn_Preset", new TZNButton);
    btn_Preset->setText("Ordner der Schnell-Anpassung erzeugen");
    btn_Preset->setToolTip(
        "Die Ordner der gewaehlten Schnell-Anpassung werden erzeugt und oben angezeigt");
    btn_Preset->OnClick = [this] { CreatePresetFolders(); };
    items->addWidget(btn_Preset, 0, Qt::AlignLeft);
    Items->addWidget(PresetPanel);
}

void TOLCfgSettingsPathForm::InitForm() {
    HelpContext = Code;
    isFirstStart_ = !AppCfg().VerzRegKeyFound;
    if (!isFirstStart_) return;
    setWindowTitle("Bitte ueberpruefen Sie die Programm-Ordner!");
    btn_Cancel->setEnabled(false);
    btn_CloseForm->setEnabled(false);
}

void TOLCfgSettingsPathForm::InitData() {
    TAppCfg& cfg = AppCfg();
    cfg.LastCfgChangeOK = false;
    fld_AppInstallVerz->setText(ToSystemPath(cfg.AppInstallVerz));
    missingSettingsVerz_ = SettingsVerzMissingAtStart();
    fld_AppSettingsVerz->SetVerz(missingSettingsVerz_.isEmpty() ? cfg.AppSettingsVerz
                                                                : missingSettingsVerz_);
    fld_aktDatenVerz->SetVerz(cfg.aktDatenVerz);
    fld_aktArchivDatenVerz->SetVerz(cfg.aktArchivDatenVerz);
}

void TOLCfgSettingsPathForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    for (TZNVerzEdit* edit : {fld_AppSettingsVerz, fld_aktDatenVerz, fld_aktArchivDatenVerz}) {
        edit->ShowTextRight();
    }
}

void TOLCfgSettingsPathForm::FormCloseQuery(bool& canClose) {
    canClose = !isFirstStart_ || ModalResult() == mrOk;
}

void TOLCfgSettingsPathForm::CreatePresetFolders() {
    const TAppCfg& cfg = AppCfg();
    const QString title = QCoreApplication::applicationName();
    QString settings = cfg.GetAppSettingsDefaultVerz();
    QString daten = cfg.GetWKDefaultVerz();
    QString archive = cfg.GetArchivDefaultVerz();
    if (rb_Win->isChecked()) {
        const QString root = GetAppDataVerz() + "Tessarivandel/";
        settings = root + title + '/';
        daten = settings + "EventData/";
        archive = root + "ArchiveData/";
    } else if (rb_Programm->isChecked()) {
        settings = WithSlash(cfg.AppInstallVerz);
        daten = settings + "EventData/";
        archive = settings + "ArchiveData/";
    }
    ResetFehler();
    const auto make = [this](TZNVerzEdit* edit, const QString& verz) {
        const bool made = EnsureProvisionalFolder(verz);
        edit->SetVerz(verz);
        edit->ShowTextRight();
        if (!made) SetFehler(edit, "Ordner kann nicht erstellt werden");
    };
    make(fld_AppSettingsVerz, settings);
    make(fld_aktDatenVerz, daten);
    make(fld_aktArchivDatenVerz, archive);
    CheckFehler();
}

// --- OK ---

void TOLCfgSettingsPathForm::ValidateData() {
    const std::pair<TZNVerzEdit*, const char*> edits[]{
        {fld_AppSettingsVerz, "Bitte waehlen Sie den Ordner fuer die Programm-Einstellungen aus!"},
        {fld_aktDatenVerz, "Bitte waehlen Sie den Stamm-Ordner aus!"},
        {fld_aktArchivDatenVerz, "Bitte waehlen Sie den Archivdaten-Ordner aus!"},
    };
    for (const auto& [edit, text] : edits) {
        if (edit->IsNull()) SetFehler(edit, text);
    }
    CheckFehler();
    const QString settings = fld_AppSettingsVerz->Verz();
    if (IsNetzwerkLaufwerk(settings)) {
        SetFehler(fld_AppSettingsVerz,
                  "Die Programm-Einstellungen muessen lokal gespeichert werden.");
    }
    CheckFehler();
    for (const auto& [edit, text] : edits) {
        if (!edit->Exists()) SetFehler(edit, MissingFolderText(edit->Verz()));
    }
    CheckFehler();
    CheckWriteAccess();

    isNewVerz_ = !IsSameFolder(settings, AppCfg().AppSettingsVerz);
    // If the settings folder was missing because its drive wasn't connected, and the user chooses
    // it again, keeps its settings without asking.
    isMissingVerzBack_ = isNewVerz_ && !missingSettingsVerz_.isEmpty() &&
                         IsSameFolder(settings, missingSettingsVerz_) && IsFolder(settings + "Cfg");
    DoCopyAppSettings = !isMissingVerzBack_;
    if (!isMissingVerzBack_ && isNewVerz_ && IsFolder(settings + "Cfg")) {
        DoCopyAppSettings = AskCopySettings();
    }
}

void TOLCfgSettingsPathForm::CheckWriteAccess() {
    const QString settings = fld_AppSettingsVerz->Verz();
    for (const char* name : {"", "Cfg/", "Logs/", "Report/", "Backup/"}) {
        const QString verz = settings + name;
        const QFileInfo folder(PathAsOnDisk(verz));
        if (IsVerzFree(verz) && (!folder.exists() || folder.isWritable())) continue;
        SetFehler(fld_AppSettingsVerz,
                  MLText("Unzureichende Zugriffsrechte auf Programmeinstellungen") + ": \n" +
                      ToSystemPath(verz));
        CheckFehler();
    }
}

bool TOLCfgSettingsPathForm::AskCopySettings() {
    const TFormPtr dialog(CreateForm<TOLCfgSettingsCopyForm>(this, fld_AppSettingsVerz->Verz()));
    if (dialog->ShowModal() != mrOk || !dialog) Abort();
    return dialog->fld_CopyCfg->isChecked();
}

void TOLCfgSettingsPathForm::SaveData() {
    TAppCfg& cfg = AppCfg();
    // Keeps these folders for comparison, since CopyOrReadSettings() may overwrite them in `cfg`.
    const QStringList formerFolders{cfg.aktDatenVerz, cfg.aktArchivDatenVerz};
    if (isNewVerz_) CopyOrReadSettings();
    cfg.AppSettingsVerz = fld_AppSettingsVerz->Verz();
    cfg.CheckAppSettingsSubFolders();
    cfg.WriteAppSettingsVerz();
    cfg.VerzRegKeyFound = true;

    const auto change = [&](QString& verz, QString& last, const TZNVerzEdit* edit) {
        if (verz == edit->Verz() || (isMissingVerzBack_ && formerFolders.contains(edit->Verz())))
            return;
        verz = edit->Verz();
        last.clear();
    };
    change(cfg.aktDatenVerz, cfg.LastWKVerz, fld_aktDatenVerz);
    if (cfg.aktDatenVerz != formerFolders[0]) cfg.PreservesStoredLastWK = false;
    change(cfg.aktArchivDatenVerz, cfg.LastArchivVerz, fld_aktArchivDatenVerz);
    if (cfg.LastWKVerz.isEmpty()) TidyAndTestWKOfApp({}, "QV", true);
    cfg.CopySampleBackups();
    cfg.WriteAppCfg();
    cfg.LastCfgChangeOK = true;
}

void TOLCfgSettingsPathForm::DoClose() {
    DeleteProvisionalFolders();
}

// Copies logs and certificates, which are needed with any settings.
void TOLCfgSettingsPathForm::CopyLogsAndCertificates(const QString& verz) {
    const QString certificates = GetCertificateFile();
    const QString target = verz + QFileInfo(certificates).fileName();
    try {
        MergeAllLogs(AppCfg().GetAppSettingsSubVerz("Logs"), verz + "Logs/");
        if (QFileInfo::exists(certificates) && !QFileInfo::exists(target)) {
            CopyFileSafely(certificates, target);
        }
    } catch (const EError& error) {
        qWarning().noquote() << error.what();
        ShowFehlerAbort(this, "Programm-Einstellungen konnten nicht kopiert werden.");
    }
}

// The program changes to the new folder only when all settings are there.
void TOLCfgSettingsPathForm::CopyOrReadSettings() {
    TAppCfg& cfg = AppCfg();
    const QString verz = fld_AppSettingsVerz->Verz();
    if (DoCopyAppSettings && !cfg.CopyAppSettings(verz)) {
        ShowFehlerAbort(this, "Programm-Einstellungen konnten nicht kopiert werden.");
    }
    CopyLogsAndCertificates(verz);
    if (DoCopyAppSettings) return;
    const int sprache = cfg.Sprache;
    cfg.AppSettingsVerz = verz;
    cfg.ReadAppCfg();
    cfg.Sprache = sprache;
    // Forgets files whose folder doesn't exist here, since the settings may come from another PC.
    for (QString* file : {&cfg.LastWKBackupFile, &cfg.LastArchivBackupFile, &cfg.LastWKRestoreFile,
                          &cfg.LastArchivRestoreFile}) {
        if (!FileVerzExists(*file)) file->clear();
    }
}

// --- The question ---

TOLCfgSettingsCopyForm::TOLCfgSettingsCopyForm(QWidget* owner, const QString& verz)
    : TBaseDlgForm(owner, "OLCfgSettingsCopyForm") {
    setWindowTitle("Ordner fuer Programm-Einstellungen geaendert");
    fld_AppSettingsVerz = Named("fld_AppSettingsVerz", new TZNTextEdit);
    fld_AppSettingsVerz->setReadOnly(true);
    fld_AppSettingsVerz->setMinimumWidth(EditWidth);
    fld_AppSettingsVerz->setText(ToSystemPath(verz));
    Items->addWidget(fld_AppSettingsVerz);

    auto* icon = Named("img_Icon", new TZNImage);
    icon->SetPicture(ImageModul().imlMsgDlg.Icon(0));
    icon->setFixedSize(ImageModul().imlMsgDlg.Size);
    auto* texts = new QVBoxLayout;
    texts->addWidget(
        new TZNLabel("In dem gewaehlten Ordner wurden Programm-Einstellungen gefunden."));
    texts->addWidget(new TZNLabel("Sie haben zwei Moeglichkeiten:"));
    auto* head = new QHBoxLayout;
    head->addWidget(icon);
    head->addLayout(texts, 1);
    Items->addLayout(head);
    fld_UseNewCfg = AddRadioButton(Items, "fld_UseNewCfg",
                                   "Programm-Einstellungen aus dem neuen Ordner verwenden");
    fld_CopyCfg =
        AddRadioButton(Items, "fld_CopyCfg", "Bisherige Programm-Einstellungen beibehalten");
    fld_UseNewCfg->setChecked(true);
}

void TOLCfgSettingsCopyForm::InitForm() {
    HelpContext = Code;
}
