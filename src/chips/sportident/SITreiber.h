// Drives SportIdent stations of series 7 and later with the extended protocol. Older stations cause
// ChipFehler::ReadError.
//
// An inserted card is read into ControlcardListe, and confirmed by SetSignal().
//
// If ReceivingPunches is set, the punches of a station in autosend mode are added to PunchListe as
// OpTyp::Control or OpTyp::Impuls. Call ReadPostenDaten() after opening the port: then punches lost
// in transmission are read from the station's memory.
#pragma once

#include "chips/driver/ChipTreiber.h"
#include "chips/sportident/PostenDaten.h"

#include <optional>

// The ends of the backup memory, which is a ring buffer.
constexpr int SIBackupStart = 0x100;
constexpr int SIBackupEnd = 0x20000;

using TSIBlockList = QList<QByteArray>; // 128 bytes each

struct TSIFrame;
struct TSIPunch;

class TSITreiber : public TBaseChipTreiber {
public:
    explicit TSITreiber(const TChipTreiberOptions& options);
    ~TSITreiber() override;

    bool ReadSIACMsPunches = true; // false: rounds a SIAC's radio punches down to seconds

    void SetSignal(bool on) override;

    // --- Commands ---
    //
    // Call StartLeseStation() first. If the station doesn't answer, the commands fail with
    // ChipFehler::ReadError.

    void WriteMSMode(char mode); // see SIAccess; for all following commands
    void ReadPostenDaten(TPostenDaten& daten);
    // If the station is in autosend mode, which can't read out cards, shows a message and closes
    // the port.
    void CheckAutosend();

    // Reads the station's clock in whole seconds, then the PC's clock. Does this early in a second,
    // so that both are equal if the station's clock is right.
    void Checktime(QDateTime& stationZeit, QDateTime& pcZeit, char msMode, bool isBS7);
    // Sets the station's clock to `zeit`, or to the PC's time if `zeit` is invalid.
    void SetTime(const QDateTime& zeit, char msMode, bool isBS7);
    void PostenEraseBackup(bool isBS7);
    void PostenTurnOff();

    static QString GetHWName(const TPostenDaten& daten);
    static QString GetHWFunction(char msMode, const TPostenDaten& daten);

    // --- The backup memory ---
    //
    // Call ReadPostenDaten() first. Each ReadBData… call reads one block, advances `address`, and
    // returns true if this was the last block.

    bool ReadBDataSICardExt(int& address, TSIBlockList& blocks); // appends to the list
    void ComputeBackupSICards(const TSIBlockList& blocks);       // appends to ControlcardListe
    // Clears `punches` first.
    bool ReadBDataPunchesExt(int& address, int endAddress, bool extended,
                             TSIOnlineStempelList& punches);
    // Adds the newest punches to PunchListe, as far back as isNew returns true.
    void ReadNewestPunches(const std::function<bool(const TStempelRec& punch)>& isNew);

protected:
    int DefaultBaudRate() const override;
    bool HasStationUsbId(const TSerialDevice& device) const override;
    bool PrepareDevice() override;
    void Receive(const QByteArray& bytes) override;
    void HandlePortClosed() override;
    void HandlePlugPulled() override;

private:
    struct TState;

    void Send(int command, const QByteArray& data);
    std::optional<QByteArray> SendAndAwaitAnswer(int command, const QByteArray& data, int tries);
    QByteArray SendAndAwaitAnswerOrAbort(int command, const QByteArray& data = {});
    QByteArray ReadBackup(int address, int count);
    int BackupDataEndAddress() const;
    void WaitForMillisecond(int from, int to);

    void ProcessFrames(bool isInputComplete);
    void HandleBrokenFrame();
    void ProcessFrame(const TSIFrame& frame);
    void HandleCardInserted(const TSIFrame& frame);
    void RequestNextBlock();
    void ProcessBlock(const TSIFrame& frame);
    void HandleCardFailure();
    void EnsureMSMode(char mode);
    void ProcessPunch(const TSIFrame& frame);
    void DetectAndRequestLostPunches(const TPostenDaten& station);
    void RequestPunchesLostBefore(int address);
    void ProcessBackupPunches(const TSIFrame& frame);
    void DeliverOnce(const TSIPunch& punch);

    std::unique_ptr<TState> state_;
};
