// The interface and base of TSITreiber and TDazeTreiber, the drivers for devices on a serial port.
//
//     ChipTreiber = std::make_unique<TSITreiber>(
//         TChipTreiberOptions{this, GetFormIniName(), CSLed});
//     ChipTreiber->UpdateDeviceList(*fld_CSDevice, false);
//     ChipTreiber->StartLeseStation();
//     … HandleMessage: if (message.As<TChipReadMsg>()) take ControlcardListe or PunchListe
//
// While the port is open and no command runs, cards and punches are received without a request. A
// command waits for its answer, and delays user input until then. If it fails, it reports the error
// and throws EAbort.
#pragma once

#include "chips/card/ControlCard.h"
#include "chips/punches/OnlineStempel.h"
#include "data/competition/ChipSystem.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/Messages.h"
#include "platform/devices/SerialPort.h"

class QComboBox;
class TZNCSLed;

// --- Messages to the owner ---

// Posted instead of a message box if KeepQuiet is set. LastErrorCode is the error.
struct TChipErrorMsg : TZNMessageOf<0x460> {};

// Sent for each card of a backup memory if ShowProgress is set.
struct TChipProgressMsg : TZNMessageOf<0x461> {};

// Posted when a card or punch was added to its list.
struct TChipReadMsg : TZNMessageOf<0x462> {
    explicit TChipReadMsg(bool isZeitnahme = false) : IsZeitnahme(isZeitnahme) {}
    bool IsZeitnahme; // from a timing device
};

enum TChipLEDSTatus { ChipLSReady, ChipLSClosed, ChipLSBusy, ChipLSReceive };

enum class ChipFehler { NoError, ReadError, CommunicationError, UnknownCommand, NichtBereit };

struct TChipTreiberOptions {
    QWidget* Owner = nullptr;
    QString IniDateiName; // stores device and baud rate; empty if they aren't to be stored
    TZNCSLed* Led = nullptr;
    bool IsZeitnahme = false; // a timing device beside the window's chip device
    int dazeTyp = 0;          // see DazeTyp
};

class TBaseChipTreiber : public QObject {
public:
    ~TBaseChipTreiber() override;

    TComPort ComPort; // windows only read and set its baud rate
    QString aktDeviceName;
    int aktDeviceBR = -1; // chosen by the user; -1 if automatic
    ChipFehler LastErrorCode = ChipFehler::NoError;
    // The card that couldn't be read, or 0 if its number is unknown.
    int LastErrorChipNr = 0;
    bool KeepQuiet = false;        // sends TChipErrorMsg instead of showing errors
    bool ReceivingPunches = false; // delivers punches instead of cards
    bool ShowProgress = false;

    std::vector<TBaseControlCard> ControlcardListe; // oldest first; the window removes them
    TSIOnlineStempelList PunchListe;

    // A serial device was plugged in or pulled out. OnDeviceArrival is repeated a few times if a
    // new device can't be started yet.
    TEvent<const QString&> OnDeviceArrival, OnDeviceRemoved;

    // --- Choosing the device. The lists contain device names ---

    // Fills the list and chooses the current device: the same as before if it still exists,
    // otherwise the first station, otherwise the first entry. Returns its index, or -1 if the list
    // is empty.
    int UpdateDeviceList(QStringList& items, bool onlySIUsb);
    int UpdateDeviceList(QComboBox& combo, bool onlySIUsb);
    // Makes items[index] the current device. If the port of another device is open, closes it.
    void UpdateaktDevice(const QStringList& items, int index);
    void UpdateaktDevice(const QComboBox& combo); // for a choice by the user
    // Returns the first entry whose port can be opened, or -1 if there is none. Tries `index`
    // first, then stations, then all other entries.
    int FindFreeDevice(const QStringList& items, int index);
    int FindFreeDevice(QComboBox& combo);
    void ShowDeviceInfo();
    // Stores the current device, which is then preferred at the next start. Call this if the user
    // has chosen it, it is in the expected mode, or it has delivered a card or punch.
    void SaveProvenDevice();
    // Stores device and baud rate in the ini file, where each window has its own section.
    void WriteToIni();

    // --- The port ---

    // Closes the port, and sets device and baud rate for its next opening.
    void InitComPort(const QString& deviceName);
    void PresetComPort(); // sets the usual baud rate of such devices
    // Only opens the port, for devices that never answer. If another program uses the port, shows a
    // message box even with KeepQuiet.
    void OpenPort();
    // Opens the port, checks that the device answers, and sets the driver idle.
    void StartLeseStation();
    void ClosePort();
    bool IsPortOpen() const { return ComPort.IsOpen(); }
    // Returns the title of another window that uses the device, or an empty text.
    QString BlockingWindowTitle() const;
    void SetIsIdle(bool idle); // while the driver isn't idle, received data waits
    bool IsIdle() const { return idle_; }

    // Makes the reader confirm the last card read, if it is still in the reader.
    virtual void SetSignal(bool on) = 0;

    void SetStatusbarLED(TZNCSLed* led);
    void ShowLED(TChipLEDSTatus status);
    QString GetChipFehlerText(ChipFehler code, const QString& command = {}) const;

protected:
    explicit TBaseChipTreiber(const TChipTreiberOptions& options);

    virtual int DefaultBaudRate() const = 0;
    // Returns whether the device has the USB number of a station. A device with another number may
    // be a station too.
    virtual bool HasStationUsbId(const TSerialDevice&) const { return false; }
    virtual bool PrepareDevice() = 0; // with the port open; returns false if nothing answers
    virtual void Receive(const QByteArray& bytes) = 0;
    virtual void HandlePortClosed() = 0; // discards unfinished operations
    virtual void HandlePlugPulled() {}   // called before HandlePortClosed()

    // Returns false on a timeout. Throws EAbort if the port is closed or the driver deleted
    // meanwhile.
    bool WaitFor(const std::function<bool()>& done, int milliseconds);
    bool IsWaiting() const { return waitDepth_ > 0; }
    bool ProcessReceivedData(); // passes received data to Receive(); false if there is none

    void DeliverCard(TBaseControlCard card);
    void DeliverPunch(TBaseOnlineStempelList::TItem punch);
    void StepProgress();
    void ReportError(ChipFehler code, int chipNr = 0);
    [[noreturn]] void ReportAndAbort(ChipFehler code);

    QWidget* Owner() const { return owner_; }
    const bool IsZeitnahme;

private:
    QString IniSection() const;
    void ReadIni();
    bool TryOpenPort();
    void HandlePortLost();
    void HandleDeviceChange(const QString& name, bool arrived);
    void RepeatDeviceArrivalLater();

    static inline std::vector<const TBaseChipTreiber*> all_;

    QPointer<QWidget> owner_;
    QString iniDateiName_;
    QString provenDeviceName_;
    bool isProven_ = true; // false: the stored device may be a wrong one
    QPointer<QWidget> led_;
    TChipLEDSTatus ledStatus_ = ChipLSClosed;
    TSerialWatcher watcher_;
    bool idle_ = false;
    bool showsError_ = false;
    int waitDepth_ = 0;
    int closeCount_ = 0;
    int arrivalsLeft_ = 0; // how often to repeat the arrival event
    QString repeatedArrival_;
    QString errorDevice_; // of the last error; may differ from the current device
};

std::unique_ptr<TBaseChipTreiber> CreateChipTreiber(TChipSystem chipSystem,
                                                    const TChipTreiberOptions& options);
