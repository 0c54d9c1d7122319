#include "chips/sportident/SITreiber.h"

#include "chips/sportident/SICards.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"

#include <deque>

namespace {

constexpr int FastRate = 38400, SlowRate = 4800;

// Waiting times in ms. A block takes 300 ms at the slow baud rate.
constexpr int DetectTime = 300;
constexpr int AnswerTime = 900;
constexpr int StaleTime = 300; // silence after which an incomplete frame is broken
// Pause after a command's first refusal. Later pauses are longer: the station may be busy.
constexpr int RefusalPause = 40;
constexpr int CardTime = 4000; // how long a command waits for a card's readout

constexpr int Tries = 3;
// A command is repeated until it was refused this often. A station lying on the connected station
// refuses a few commands while waking up.
constexpr int Refusals = 5;
constexpr int RingSize = SIBackupEnd - SIBackupStart;
constexpr std::size_t RememberedPunches = 1000;

struct TCardRead {
    TSICardFamily Family;
    int ChipNr; // from the event that announced the card
    TSICardBlocks Blocks;
    int Tries = 0; // for the current block
};

// A command that waits for its answer.
struct TQuestion {
    int Command;
    QByteArray Echo; // see ExpectedEcho
    std::optional<QByteArray> Answer;
    bool IsRefused = false;
};

int CardReadCommand(TSICardFamily family) {
    return family == TSICardFamily::Card5   ? SICmd::ReadCard5
           : family == TSICardFamily::Card6 ? SICmd::ReadCard6
                                            : SICmd::ReadNewCard;
}

// Returns the first bytes of `data`, which the answer to the command repeats. An answer with other
// bytes belongs to an earlier command.
QByteArray ExpectedEcho(int command, const QByteArray& data) {
    return data.left(command == SICmd::ReadBackup ? 3 : command == SICmd::ReadSystem ? 1 : 0);
}

void AddPunch(TSIOnlineStempelList& list, const TSIPunch& punch) {
    const bool isImpuls = punch.ChipNr == 0;
    list.Add(isImpuls ? OpTyp::Impuls : OpTyp::Control, punch.CodeNr, isImpuls ? -1 : punch.ChipNr,
             punch.CodeTag, punch.CodeZeit);
}

} // namespace

struct TSITreiber::TState {
    QByteArray Input;
    QTimer StaleTimer;
    std::shared_ptr<TQuestion> Question;
    bool WasRefused = false; // of the last command
    char Access = 0;         // 0 if unknown
    TPostenDaten Station;    // as last read

    std::optional<TCardRead> Card;
    QTimer CardTimer;
    bool IsCardRead = false; // the card in the reader was read

    std::deque<std::tuple<int, int, int>> Delivered; // code, card and time of the last punches
    int Followed = 0;                                // serial number of the connected station
    // The backup address at which the punches of this session begin.
    int FirstAddress = -1;
    int LastAddress = -1;          // of the connected station's last punch
    bool MayHaveLostPunch = false; // damaged data was received since the last punch
    int LostAddress = -1;          // of the first lost punch that was requested
};

TSITreiber::TSITreiber(const TChipTreiberOptions& options)
    : TBaseChipTreiber(options), state_(std::make_unique<TState>()) {
    ComPort.SetBaudRate(FastRate);
    state_->StaleTimer.setSingleShot(true);
    Connect(&state_->StaleTimer, &QTimer::timeout, this, [this] {
        if ((IsIdle() || IsWaiting()) && !ProcessReceivedData()) ProcessFrames(true);
    });
    state_->CardTimer.setSingleShot(true);
    Connect(&state_->CardTimer, &QTimer::timeout, this, [this] {
        ProcessReceivedData();
        if (state_->Card && !state_->CardTimer.isActive()) RequestNextBlock();
    });
}

TSITreiber::~TSITreiber() = default;

int TSITreiber::DefaultBaudRate() const {
    return FastRate;
}

bool TSITreiber::HasStationUsbId(const TSerialDevice& device) const {
    return device.VendorId == 0x10C4 && device.ProductId == 0x800A;
}

void TSITreiber::HandlePortClosed() {
    TState& state = *state_;
    state.Input.clear();
    state.StaleTimer.stop();
    state.CardTimer.stop();
    state.Card.reset();
    state.IsCardRead = false;
    state.Access = 0;
    state.LostAddress = -1;
    // If a punch may have been lost, keeps LastAddress: when the port is opened again, the driver
    // reads the punches after this address from the station's memory. Otherwise clears LastAddress.
    // Punches made while the port is closed aren't read then: they may be mere tests.
    if (!state.MayHaveLostPunch) state.LastAddress = -1;
}

