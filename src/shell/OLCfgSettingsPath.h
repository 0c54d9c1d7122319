// The dialog for the program's folders: settings, competitions and archives. On the first program
// start, only OK closes it.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNPanels.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNVerzEdit.h"

class TOLCfgSettingsPathForm : public TBaseDlgForm {
public:
    explicit TOLCfgSettingsPathForm(QWidget* owner);

    TZNGroupbox* FolderPanel;
    TZNTextEdit* fld_AppInstallVerz;
    TZNVerzEdit* fld_AppSettingsVerz;
    TZNVerzEdit* fld_aktDatenVerz;
    TZNVerzEdit* fld_aktArchivDatenVerz;
    TZNGroupbox* PresetPanel;
    TZNRadioButton* rb_ZN;
    TZNRadioButton* rb_Win;
    TZNRadioButton* rb_Programm;
    TZNButton* btn_Preset;

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void FormCloseQuery(bool& canClose) override;
    void ValidateData() override;
    void SaveData() override;
    void DoClose() override;

private:
    void AddFolderPanel();
    void AddPresetPanel();
    void CreatePresetFolders();
    void CheckWriteAccess();
    bool AskCopySettings();
    void CopyOrReadSettings();
    void CopyLogsAndCertificates(const QString& verz);

    bool isFirstStart_ = false;
    QString missingSettingsVerz_; // missing when the program started
    bool isMissingVerzBack_ = false;
    bool isNewVerz_ = false; // the user has chosen another settings folder
    // If false, uses the settings that the new folder contains.
    bool DoCopyAppSettings = true;
};

// Asks whether to use the settings found in the new folder, or to replace them.
class TOLCfgSettingsCopyForm : public TBaseDlgForm {
public:
    TOLCfgSettingsCopyForm(QWidget* owner, const QString& verz);

    TZNTextEdit* fld_AppSettingsVerz;
    TZNRadioButton* fld_UseNewCfg;
    TZNRadioButton* fld_CopyCfg;

protected:
    void InitForm() override;
    void ValidateData() override {}
    void SaveData() override {}
};
