// "SI-Station auslesen": reads the memory of a SportIdent station, checks and sets its clock,
// erases it and switches it off (StationDialog.h). Punches are stored only after the whole memory
// has been read.
#pragma once

#include "chips/sportident/SITreiber.h"
#include "finish/stations/StationDialog.h"
#include "finish/stations/StationPanels.h"
#include "framework/dialogs/BaseDlg.h"

class TOLChipSIStationenAuslesenForm : public TBaseDlgForm, public IStationDialog {
public:
    explicit TOLChipSIStationenAuslesenForm(QWidget* owner);

    // Call one of these functions to choose the kind of stations. The dialog writes into the given
    // tables, which must outlive it, but may be closed.
    void SetParametersChips(const TKarteiTable& chipLogDB); // card readers
    void SetParametersStempel(const TKarteiTable& siPunchDB, const TKarteiTable& siStationDB);

    std::unique_ptr<TSITreiber> ChipTreiber; // shows no messages by itself

    TZNButton *hd_CSDevice, *btn_Stop, *btn_TurnOff, *btn_Erase;
    TZNCombobox *fld_CSDevice, *fld_MSMode;
    TStationGroup* gb_Station;
    TClockGroup* gb_Wartung;
    TZNProgressbar* pb_Status;
    TZNCSLed* CSLed;

    void btn_OKClick() override; // reads the memory

    TBaseDlgForm& Form() override { return *this; }
    bool IsBusy() const override { return IsReading || IsComputing; }
    const TBaseChipTreiber& Treiber() const override { return *ChipTreiber; }
    QString DeviceText() const override { return gb_Station->DeviceText(); }
    QStringList DeviceLines() const override { return gb_Station->DeviceLines(); }

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void ValidateData() override {}
    void SaveData() override {}
    void FreeObjects() override;
    void FormCloseQuery(bool& canClose) override;
    void HandleMessage(TZNMessage& message) override;

private:
    void BuildDeviceRow();
    void RememberAndShowMSMode(char mode);
    void FillDeviceList();
    void EnableControls();
    void ShowTextAndProcessMessages(const QString& status);

    // Opens the station and runs `work`. `isWorking` is true meanwhile. Returns false if `work` was
    // aborted.
    bool RunWithStation(bool& isWorking, const std::function<void()>& work);
    void ReadStationSettings();
    void ClosePortAndReportError();

    void CheckStation();
    [[noreturn]] void AbortReading(const QString& text);
    // Calls readBlockAndTestIsLast, which reads a block and advances the address, until it returns
    // true.
    void ReadMemoryAndClosePort(
        const std::function<bool(int& address, int end)>& readBlockAndTestIsLast);
    void ReadAndStoreCards();
    void ReadAndStorePunches();

    void CheckOrSetClock(bool doSet);
    void btn_EraseClick();
    void btn_TurnOffClick();

    const TKarteiTable *ChipLogDB = nullptr, *SIPunchDB = nullptr, *SIStationDB = nullptr;
    QList<int> ErlaubteModes;
    TPostenDaten IstPostenDaten;
    char ProgMSMode = SIAccess::Direct;
    bool IsReading = false, IsComputing = false;
    bool canStop_ = false;   // the memory is still being read
    bool isStopped_ = false; // by the user
    bool hasFailed_ = false; // the running command has failed, and this was reported
    int ChipAnzComputed = 0;
};