void TSITreiber::HandlePlugPulled() {
    state_->MayHaveLostPunch = true;
}

// --- Commands ---

void TSITreiber::Send(int command, const QByteArray& data) {
    ComPort.Write(EncodeSIFrame(command, data));
}

// Returns the answer without the bytes that repeat the command, or std::nullopt if none comes.
std::optional<QByteArray> TSITreiber::SendAndAwaitAnswer(int command, const QByteArray& data,
                                                         int tries) {
    WaitFor([this] { return !state_->Card; }, CardTime);
    const auto question =
        std::make_shared<TQuestion>(TQuestion{command, ExpectedEcho(command, data)});
    const int time = command == SICmd::Access ? DetectTime : AnswerTime;
    for (int refusals = 0; tries > 0 && refusals < Refusals && !question->Answer;) {
        if (refusals > 0) WaitFor([] { return false; }, refusals * RefusalPause);
        question->IsRefused = false;
        state_->Question = question;
        Send(command, data);
        WaitFor([&] { return question->Answer || question->IsRefused; }, time);
        question->IsRefused ? ++refusals : --tries;
    }
    state_->Question.reset();
    state_->WasRefused = question->IsRefused;
    return question->Answer;
}

QByteArray TSITreiber::SendAndAwaitAnswerOrAbort(int command, const QByteArray& data) {
    if (!IsPortOpen()) ReportAndAbort(ChipFehler::NichtBereit);
    const std::optional<QByteArray> answer = SendAndAwaitAnswer(command, data, Tries);
    if (!answer) ReportAndAbort(ChipFehler::ReadError);
    return *answer;
}

bool TSITreiber::PrepareDevice() {
    const int preset = ComPort.BaudRate();
    QList<int> rates{FastRate, SlowRate};
    rates.removeAll(preset);
    rates.prepend(preset);
    bool isOlder = false;
    for (const int rate : rates) {
        ComPort.SetBaudRate(rate);
        if (SendAndAwaitAnswer(SICmd::Access, SIBytes(SIAccess::Direct), 2)) {
            state_->Access = SIAccess::Direct;
            return true;
        }
        if (state_->WasRefused) isOlder = true;
    }
    ComPort.SetBaudRate(preset);
    if (isOlder) LastErrorCode = ChipFehler::ReadError;
    return false;
}

void TSITreiber::WriteMSMode(char mode) {
    SendAndAwaitAnswerOrAbort(SICmd::Access, SIBytes(mode));
    state_->Access = mode;
}

void TSITreiber::EnsureMSMode(char mode) {
    if (mode != state_->Access) WriteMSMode(mode);
}

void TSITreiber::ReadPostenDaten(TPostenDaten& daten) {
    daten = state_->Station = {};
    const QByteArray data =
        SendAndAwaitAnswerOrAbort(SICmd::ReadSystem, SIBytes(0) + SIBytes(SIBlockSize));
    if (data.size() != SIBlockSize) ReportAndAbort(ChipFehler::ReadError);
    daten = state_->Station = DecodeSISystemData(data);
    if (ReceivingPunches && daten.wPeriod.CPCAutoSend && state_->Access == SIAccess::Direct) {
        DetectAndRequestLostPunches(daten);
    }
}

void TSITreiber::CheckAutosend() {
    EnsureMSMode(SIAccess::Direct);
    TPostenDaten daten;
    ReadPostenDaten(daten);
    if (!daten.wPeriod.CPCAutoSend) return;
    ClosePort();
    ShowFehlerAbort(Owner(),
                    "Die Lesestation ist im Autosend-Modus.\\\\nSie kann deshalb hier nicht "
                    "verwendet werden.");
}

// Gives up after three seconds: a busy PC may always miss the time between `from` and `to`.
void TSITreiber::WaitForMillisecond(int from, int to) {
    constexpr int Patience = 3000;
    WaitFor([=] { return IsInRange(QTime::currentTime().msec(), from, to); }, Patience);
}

void TSITreiber::Checktime(QDateTime& stationZeit, QDateTime& pcZeit, char msMode, bool) {
    EnsureMSMode(msMode);
    WaitForMillisecond(101, 179);
    const QByteArray clock = SendAndAwaitAnswerOrAbort(SICmd::GetClock);
    pcZeit = QDateTime::currentDateTime();
    // Ignores the station's date, which may never have been set.
    const int zeit = DecodeSITime(SINumber(clock, 3), SINumber(clock, 4, 2)).CodeZeit;
    if (clock.size() < 6 || zeit >= Zeit::Keine) ReportAndAbort(ChipFehler::ReadError);
    stationZeit = QDateTime(pcZeit.date(), QTime::fromMSecsSinceStartOfDay(zeit * 10));
}

