// The base of windows that read a log table back into the competition: the records of the log are
// the selection, "Start" runs the report over those that are selected, and the protocols of all
// runs follow each other. The log can be another file of its kind, and can be emptied.
//
// A window declares a DefineMemAuswahl with the field ChipLesezeit and fills it from LogDB, and
// imports in WriteRecord or WriteSelectedRecords, calling StepProgress. What was taken at another
// race (RaceDay.h) is listed, but the user has to select it himself.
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
    // Native.
    struct TTexts {
        QString Instruction; // before the first run
        QString NoneSelected;
        QString OneRecord = "1 gelesener Chip"; // what deleting costs
        QString Records = "%1 gelesene Chips";
    };
    TLogDateiForm(QWidget* owner, const char* name, const TListInfo& info, TTexts texts);

    TZNMenuPanel* FilePanel; // above the list
    TKarteiTable LogDB;      // open with the window's other tables

    virtual void LinkDefaultLog(TKarteiTable& table) = 0;   // the one that is shown first
    virtual void LinkReferenceLog(TKarteiTable& table) = 0; // another file must have its fields
    virtual void UpgradeLog(TKarteiTable& table) {}         // such a file, before it is checked
    virtual bool ConfirmClear();
    virtual bool ConfirmStart() { return true; }
    void SetUpLesezeitColumn();                // with its day
    void SwitchLog(const TKarteiTable& table); // from now on
    void ReloadLog();

    // In the order of the log, however the list is sorted.
    std::vector<int> SelectedIdNrs() const;
    virtual void WriteRunBegin();
    virtual void WriteRunEnd(bool isComplete);
    virtual void WriteSettingLines() {} // at the head of a protocol
    virtual void WriteCountLines() {}   // at its end
    void StepProgress(int records);     // shows the log's new lines; lets events through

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
    bool LogDateiOK = false; // the run has come to its end
};
