// Daze readers, controls and timing devices. What goes over the line is in DazeFrames.h.
//
// Cards go to ControlcardListe; one that stays on the reader comes again and again. With
// ReceivingPunches or IsRadioControl, punches go to PunchListe as TDazeOnlineStempel. The times of
// a timing device (IsZeitnahme) go there as TTimeOnlineStempel.
#pragma once

#include "chips/daze/DazeFrames.h"
#include "chips/driver/ChipTreiber.h"

#include <QTimer>

// dazeTyp: the kind of device.
namespace DazeTyp {
constexpr int Leser250 = 0; // also a control on RS232
constexpr int MTR = 1;
constexpr int ETR = 2;
constexpr int RTR = 3;
constexpr int OnlinePosten = 4;
constexpr int Dazetag = 5; // ECU and MTR5 for cards, ETS and ECB for punches
} // namespace DazeTyp

class TDazeTreiber : public TBaseChipTreiber {
public:
    explicit TDazeTreiber(const TChipTreiberOptions& options);

    int dazeTyp;
    bool IsRadioControl = false;
    bool UseETSTime1 = true;  // a timing ETS: the time at which the contact closes, else opens
    int ETRTimerInterval = 0; // ms between the questions to an ETR or RTR for its times; 0 is never
    bool IsReadingDazetagBackup = false;
    TDazeStatus MTR4Status; // as the unit told it last

    void SetLeseGeraet(int typ); // closes the port
    void SetSignal(bool on) override;
    void DoIdle(); // goes on after an error with what has come

    // --- Commands, after StartLeseStation. No answer is ChipFehler::ReadError ---

    void ReadStatus();
    // With DazeTyp::Dazetag the unit is one for punches or for cards, as is wanted.
    bool DazetagCheckDeviceTyp();
    void SetTime(); // to the PC's
    void EraseBackup();
    bool SetCodeNr(int codeNr); // false when the unit refuses

    // Both return when all is read. Cards are appended to ControlcardListe without TChipReadMsg;
    // punches come as live ones do.
    void ReadMTR4Backup();
    void ReadDazetagBackup();

protected:
    int DefaultBaudRate() const override;
    bool ProbeDevice() override;
    void Receive(const QByteArray& bytes) override;
    void HandlePortClosed() override;

private:
    std::optional<TDazeMessage> SendAndAwaitAnswer(const TDazeCommand& command, int tries);
    TDazeMessage RunCommand(const TDazeCommand& command);
    void ReadBackup();
    void ProcessMessage(const TDazeMessage& message);
    void ProcessPunch(const TDazeMessage& message);
    void PollTimes();
    bool WantsPunches() const { return ReceivingPunches || IsRadioControl || IsZeitnahme; }

    QByteArray input_;
    std::optional<TDazeMessage> answer_;
    int backupSteps_ = -1; // messages of the backup that is being read; -1 when none is
    QTimer etrTimer_;
};
