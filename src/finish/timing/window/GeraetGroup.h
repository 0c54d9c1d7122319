// The box of a settings panel in which people choose the serial device of a driver and its rate.
//
// The device works on while they only look. After another choice it stands still, and the box says
// so until it is started.
#pragma once

#include "chips/driver/ChipTreiber.h"
#include "framework/controls/AddControls.h"

class TGeraetGroup : public TZNGroupbox {
public:
    // The controls are named after it: "CS" gives gb_CSDevice, fld_CSDevice, btn_CSRestart …
    TGeraetGroup(const QString& kind, const QString& caption);

    TZNCombobox* fld_Device;
    TZNCheckbox* fld_UseBaudManuell;
    TZNCombobox* fld_Baud;
    TZNLabel* lbl_Stopped;
    TZNButton* btn_Restart;

    TEvent<> OnStop;    // the user has chosen something else, and the port is closed
    TEvent<> OnRestart; // by the user
    TEvent<> OnPlugged; // another device is the driver's, because one came or went

    // It has to outlive the box, or be replaced. Without one nothing here does anything.
    void SetTreiber(TBaseChipTreiber* treiber);

    void Stop(); // by the user

    void ReadBaud();  // from the driver's settings
    void WriteBaud(); // into them
    void FillDeviceList();
    bool HasDevice() const { return fld_Device->currentIndex() >= 0; }
    void PreparePort(); // closed, for the chosen device and rate

    // When the window opens: the remembered device, or another one in place of a missing one.
    void FindDevice();
    void Take(const QString& name); // one that has become free, in place of its own
    // Is the started device the right one? If it was only taken in place of a missing one, others
    // get it back; that one is waited for then, and this returns true.
    void Accept();
    bool Refuse();

protected:
    void MouseDoubleClickEvent(QMouseEvent* e) override;

private:
    void ShowBaud(int rate, int otherwise);
    int Baud() const;
    void DeviceChosen();
    void DevicesChanged(const QString& name, bool came);
    void TakeArrived();
    void WaitFor(const QString& name);

    TBaseChipTreiber* treiber_ = nullptr;
    int shownRate_ = 0;
    bool isMissing_ = false;    // the driver's device
    QString arrived_, missing_; // the one is tried in place of the other
    QTimer othersFirst_;
};
