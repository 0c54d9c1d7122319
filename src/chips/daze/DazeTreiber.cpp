/*
 * Talks to a Daze unit: writes encoded commands and sorts what comes back. Receive cuts the byte
 * stream into messages, and ProcessMessage passes them on: status and confirmations go to answer_,
 * cards and punches to the lists of the base class. The commands work by writing, then waiting in
 * WaitFor until ProcessMessage has filled answer_. While a backup is read, backupSteps_ is 0 or
 * more, which changes where cards go and drives the progress display.
 */
#include "chips/daze/DazeTreiber.h"

#include "framework/controls/forms/Guard.h"

#include <QScopeGuard>

// Applies to each try: with two tries, a silent unit fails a command after about 1.4 seconds.
static constexpr int AnswerTime = 700;     // ms
static constexpr int BackupSilence = 3000; // a backup fails after this time (ms) without a message
static constexpr int Tries = 2;

TDazeTreiber::TDazeTreiber(const TChipTreiberOptions& options)
    : TBaseChipTreiber(options), dazeTyp(options.dazeTyp) {
    // Done here because the rate depends on dazeTyp, and a virtual call from the base constructor
    // wouldn't reach this class.
    PresetComPort();
    Connect(&etrTimer_, &QTimer::timeout, this, [this] { RequestTimesIfIdle(); });
}

int TDazeTreiber::DefaultBaudRate() const {
    return dazeTyp == DazeTyp::Dazetag ? 115200 : 9600;
}

void TDazeTreiber::SetLeseGeraet(int typ) {
    // Closing comes first, so data already received is still processed under the old type. The new
    // baud rate then applies to the next opening.
    ClosePort();
    dazeTyp = typ;
    PresetComPort();
}

void TDazeTreiber::HandlePortClosed() {
    // The rest of an incomplete message would otherwise be joined to the first bytes of the next
    // connection.
    input_.clear();
    etrTimer_.stop();
}

void TDazeTreiber::SetSignal(bool on) {
    // Only switching on sends a command; `false` has no effect. No answer is awaited.
    if (on) ComPort.Write(EncodeDazeCommand({TDazeCommand::Signal}));
}

void TDazeTreiber::DoIdle() {
    if (IsPortOpen()) SetIsIdle(true);
}

void TDazeTreiber::RequestTimesIfIdle() {
    if (IsIdle()) ComPort.Write(EncodeDazeCommand({TDazeCommand::Times}));
}

// --- Commands ---

std::optional<TDazeMessage> TDazeTreiber::SendAndAwaitAnswer(const TDazeCommand& command,
                                                             int tries) {
    // A status answers only a status request, and a confirmation only the other commands. A status
    // that arrives late therefore can't pass for the success of, say, SetTime.
    const bool wantsStatus = command.Kind == TDazeCommand::Status;
    const auto isAnswered = [&] {
        return answer_ && (answer_->Kind == TDazeMessage::Status) == wantsStatus;
    };
    // Cleared once and not before each try, so a late answer to the first try still counts during
    // the second.
    for (answer_.reset(); tries > 0; --tries) {
        TDazeCommand sent = command;
        // Taken anew for each try; otherwise a repeated SetTime would set the clock late by the
        // time spent waiting.
        sent.Time = QDateTime::currentDateTime();
        ComPort.Write(EncodeDazeCommand(sent));
        if (WaitFor(isAnswered, AnswerTime)) return answer_;
    }
    return std::nullopt;
}

TDazeMessage TDazeTreiber::SendAndAwaitAnswerOrAbort(const TDazeCommand& command) {
    if (!IsPortOpen()) ReportAndAbort(ChipFehler::NichtBereit);
    const std::optional<TDazeMessage> answer = SendAndAwaitAnswer(command, Tries);
    if (!answer) ReportAndAbort(ChipFehler::ReadError);
    return *answer;
}

bool TDazeTreiber::PrepareDevice() {
    // Proves that a unit is listening and fills MTR4Status on the way. On false, StartLeseStation
    // closes the port and reports the error.
    if (!SendAndAwaitAnswer({TDazeCommand::Status}, Tries)) return false;
    if (ETRTimerInterval > 0) etrTimer_.start(ETRTimerInterval);
    return true;
}

void TDazeTreiber::ReadStatus() {
    // The answer can be dropped, since ProcessMessage has already copied it to MTR4Status.
    SendAndAwaitAnswerOrAbort({TDazeCommand::Status});
}

bool TDazeTreiber::DazetagCheckDeviceTyp() {
    if (dazeTyp != DazeTyp::Dazetag) return true;
    ReadStatus();
    // An "ECU" passes while cards are wanted and fails while punches are wanted; an "ETS" the
    // other way round.
    const auto wanted = WantsPunches() ? std::array{"ETS", "ECB"} : std::array{"ECU", "MTR5"};
    return std::ranges::any_of(wanted, [this](auto typ) { return MTR4Status.Typ.contains(typ); });
}

void TDazeTreiber::SetTime() {
    if (SendAndAwaitAnswerOrAbort({TDazeCommand::SetTime}).Kind != TDazeMessage::Done)
        ReportAndAbort(ChipFehler::ReadError);
}

void TDazeTreiber::EraseBackup() {
    if (SendAndAwaitAnswerOrAbort({TDazeCommand::Erase}).Kind != TDazeMessage::Done)
        ReportAndAbort(ChipFehler::ReadError);
}