void TSITreiber::SetTime(const QDateTime& zeit, char msMode, bool) {
    EnsureMSMode(msMode);
    for (int i = 0; i < Tries; ++i) {
        WaitForMillisecond(51, 129);
        const QDateTime now = zeit.isValid() ? zeit : QDateTime::currentDateTime();
        if (SendAndAwaitAnswer(SICmd::SetClock, EncodeSIClock(now), 1)) return;
    }
    ReportAndAbort(ChipFehler::ReadError);
}

void TSITreiber::PostenEraseBackup(bool) {
    SendAndAwaitAnswerOrAbort(SICmd::EraseBackup);
    state_->Station.BackupPointer = SIBackupStart;
    state_->Station.IsBackupOverflow = false;
}

// Ignores a missing answer, since some stations turn off without one.
void TSITreiber::PostenTurnOff() {
    SendAndAwaitAnswer(SICmd::TurnOff, {}, 1);
}

QString TSITreiber::GetHWName(const TPostenDaten& daten) {
    static const QHash<int, const char*> names{
        {0x8197, "BSF7"},       {0x8198, "BSF8"},       {0x9197, "BSM7"},  {0x9198, "BSM8"},
        {0x9597, "BS7-S"},      {0xB197, "BS7-P"},      {0xB198, "BS8-P"}, {0x6F21, "SRR Dongle"},
        {0x8187, "BS7-Master"}, {0x8188, "BS8-Master"},
    };
    return names.contains(daten.Model) ? names[daten.Model]
                                       : QString::asprintf("%04X", daten.Model);
}

QString TSITreiber::GetHWFunction(char msMode, const TPostenDaten& daten) {
    constexpr int FieldStations = 0x81, Printers = 0xB1; // the model's high byte
    if (daten.Model >> 8 == Printers) return GetSIStationModeName(SIMode::Drucker);
    const bool hasCable = msMode == SIAccess::Direct || daten.Model >> 8 != FieldStations;
    return MLText(hasCable ? "Hauptstation" : "Postenstation");
}

// --- The backup memory ---

int TSITreiber::BackupDataEndAddress() const {
    const TPostenDaten& station = state_->Station;
    return station.BackupPointer + (station.IsBackupOverflow ? RingSize : 0);
}

QByteArray TSITreiber::ReadBackup(int address, int count) {
    QByteArray bytes;
    while (bytes.size() < count) {
        const int done = static_cast<int>(bytes.size());
        const int from = SIBackupStart + (address + done - SIBackupStart) % RingSize;
        const int size = std::min(count - done, SIBackupEnd - from);
        const QByteArray piece =
            SendAndAwaitAnswerOrAbort(SICmd::ReadBackup, SIBytes(from, 3) + SIBytes(size));
        if (piece.size() != size) ReportAndAbort(ChipFehler::ReadError);
        bytes += piece;
    }
    return bytes;
}

bool TSITreiber::ReadBDataSICardExt(int& address, TSIBlockList& blocks) {
    if (address + SIBlockSize > BackupDataEndAddress()) return true;
    blocks += ReadBackup(address, SIBlockSize);
    address += SIBlockSize;
    return address + SIBlockSize > BackupDataEndAddress();
}

void TSITreiber::ComputeBackupSICards(const TSIBlockList& blocks) {
    for (TBaseControlCard& card : DecodeSIBackupCards(blocks, QDateTime::currentDateTime())) {
        ControlcardListe.push_back(std::move(card));
        StepProgress();
    }
}

bool TSITreiber::ReadBDataPunchesExt(int& address, int endAddress, bool extended,
                                     TSIOnlineStempelList& punches) {
    punches.Clear();
    const int size = SIBackupRecordSize(extended);
    const int end = std::min(endAddress, BackupDataEndAddress());
    const int count = std::min(SIBlockSize, end - address) / size * size;
    if (count <= 0) return true;
    const QByteArray bytes = ReadBackup(address, count);
    const int codeNr = state_->Station.wPeriod.CodeNr;
    for (const TSIPunch& punch : DecodeSIBackupPunches(bytes, extended, codeNr)) {
        AddPunch(punches, punch);
    }
    address += count;
    return address + size > end;
}

