// SportIdent stations of series 7 and later, with the extended protocol. Older ones give the read
// error.
//
// A card that is put in is read into ControlcardListe; the station confirms it at SetSignal. With
// ReceivingPunches the punches of a station in autosend mode go to PunchListe, each once, as
// OpTyp::Control or OpTyp::Impuls. After ReadPostenDaten a few that are lost on the line are
// fetched from the station's memory.
#pragma once

#include "chips/driver/ChipTreiber.h"
#include "chips/sportident/PostenDaten.h"

#include <optional>

// The backup memory is a ring between these addresses. Reading may count on behind its end.
constexpr int SIBackupStart = 0x100;
constexpr int SIBackupEnd = 0x20000;

using TSIBlockList = QList<QByteArray>; // of 128 bytes each

struct TSIFrame;
struct TSIPunch;

class TSITreiber : public TBaseChipTreiber {
public:
    explicit TSITreiber(const TChipTreiberOptions& options);
    ~TSITreiber() override;

    bool ReadSIACMsPunches = true; // else what a SIAC sends by radio has whole seconds

    void SetSignal(bool on) override;

    // --- Commands, after StartLeseStation. No answer is ChipFehler::ReadError ---

    void WriteMSMode(char mode); // see SIAccess; holds for the commands that follow
    void ReadPostenDaten(TPostenDaten& daten);
    // A reader that sends by itself is of no use for cards: a box says so, and the port closes.
    void CheckAutosend();

    // The station's clock in whole seconds with today's date, and the PC's right after it. They are
    // taken early in a second, so a clock that is right shows the same one.
    void Checktime(QDateTime& stationZeit, QDateTime& pcZeit, char msMode, bool isBS7);
    void SetTime(const QDateTime& zeit, char msMode, bool isBS7); // an invalid one is the PC's
    void PostenEraseBackup(bool isBS7);
    void PostenTurnOff();

    static QString GetHWName(const TPostenDaten& daten);
    static QString GetHWFunction(char msMode, const TPostenDaten& daten);

    // --- The backup memory, after ReadPostenDaten. Each call reads one block and moves the address
    // on; true when that was the last ---

    bool ReadBDataSICardExt(int& address, TSIBlockList& blocks); // appends
    void ComputeBackupSICards(const TSIBlockList& blocks);       // appends to ControlcardListe
    // Empties the list first.
    bool ReadBDataPunchesExt(int& address, int endAddress, bool extended,
                             TSIOnlineStempelList& punches);
    // The newest punches go to PunchListe, back to the first one that isn't wanted.
    void ReadNewestPunches(const std::function<bool(const TStempelRec& punch)>& isWanted);

protected:
    int DefaultBaudRate() const override;
    bool IsStation(const TSerialDevice& device) const override;
    bool ProbeDevice() override;
    void Receive(const QByteArray& bytes) override;
    void HandlePortClosed() override;
    void HandlePlugPulled() override;

private:
    struct TState;

    void Send(int command, const QByteArray& data);
    std::optional<QByteArray> SendAndAwaitAnswer(int command, const QByteArray& data, int tries);
    QByteArray RunCommand(int command, const QByteArray& data = {});
    QByteArray ReadBackup(int address, int count);
    int BackupEndAddress() const;
    void WaitForMillisecond(int from, int to);

    void ProcessFrames(bool isStale);
    void HandleBrokenFrame();
    void ProcessFrame(const TSIFrame& frame);
    void HandleCardInserted(const TSIFrame& frame);
    void RequestNextBlock();
    void ProcessBlock(const TSIFrame& frame);
    void HandleCardFailure();
    void EnsureMSMode(char mode);
    void ProcessPunch(const TSIFrame& frame);
    void TrackBackupAddresses(const TPostenDaten& station);
    void RequestLostPunches(int address);
    void ProcessLostPunches(const TSIFrame& frame);
    void DeliverOnce(const TSIPunch& punch);

    std::unique_ptr<TState> state_;
};
