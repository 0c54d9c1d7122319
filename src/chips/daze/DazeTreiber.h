// The driver for Daze readers, controls and timing devices.
//
// Adds cards to ControlcardListe, repeatedly if a card stays on the reader. Adds to PunchListe:
// - punches as TDazeOnlineStempel, if ReceivingPunches or IsRadioControl is set
// - times as TTimeOnlineStempel, if IsZeitnahme is set
#pragma once

#include "chips/daze/DazeFrames.h"
#include "chips/driver/ChipTreiber.h"

#include <QTimer>

namespace DazeTyp {
constexpr int Leser250 = 0; // or a control on RS232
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
    // A timing unit of type ETS gives the time at which its contact closes (true) or opens (false).
    bool UseETSTime1 = true;
    int ETRTimerInterval = 0; // ms between two requests for the times of an ETR or RTR; 0 for none
    bool IsReadingDazetagBackup = false;
    TDazeStatus MTR4Status; // as last received

    void SetLeseGeraet(int typ); // closes the port
    void SetSignal(bool on) override;
    void DoIdle(); // continues after an error with the data already received

    // --- Commands ---
    //
    // Call StartLeseStation() first. If the unit doesn't answer, the commands fail with
    // ChipFehler::ReadError.

    void ReadStatus();
    // Returns false if a Dazetag unit reads cards although the window needs punches, or the
    // reverse.
    bool DazetagCheckDeviceTyp();
    void SetTime(); // to the PC's time
    void EraseBackup();
    bool SetCodeNr(int codeNr); // false if the unit refuses the code

    // These functions return when the whole memory is read. Cards are added to ControlcardListe
    // without TChipReadMsg, punches are delivered like live ones.
    void ReadMTR4Backup();
    void ReadDazetagBackup();

protected:
    int DefaultBaudRate() const override;
    bool PrepareDevice() override;
    void Receive(const QByteArray& bytes) override;
    void HandlePortClosed() override;

private:
    std::optional<TDazeMessage> SendAndAwaitAnswer(const TDazeCommand& command, int tries);
    TDazeMessage SendAndAwaitAnswerOrAbort(const TDazeCommand& command);
    void ReadBackup();
    void ProcessMessage(const TDazeMessage& message);
    void ProcessPunch(const TDazeMessage& message);
    void RequestTimesIfIdle();
    bool WantsPunches() const { return ReceivingPunches || IsRadioControl || IsZeitnahme; }

    QByteArray input_;
    std::optional<TDazeMessage> answer_;
    int backupSteps_ = -1; // messages of the current backup; -1 if none is being read
    QTimer etrTimer_;
};