// If the station stops answering, delivers the punches read so far.
void TSITreiber::ReadNewestPunches(const std::function<bool(const TStempelRec& punch)>& isNew) {
    const TPostenDaten& station = state_->Station;
    std::vector<TSIPunch> punches;
    int end = station.BackupPointer;
    int left = station.IsBackupOverflow ? RingSize : end - SIBackupStart;
    while (left > 0) {
        if (end == SIBackupStart) end = SIBackupEnd;
        const int size = std::min({SIBlockSize, left, end - SIBackupStart});
        const std::optional<QByteArray> bytes =
            SendAndAwaitAnswer(SICmd::ReadBackup, SIBytes(end - size, 3) + SIBytes(size), Tries);
        if (!bytes) break;
        const std::vector<TSIPunch> block =
            DecodeSIBackupPunches(*bytes, true, station.wPeriod.CodeNr);
        const auto first = std::find_if_not(block.rbegin(), block.rend(), isNew).base();
        punches.insert(punches.begin(), first, block.end());
        if (first != block.begin()) break;
        end -= size;
        left -= size;
    }
    for (const TSIPunch& punch : punches) DeliverOnce(punch);
}

// --- Received data ---

void TSITreiber::Receive(const QByteArray& bytes) {
    state_->Input += bytes;
    ProcessFrames(false);
}

// Reports a damaged frame once, even if it is decoded as several broken pieces.
void TSITreiber::ProcessFrames(bool isInputComplete) {
    bool wasBroken = false;
    while (const std::optional<TSIFrame> frame =
               DecodeNextSIFrame(state_->Input, isInputComplete)) {
        if (frame->Command != SICmd::Broken) {
            ProcessFrame(*frame);
        } else if (!std::exchange(wasBroken, true)) {
            HandleBrokenFrame();
        }
    }
    state_->Input.isEmpty() ? state_->StaleTimer.stop() : state_->StaleTimer.start(StaleTime);
}

// Reports no error during a command, since the command is repeated.
void TSITreiber::HandleBrokenFrame() {
    state_->MayHaveLostPunch = true;
    if (state_->Card) {
        RequestNextBlock();
    } else if (!IsWaiting()) {
        ReportError(ChipFehler::ReadError);
    }
}

void TSITreiber::ProcessFrame(const TSIFrame& frame) {
    TQuestion* const question = state_->Question.get();
    if (question && frame.Command == question->Command &&
        frame.Payload().startsWith(question->Echo)) {
        question->Answer = frame.Payload().mid(question->Echo.size());
        return;
    }
    switch (frame.Command) {
    case SICmd::Refuse:
        if (question) question->IsRefused = true;
        if (state_->Card) state_->CardTimer.start(RefusalPause);
        return;
    case SICmd::Card5In:
    case SICmd::Card6In:
    case SICmd::NewCardIn:
        return HandleCardInserted(frame);
    case SICmd::ReadCard5:
    case SICmd::ReadCard6:
    case SICmd::ReadNewCard:
        return ProcessBlock(frame);
    case SICmd::CardOut:
        state_->IsCardRead = false;
        if (state_->Card) HandleCardFailure();
        return;
    case SICmd::Punch:
        return ProcessPunch(frame);
    case SICmd::ReadBackup:
        return ProcessBackupPunches(frame);
    }
}

// --- Cards. After each block the next one is requested ---

void TSITreiber::HandleCardInserted(const TSIFrame& frame) {
    if (ReceivingPunches) return;
    const TSICardFamily family = frame.Command == SICmd::Card5In   ? TSICardFamily::Card5
                                 : frame.Command == SICmd::Card6In ? TSICardFamily::Card6
                                                                   : TSICardFamily::Newer;
    state_->Card = TCardRead{family, SICardNumber(SINumber(frame.Payload(), 1, 3))};
    state_->IsCardRead = false;
    ShowLED(ChipLSBusy);
    RequestNextBlock();
}

void TSITreiber::RequestNextBlock() {
    TCardRead& card = *state_->Card;
    if (++card.Tries > Tries) return HandleCardFailure();
    const QByteArray block = SIBytes(NextSIBlock(card.Family, card.Blocks).value_or(0));
    Send(CardReadCommand(card.Family), card.Family == TSICardFamily::Card5 ? QByteArray() : block);
    state_->CardTimer.start(AnswerTime);
}

