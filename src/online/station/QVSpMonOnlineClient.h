// "Online-Monitor Client": passes on the punches of a SportIdent station on a serial port, or of
// the radio receiver there. It is also the base of the window for Daze units.
//
// A punch gets its type from the mode of the station, where that could be read and the user hasn't
// fixed the receive mode; else from its code. When the plug is pulled the window waits for it, and
// starts the device again by itself. Boxes come only when the user has started it.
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
    // Gives it code, time and type as they are to be stored; false leaves it out.
    virtual bool PreparePunch(TOnlineStempelRec& punch);
    virtual void ShowReceivingState(); // the port is open, and nothing is known of the device
    virtual void HandleReadError(const QString& text); // with the time

    void SetOffline();
    // Lets events through; the window stays open meanwhile, and the device as it is.
    void RunDeviceWork(const std::function<void()>& work);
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

    void ReadPunchesFromDriver();
    int GetPunchOpTyp(int codeNr);

    void StartDevice(TStarter starter);
    bool OpenPort(TStarter starter);
    QString ReadStationMode();
    void ReadMissedPunches(const TPostenPeriod& station);
    void StartReceiveOnly();

    void HandleChipTreiberError();
    void ComPortDeviceArrival(const QString& name);
    void ComPortDeviceRemoved(const QString& name);
    void HandleDeviceLoss();
    void ScheduleDeviceSearch(int delay);
    void TryStartDevice();

    std::vector<TOnlineStempelRec> waiting_;
    int aktModeId = -1; // of the station, as long as that tells the type
    bool isDeviceWorking_ = false;
    bool isAskingStation_ = false; // punches stay with the driver until their type can be told
    bool hasReceived_ = false;     // since the start

    QString lastDevice_;         // that was open last
    QStringList arrivedDevices_; // while the port was closed
    bool hasAnswered_ = false; // the station, since the user has started it
    int triesLeft_ = 0;
    QTimer tryTimer_;
};