// A refusal returns false, whereas a unit that doesn't answer aborts with ReadError.
bool TDazeTreiber::SetCodeNr(int codeNr) {
    return SendAndAwaitAnswerOrAbort({.Kind = TDazeCommand::SetCode, .CodeNr = codeNr}).Kind ==
           TDazeMessage::Done;
}

// --- The backup memory ---

void TDazeTreiber::ReadBackup() {
    if (!IsPortOpen()) ReportAndAbort(ChipFehler::NichtBereit);
    const QPointer<QObject> self = this;
    // Leaves backup mode on every way out, also if the wait aborts because the driver was
    // destroyed, when the member can't be touched.
    const auto end = qScopeGuard([&] {
        if (self) backupSteps_ = -1;
    });
    answer_.reset();
    backupSteps_ = 0;
    ComPort.Write(EncodeDazeCommand({TDazeCommand::Backup}));
    // A status received in between doesn't end the backup; Done or Refused does.
    const auto isOver = [this] { return answer_ && answer_->Kind != TDazeMessage::Status; };
    // Each new message starts the silence timeout afresh, so a long backup may take any time. If
    // three cards and Done arrive together, the loop is entered with shown 0 and backupSteps_ 3,
    // reports three steps and ends.
    for (int shown = 0; !isOver() || shown < backupSteps_;) {
        if (!WaitFor([&] { return isOver() || shown < backupSteps_; }, BackupSilence)) {
            ReportAndAbort(ChipFehler::ReadError);
        }
        for (; shown < backupSteps_; ++shown) StepProgress();
    }
    if (answer_->Kind != TDazeMessage::Done) ReportAndAbort(ChipFehler::ReadError);
}

void TDazeTreiber::ReadMTR4Backup() {
    ReadBackup();
}

void TDazeTreiber::ReadDazetagBackup() {
    const QPointer<QObject> self = this;
    const auto end = qScopeGuard([&] {
        if (self) IsReadingDazetagBackup = false;
    });
    IsReadingDazetagBackup = true;
    ReadBackup();
}

// --- Received messages ---

void TDazeTreiber::Receive(const QByteArray& bytes) {
    // May end in the middle of a message; the rest stays in input_ until more bytes arrive.
    input_ += bytes;
    while (const std::optional<TDazeMessage> message = DecodeNextDazeMessage(input_))
        ProcessMessage(*message);
}

void TDazeTreiber::ProcessMessage(const TDazeMessage& message) {
    const bool inBackup = backupSteps_ >= 0;
    TBaseControlCard card = message.CardData;
    card.LeseZeit = QDateTime::currentDateTime();
    switch (message.Kind) {
    case TDazeMessage::Status:
        MTR4Status = message.UnitStatus;
        [[fallthrough]];
    case TDazeMessage::Done:
    case TDazeMessage::Refused:
        // Answers return here and aren't counted as steps of a backup.
        answer_ = message;
        return;
    case TDazeMessage::Punch:
    case TDazeMessage::Time:
        if (WantsPunches()) ProcessPunch(message);
        break;
    case TDazeMessage::Broken:
        // In a card backup, a damaged message is kept as an invalid card, so the owner can see
        // that one was lost.
        card.IsValid = false;
        [[fallthrough]];
    case TDazeMessage::Card:
        if (inBackup && !WantsPunches()) {
            ControlcardListe.push_back(card);
        } else if (!card.IsValid) {
            // While a command outside a backup is waiting, damage isn't reported: the command
            // sends again or fails with its own error.
            if (inBackup || !IsWaiting()) ReportError(ChipFehler::ReadError);
        } else if (!WantsPunches()) {
            DeliverCard(card);
        } else {
            // The reader is used as a control, so reading the card counts as a punch.
            ProcessPunch({.Kind = TDazeMessage::Punch,
                          .ChipNr = card.ChipNr,
                          .CodeNr = DazeCode::Reader,
                          .Zeit = TagesZeit(card.LeseZeit.time())});
        }
        break;
    }
    // Counts punches that were filtered out and damaged messages too, since they also show that
    // the unit is still sending.
    if (inBackup) ++backupSteps_;
}

void TDazeTreiber::ProcessPunch(const TDazeMessage& message) {
    const bool isTime = message.Kind == TDazeMessage::Time;
    // A Dazetag unit reports both edges of its contact; only the one chosen by UseETSTime1 is
    // used.
    if (isTime && dazeTyp == DazeTyp::Dazetag && message.IsContactClosed != UseETSTime1) return;
    if (IsZeitnahme) {
        if (!isTime) return;
        auto time = std::make_shared<TTimeOnlineStempel>();
        time->StartNr = message.StartNr;
        time->LNr = message.LNr;
        time->CodeZeit = message.Zeit;
        return DeliverPunch(std::move(time));
    }
    auto punch = std::make_shared<TDazeOnlineStempel>();
    // A message without a card number becomes an impulse with ChipNr -1. This includes times
    // received while IsZeitnahme is off.
    punch->opTyp = message.ChipNr > 0 ? OpTyp::Control : OpTyp::Impuls;
    punch->CodeNr = message.CodeNr;
    punch->ChipNr = message.ChipNr > 0 ? message.ChipNr : -1;
    punch->CodeZeit = message.Zeit % Zeit::Tag;
    // CodeZeit is in hundredths of a second: 4500000 becomes 45000000 ms, which is 12:30:00. The
    // message has no day, so the PC's date is used.
    punch->Uhrzeit = {QDate::currentDate(), QTime::fromMSecsSinceStartOfDay(punch->CodeZeit * 10)};
    DeliverPunch(std::move(punch));
}
