// What windows see of a device on a serial port: TSITreiber or TDazeTreiber.
//
//     ChipTreiber = std::make_unique<TSITreiber>(TChipTreiberOptions{this, GetFormIniName(),
//     CSLed}); ChipTreiber->UpdateDeviceList(*fld_CSDevice, false);
//     ChipTreiber->StartLeseStation();
//     … HandleMessage: if (message.As<TChipReadMsg>()) take ControlcardListe or PunchListe
//
// Cards and punches come by themselves while the port is open and the driver idle. Commands wait
// for their answer; timers and messages go on meanwhile, what the user presses is dealt with
// afterwards. A command that fails tells so and ends in EAbort.
#pragma once

#include "chips/card/ControlCard.h"
#include "chips/punches/OnlineStempel.h"
#include "data/competition/ChipSystem.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/Messages.h"
#include "platform/devices/SerialPort.h"

class QComboBox;
class TZNCSLed;

// --- To the owner ---

// Posted instead of a box, with KeepQuiet; LastErrorCode tells what it is.
struct TChipErrorMsg : TZNMessageOf<0x460> {};

// Sent for each card of a backup memory, with ShowProgress.
struct TChipProgressMsg : TZNMessageOf<0x461> {};

// Posted: a card or a punch waits in its list.
struct TChipReadMsg : TZNMessageOf<0x462> {
    explicit TChipReadMsg(bool isZeitnahme = false) : IsZeitnahme(isZeitnahme) {}
    bool IsZeitnahme; // from a timing device
};

enum TChipLEDSTatus { ChipLSReady, ChipLSClosed, ChipLSBusy, ChipLSReceive };

enum class ChipFehler { NoError, ReadError, CommunicationError, UnknownCommand, NichtBereit };

struct TChipTreiberOptions {
    QWidget* Owner = nullptr;
    QString IniDateiName; // keeps device and rate; empty when nothing is to be kept
    TZNCSLed* Led = nullptr;
    bool IsZeitnahme = false; // a timing device beside the window's chip device
    int dazeTyp = 0;          // see DazeTyp
};

class TBaseChipTreiber : public QObject {
public:
    ~TBaseChipTreiber() override;

    TComPort ComPort; // windows only ask and set its rate
    QString aktDeviceName;
    int aktDeviceBR = -1; // the rate that the user has chosen; -1 is automatic
    ChipFehler LastErrorCode = ChipFehler::NoError;
    int LastErrorChipNr = 0; // the card that couldn't be read, as far as the device has told it
    bool KeepQuiet = false;
    bool ReceivingPunches = false; // punches are wanted, and no cards
    bool ShowProgress = false;

    std::vector<TBaseControlCard> ControlcardListe; // oldest first; the window empties it
    TSIOnlineStempelList PunchListe;

    // A serial device of that name was plugged in or pulled out. A device may be listed before it
    // can be opened or answers, and be back before it is missed: so some more arrivals are told
    // while one that has just come, or the driver's own that was lost, can't be started.
    TEvent<const QString&> OnDeviceArrival, OnDeviceRemoved;

    // --- Choosing the device. Lists hold the names ---

    // Returns the place of the current device, or when it is missing that of the first known
    // station, else 0; -1 for an empty list. Makes that entry the current device. A combo box
    // selects it.
    int UpdateDeviceList(QStringList& items, bool onlySIUsb);
    int UpdateDeviceList(QComboBox& combo, bool onlySIUsb);
    // The port closes when it is another device.
    void UpdateaktDevice(const QStringList& items, int index);
    void UpdateaktDevice(const QComboBox& combo); // by the user
    // The entry if its port can be opened, else the first other such one, known stations first,
    // else -1.
    int FindFreeDevice(const QStringList& items, int index);
    int FindFreeDevice(QComboBox& combo);
    void ShowDeviceInfo();
    // It is the right one: the user has chosen it, the window knows its mode, or a card or a punch
    // has come from it. Written at once, so that it is found again after a crash.
    void SaveProvenDevice();
    // Into the section "<owner>_ChipSystem"; a timing device has "<owner>_Zeitnahme".
    void WriteToIni();

    // --- The port ---

    void InitComPort(const QString& deviceName); // closed, and with the rate aktDeviceBR
    void PresetComPort();                        // the usual rate of such devices
    // Only opens, for devices that never answer. A port that is taken is told in a box, also with
    // KeepQuiet: windows answer TChipErrorMsg by opening the port.
    void OpenPort();
    void StartLeseStation(); // opens, makes sure that the device answers, and is idle
    void ClosePort();
    bool IsPortOpen() const { return ComPort.IsOpen(); }
    // The title of the program's other window that has the device open; empty when none has.
    QString BlockingWindowTitle() const;
    void SetIsIdle(bool idle); // what comes meanwhile waits
    bool IsIdle() const { return idle_; }

    // The reader confirms the card that was read last, if that is still in it.
    virtual void SetSignal(bool on) = 0;

    void SetStatusbarLED(TZNCSLed* led);
    void ShowLED(TChipLEDSTatus status);
    QString GetChipFehlerText(ChipFehler code, const QString& command = {}) const;

protected:
    explicit TBaseChipTreiber(const TChipTreiberOptions& options);

    virtual int DefaultBaudRate() const = 0;
    // By its USB number; others may be one too.
    virtual bool IsStation(const TSerialDevice&) const { return false; }
    virtual bool ProbeDevice() = 0; // the port is open; false when nothing answers
    virtual void Receive(const QByteArray& bytes) = 0;
    virtual void HandlePortClosed() = 0; // forget what was under way
    virtual void HandlePlugPulled() {}   // before that

    // False when the time is over first. Ends in EAbort when the port is closed meanwhile, or the
    // driver deleted.
    bool WaitFor(const std::function<bool()>& done, int milliseconds);
    bool IsWaiting() const { return waitDepth_ > 0; }
    bool ProcessReceivedData(); // passes what has come to Receive; false when there is nothing

    void DeliverCard(TBaseControlCard card);
    void DeliverPunch(TBaseOnlineStempelList::TItem punch);
    void StepProgress();
    void ReportError(ChipFehler code, int chipNr = 0);
    [[noreturn]] void Fail(ChipFehler code);

    QWidget* Owner() const { return owner_; }
    const bool IsZeitnahme;

private:
    QString IniSection() const;
    void ReadIni();
    bool TryOpenPort();
    void HandlePortLost();
    void HandleDeviceChange(const QString& name, bool arrived);
    void RepeatArrivalEvent();

    static inline std::vector<const TBaseChipTreiber*> all_;

    QPointer<QWidget> owner_;
    QString iniDateiName_;
    QString provenDeviceName_; // that was kept
    bool isProven_ = true;  // the device that they had
    QPointer<QWidget> led_;
    TChipLEDSTatus ledStatus_ = ChipLSClosed;
    TSerialWatcher watcher_;
    bool idle_ = false;
    bool showsError_ = false;
    int waitDepth_ = 0;
    int closeCount_ = 0;
    int arrivalsLeft_ = 0; // to tell again
    QString repeatedArrival_;
    QString errorDevice_; // of the last error; the list may have another one by now
};

// SportIdent or Daze, as the competition's ChipSystem says.
std::unique_ptr<TBaseChipTreiber> CreateChipTreiber(TChipSystem chipSystem,
                                                    const TChipTreiberOptions& options);
