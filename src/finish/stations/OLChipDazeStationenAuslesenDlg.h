// The dialogs that read the cards in the memory of a Daze unit into a chip log: see
// StationDialog.h. They derive from the units' settings dialogs. Their OK button starts the
// reading, which can't be stopped.
#pragma once

#include "chips/daze/DazeSetDlg.h"
#include "finish/stations/StationDialog.h"

template <class SettingsDialog>
class TDazeAuslesenForm : public SettingsDialog, public IStationDialog {
public:
    void btn_OKClick() override;

    TBaseDlgForm& Form() override { return *this; }
    bool IsBusy() const override { return this->IsReading || this->IsComputing; }
    const TBaseChipTreiber& Treiber() const override { return *this->ChipTreiber; }
    QString DeviceText() const override;
    QStringList DeviceLines() const override;

protected:
    TDazeAuslesenForm(QWidget* owner, const char* name, const QString& caption);

    void SetTargetLog(const TKarteiTable& chipLogDB); // the log must outlive the dialog
    // Reads the unit's memory into the driver's list. Returns how many entries contained no card.
    virtual int ReadBackupAndCountUnusable() = 0;
    virtual QString UnitIdText() const = 0;

    void HandleMessage(TZNMessage& message) override;

private:
    void ReadAndStore();

    const TKarteiTable* ChipLogDB = nullptr;
    int ChipAnzComputed = 0;
};

class TOLChipDazeStationenAuslesenForm : public TDazeAuslesenForm<TDazeSetMTRDlgForm> {
public:
    explicit TOLChipDazeStationenAuslesenForm(QWidget* owner);

    void SetParameters(const TKarteiTable& chipLogDB) { SetTargetLog(chipLogDB); }

protected:
    int ReadBackupAndCountUnusable() override;
    QString UnitIdText() const override;
};

class TOLChipDazetagStationenAuslesenForm : public TDazeAuslesenForm<TDazeSetEcuDlgForm> {
public:
    explicit TOLChipDazetagStationenAuslesenForm(QWidget* owner);

    void SetParametersChips(const TKarteiTable& chipLogDB) { SetTargetLog(chipLogDB); }

protected:
    int ReadBackupAndCountUnusable() override;
    QString UnitIdText() const override;

private:
    void FillDialogForScreenshots();
};
