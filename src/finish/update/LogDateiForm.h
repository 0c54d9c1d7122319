// The base of windows that import the records of a log table into the competition. The user selects
// records of the log, and "Start" imports them and shows a protocol. He can also open another log
// file, and empty the log.
//
// A derived window calls DefineMemAuswahl() with the field ChipLesezeit, and fills the selection
// from LogDB. It imports in WriteRecord() or WriteSelectedRecords(), and calls StepProgress().
// Records of another race (RaceDay.h) are listed, but not selected.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/window/LogForm.h"

class TLogDateiForm : public TLogForm {
public:
    TZNTextEdit* miSuchen;
    TZNDateiEdit* fld_LogDateiName;
    TZNButton* btn_ClearLogDatei;
    TZNButton* btn_Start;
    TZNProgressbar* ProgressBar;

    void OpenTables() override;
    void CloseTables() override;
    void EnableControls(bool enable) override;

protected:
    // Texts that the window translates.
    struct TTexts {
        QString Instruction; // before the first run
        QString NoneSelected;
        QString OneRecord = "1 gelesener Chip"; // what is lost if the log is emptied
        QString Records = "%1 gelesene Chips";
    };
    TLogDateiForm(QWidget* owner, const char* name, const TListInfo& info, TTexts texts);

    TZNMenuPanel* FilePanel; // above the list
    TKarteiTable LogDB;      // open with the window's other tables

    virtual void LinkInitialLog(TKarteiTable& table) = 0;   // the log that is shown first
    virtual void LinkReferenceLog(TKarteiTable& table) = 0; // whose fields a file must have
    virtual void UpgradeLog(TKarteiTable& table) {} // a chosen file, before its fields are checked
    virtual bool ConfirmClear();
    virtual bool ConfirmStart() { return true; }
    void SetUpLesezeitColumn();                // shows each time with its day
    void SwitchLog(const TKarteiTable& table); // shows this log from now on
    void ReloadLog();

    // Returns the selected records in the order of the log, however the list is sorted.
    std::vector<int> SelectedIdNrs() const;
    virtual void WriteImportBegin();
    virtual void HandleImportEnd(bool isComplete);
    virtual void WriteSettingLines() {}   // at the head of a protocol
    virtual void WriteAndResetCounts() {} // at the end of a protocol
    void StepProgress(int records);       // shows the protocol's new lines; processes events

    void InitStatusLine() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void RestoreSelections() override {}
    void AfterShow() override;
    void RefreshReport() override;
    void BeforeWrite() override;
    void AfterWrite() override;
    void AfterRefresh() override;

private:
    void BuildFilePanel();
    void BuildButtons();
    void SelectRowsOfThisRace();
    QString LogDateiName() const;
    void OpenChosenLog();
    void btn_ClearLogDateiClick();
    void btn_StartClick();

    const TTexts texts_;
    bool isRunning_ = false;
    bool LogDateiOK = false; // the run was completed
};
