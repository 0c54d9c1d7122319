// A box in which people choose the serial device of a driver and its baud rate. Choosing another
// device stops the driver.
#pragma once

#include "chips/driver/ChipTreiber.h"
#include "framework/controls/AddControls.h"

class TGeraetGroup : public TZNGroupbox {
public:
    // The names of the controls contain the kind: "CS" gives gb_CSDevice, btn_CSRestart …
    TGeraetGroup(const QString& kind, const QString& caption);

    TZNCombobox* fld_Device;
    TZNCheckbox* fld_UseBaudManuell;
    TZNCombobox* fld_Baud;
    TZNLabel* lbl_Stopped;
    TZNButton* btn_Restart;

    TEvent<> OnStop;          // the user has chosen another device or rate, and the port is closed
    TEvent<> OnRestart;       // by the user
    TEvent<> OnConnectNeeded; // a device came or went, and the driver has to connect

    // The driver must outlive the box or be replaced. Without one, call only Stop(),
    // ShowDriverBaud(), ApplyChosenBaud() and FillDeviceList().
    void SetTreiber(TBaseChipTreiber* treiber);

    void Stop(); // as if the user had chosen another device

    void ShowDriverBaud();
    void ApplyChosenBaud();
    void FillDeviceList();
    bool HasDevice() const { return fld_Device->currentIndex() >= 0; }
    void PreparePort(); // sets device and rate, and leaves the port closed

    // Selects the remembered device, or another one if that device is missing.
    void SelectRememberedOrFree();
    // Connects the driver to the device, unless another window has opened it.
    void UseDeviceIfFree(const QString& name);
    // Call this if the window can use the started device.
    void SaveProvenDevice();
    // Call this if the window can't use the started device. If this device only replaced a missing
    // one, closes the replacement, selects the original device and returns true. Then connect the
    // original device, unless IsMissing() is true.
    bool ReleaseIfReplacement();
    bool IsMissing() const { return isMissing_; } // the driver's device isn't plugged in

protected:
    void MouseDoubleClickEvent(QMouseEvent* e) override;

private:
    void ShowBaud(int rate, int fallback);
    int Baud() const;
    void HandleDeviceChosen();
    void HandleDeviceChange(const QString& name, bool hasArrived);
    void ReplaceMissingDevice();
    void WaitFor(const QString& name);

    TBaseChipTreiber* treiber_ = nullptr;
    int shownRate_ = 0;
    bool isMissing_ = false;
    QStringList arrived_; // new devices that other windows may take first
    QString missing_;     // a missing device that was replaced
    QTimer arrivalDelay_;
};
