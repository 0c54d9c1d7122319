// "Online-Monitor Client": sends the punches of a SportIdent station or radio receiver on a serial
// port to the server. The window for Daze units derives from it.
//
// The station's mode determines the type of a punch. If the mode is unknown, or the user has chosen
// to ignore it, the type depends on the punch's code. If the plug is pulled, the window waits for
// the device and restarts it.
#pragma once

#include "finish/timing/window/GeraetGroup.h"
#include "finish/timing/window/StationPanel.h"
#include "online/client/OLSpMonOnlineClientBase.h"
#include "online/client/RecModeGroup.h"

class TQVSpMonOnlineClientForm : public TOLSpMonOnlineClientBaseForm {
public:
    explicit TQVSpMonOnlineClientForm(QWidget* owner, const char* name = "QVSpMonOnlineClientForm");

    TZNCheckbox* fld_FixReceiveMode;
    TRecModeGroup* gb_RecMode;
    TGeraetGroup* gb_CSDevice;
    TStationPanel* SIPanel;
    TZNCSLed* CSLed;

protected:
    // --- What differs between the chip systems ---

    virtual std::unique_ptr<TBaseChipTreiber> CreateTreiber(const TChipTreiberOptions& options);
    // Sets the punch's code, time and type. Returns false if the punch is to be ignored.
    virtual bool AcceptAndCompletePunch(TOnlineStempelRec& punch);
    virtual void StartReceiveOnly();
    virtual void ShowReceiveOnlyStatus();              // for an open port with an unknown device
    virtual void HandleReadError(const QString& text); // `text` contains the time

    void SetOffline();
    // Runs `work`, which may process events. Meanwhile, users can't close the window or restart the
    // device. If the program has closed the window, throws EAbort.
    void RunDeviceWorkOrAbortIfClosed(const std::function<void()>& work);
    void ReportDeviceError(const QString& text);

    std::unique_ptr<TBaseChipTreiber> ChipTreiber;

    void InitStatusLine() override;
    void CreateObjects() override;
    void InitClient() override;
    void ProcessPunches() override;
    int WaitingCount() const override { return static_cast<int>(waiting_.size()); }
    void HandleMessage(TZNMessage& message) override;
    void ApplyZeitFormat() override;
    void CloseQuery(bool& canClose) override;
    void BeforeClose() override;
    void FreeObjects() override;

private:
    enum TStarter { ByUser, Automatically };

    void CollectPunchesFromDriver();
    int GetPunchOpTyp(int codeNr);

    void StartDevice(TStarter starter);
    bool OpenPort(TStarter starter);
    QString ReadStationMode();
    void ReadMissedPunches(const TPostenPeriod& station);

    void HandleChipTreiberError();
    void ComPortDeviceArrival(const QString& name);
    void ComPortDeviceRemoved(const QString& name);
    void HandleDeviceLoss();
    void ScheduleDeviceSearch(int delay);
    void TryStartDevice();

    std::vector<TOnlineStempelRec> waiting_;
    int aktModeId = -1; // -1 if the station's mode doesn't determine the type
    bool isDeviceWorking_ = false;
    bool isAskingStation_ = false; // punches stay in the driver until their type is known
    bool hasReceived_ = false;     // since the device was started

    QString lastDevice_;
    QStringList arrivedDevices_; // connected while the port was closed
    bool hasAnswered_ = false;   // the station has answered since the user started the device
    int triesLeft_ = 0;
    QTimer tryTimer_;
};