void TSITreiber::ProcessBlock(const TSIFrame& frame) {
    if (!state_->Card || frame.Command != CardReadCommand(state_->Card->Family)) return;
    TCardRead& card = *state_->Card;
    const bool hasNumber = card.Family != TSICardFamily::Card5;
    const int number = hasNumber ? SINumber(frame.Payload(), 0) : 0;
    const QByteArray block = frame.Payload().mid(hasNumber ? 1 : 0);
    if (number != NextSIBlock(card.Family, card.Blocks) || block.size() != SIBlockSize) return;
    card.Blocks[number] = block;
    card.Tries = 0;
    if (NextSIBlock(card.Family, card.Blocks)) return RequestNextBlock();

    const auto read = DecodeSICard(card.Family, card.Blocks, QDateTime::currentDateTime());
    if (!read || read->ChipNr != card.ChipNr || read->ChipNr <= 0) return HandleCardFailure();
    state_->Card.reset();
    state_->CardTimer.stop();
    state_->IsCardRead = true;
    ShowLED(ChipLSReady);
    DeliverCard(*read);
}

void TSITreiber::HandleCardFailure() {
    const int chipNr = state_->Card->ChipNr;
    state_->Card.reset();
    state_->CardTimer.stop();
    ShowLED(ChipLSReady);
    ReportError(ChipFehler::ReadError, chipNr);
}

// Confirms only a card that was read: the card in the reader may already be the next runner's, who
// would remove it too early.
void TSITreiber::SetSignal(bool on) {
    ProcessReceivedData();
    if (on && state_->IsCardRead) ComPort.Write(SIBytes(SICmd::Confirm));
}

// --- Punches ---

void TSITreiber::ProcessPunch(const TSIFrame& frame) {
    if (!ReceivingPunches) return;
    std::optional<TSIPunch> punch = DecodeSIPunch(frame);
    if (!punch) return ReportError(ChipFehler::ReadError);
    const TPostenPeriod& station = state_->Station.wPeriod;
    if (punch->BackupAddress < 0) {
        const bool isCut = !ReadSIACMsPunches && punch->CodeZeit < Zeit::Keine;
        if (isCut) punch->CodeZeit -= punch->CodeZeit % Zeit::Sekunde;
    } else if (station.CPCAutoSend && station.CodeNr == punch->CodeNr) {
        RequestPunchesLostBefore(punch->BackupAddress);
    }
    DeliverOnce(*punch);
}

void TSITreiber::DetectAndRequestLostPunches(const TPostenDaten& station) {
    const int pointer = station.BackupPointer;
    const bool isSame = std::exchange(state_->Followed, station.Boardnumber) == station.Boardnumber;
    if (isSame && state_->MayHaveLostPunch && state_->LastAddress >= 0) {
        RequestPunchesLostBefore(pointer);
    } else {
        state_->FirstAddress = pointer;
        state_->MayHaveLostPunch = false;
    }
    state_->LastAddress = pointer - SIBackupRecordSize(true);
}

// Requests the punches before `address` that were lost since the last received punch. Begins at
// lastAddress, which the station reported with the last received punch. This is the address of that
// punch or, with some stations, of the record after it, which may be a lost punch.
void TSITreiber::RequestPunchesLostBefore(int address) {
    constexpr int Size = SIBackupRecordSize(true);
    const int lastAddress = std::exchange(state_->LastAddress, address);
    state_->MayHaveLostPunch = false;
    if (lastAddress < 0 || address - lastAddress <= Size || address - lastAddress > SIBlockSize)
        return;
    const int firstAddress =
        lastAddress + Size == state_->FirstAddress ? state_->FirstAddress : lastAddress;
    state_->LostAddress = firstAddress;
    Send(SICmd::ReadBackup, SIBytes(firstAddress, 3) + SIBytes(address - firstAddress));
}

void TSITreiber::ProcessBackupPunches(const TSIFrame& frame) {
    if (SINumber(frame.Payload(), 0, 3) != std::exchange(state_->LostAddress, -1)) return;
    for (const TSIPunch& punch :
         DecodeSIBackupPunches(frame.Payload().mid(3), true, frame.StationCode())) {
        DeliverOnce(punch);
    }
}

// Ignores repetitions, which radio stations send if they aren't sure that a punch was received.
void TSITreiber::DeliverOnce(const TSIPunch& punch) {
    auto& delivered = state_->Delivered;
    const std::tuple key(punch.CodeNr, punch.ChipNr, punch.CodeZeit);
    if (std::ranges::count(delivered, key)) return;
    delivered.push_back(key);
    if (delivered.size() > RememberedPunches) delivered.pop_front();
    AddPunch(PunchListe, punch);
    PostMsg<TChipReadMsg>(Owner(), IsZeitnahme);
}
