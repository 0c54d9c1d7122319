// Dialogs that show the status of a Daze unit, set its clock and erase its memory. They report the
// results to their owner as TStationResultMsg.
//
// The OK button reads the status again or, in derived dialogs, the unit's backup memory.
#pragma once

#include "chips/daze/DazeTreiber.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"

class TDazeSetDlgBaseForm : public TBaseDlgForm {
public:
    std::unique_ptr<TDazeTreiber> ChipTreiber; // shows no message boxes

    TZNCombobox* fld_CSDevice;
    TZNTextEdit *fld_Typ, *fld_GeraetNr, *fld_Batterie, *fld_AnzChips, *fld_PCZeit, *fld_GeraetZeit;
    TZNButton *btn_Erase, *btn_SetTime;
    TZNProgressbar* pb_Status;
    TZNCSLed* CSLed;

    void btn_OKClick() override { ReadAndShowStatus(); }

protected:
    TDazeSetDlgBaseForm(QWidget* owner, const char* name, int dazeTyp);

    bool IsReading = false; // a backup is being read; the owner gets the errors
    // True while a command is running. Then, or during a backup, the dialog can't be closed.
    bool IsComputing = false;
    virtual void EnableControls();
    void WriteStatus(const QString& text); // translates `text`
    bool IsDeviceChosenOrBeep();

    // Opens the selected device for `work`. Throws EAbort if the device fails.
    void RunWithDevice(const QString& status, const std::function<void()>& work);
    void ReadAndShowStatus();
    virtual void ShowStatus(const TDazeStatus& status);

    QFormLayout* StatusRows;
    QHBoxLayout* Buttons;

    void InitData() override;
    void AfterShow() override;
    void ValidateData() override {}
    void SaveData() override {}
    void DoClose() override;
    void FormCloseQuery(bool& canClose) override;
    void HandleMessage(TZNMessage& message) override;

private:
    TZNTextEdit* AddStatusRow(const char* name, const QString& caption);
    void FillDeviceList();
    void btn_EraseClick();
    void btn_SetTimeClick();
    void ClosePortAndReportError();

    const int dazeTyp_;
    bool isClockRight_ = false;
};

class TDazeSetMTRDlgForm : public TDazeSetDlgBaseForm {
public:
    explicit TDazeSetMTRDlgForm(QWidget* owner, const char* name = "DazeSetMTRDlgForm");

protected:
    void InitForm() override;
};

class TDazeSetEcuDlgForm : public TDazeSetDlgBaseForm {
public:
    explicit TDazeSetEcuDlgForm(QWidget* owner, const char* name = "DazeSetEcuDlgForm");

    TZNIntegerEdit* fld_CodeNr;
    TZNButton* btn_SetCodeNr;

protected:
    void InitForm() override;
    void EnableControls() override;
    void ShowStatus(const TDazeStatus& status) override;

private:
    void btn_SetCodeNrClick();
};
