// The folders of the program: of its settings, of the competitions and of the archives.
//
// On the first start it can only be left with OK.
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
    void AddFolders();
    void AddPresets();
    void btn_PresetClick();
    void CheckWriteAccess();
    bool AskCopySettings();
    void ApplySettingsFolder();
    void CopyRaceFiles(const QString& verz);

    bool isFirstStart_ = false;
    QString missingSettingsVerz_;    // the settings folder that wasn't there at the start
    bool isMissingVerzBack_ = false; // it is by now
    bool isNewVerz_ = false;       // of the settings
    bool DoCopyAppSettings = true; // into that folder; else those are taken that are there
};

// Asks what is to become of the settings that were found in the new folder.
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
