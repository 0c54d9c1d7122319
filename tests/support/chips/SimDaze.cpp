/*
 * Plays a Daze unit on a simulated port: it decodes the commands that arrive and answers them, and
 * sends cards, punches and times when a test asks for them. Each such message is stored before it
 * is sent, so one missed while IsSilent is set can still be fetched with a backup command.
 */
#include "support/chips/SimDaze.h"

TSimDaze::TSimDaze(const QString& typ, const QString& portName)
    : Port(portName), Status{.Typ = typ, .MTRId = 4711, .CodeNr = DazeCode::Reader} {
    // Captures this, so the object must stay at its address while the port is in use.
    Port.OnData = [this](const QByteArray& bytes) {
        // Collects the bytes, since a command may arrive in pieces. Commands are decoded during
        // silence too, so they aren't answered late.
        input_ += bytes;
        while (const std::optional<TDazeCommand> command = DecodeNextDazeCommand(input_)) {
            if (!IsSilent) Answer(*command);
        }
    };
}

void TSimDaze::Insert(TBaseControlCard card) {
    if (card.ZielStempel.CodeZeit < Zeit::Keine) {
        card.Stempel.push_back({DazeCode::Ziel, -1, card.ZielStempel.CodeZeit});
    }
    SendAndStore({.Kind = TDazeMessage::Card, .CardData = card});
}

// Uses the code set at this moment; stored punches keep theirs when it changes.
void TSimDaze::Punch(int chipNr, int zeit) {
    SendAndStore(
        {.Kind = TDazeMessage::Punch, .ChipNr = chipNr, .CodeNr = Status.CodeNr, .Zeit = zeit});
}

void TSimDaze::Time(int zeit, int startNr, int lNr, bool isContactClosed) {
    SendAndStore({.Kind = TDazeMessage::Time,
                  .Zeit = zeit,
                  .StartNr = startNr,
                  .LNr = lNr,
                  .IsContactClosed = isContactClosed});
}

void TSimDaze::Send(const TDazeMessage& message) {
    if (!IsSilent) Port.Write(EncodeDazeMessage(message));
}

void TSimDaze::SendAndStore(const TDazeMessage& message) {
    Backup.push_back(message);
    Send(message);
}

void TSimDaze::Answer(const TDazeCommand& command) {
    const QDateTime now = QDateTime::currentDateTime();
    switch (command.Kind) {
    case TDazeCommand::Status:
        Status.CurrentTime = now.addMSecs(ClockAhead);
        // With OldestPackage 1 and three stored messages this gives 3; with none it gives 0.
        Status.RecentPackage = Status.OldestPackage + static_cast<int>(Backup.size()) - 1;
        return Send({.Kind = TDazeMessage::Status, .UnitStatus = Status});
    case TDazeCommand::Backup:
        for (const TDazeMessage& message : Backup) Send(message);
        return Send({TDazeMessage::Done});
    case TDazeCommand::Signal:
        ++Confirmed;
        return;
    case TDazeCommand::Times:
        return;
    default:
        // Refuses before anything is changed.
        if (RefusesChanges) return Send({TDazeMessage::Refused});
        // Keeps the difference, so the clock runs on: a time one minute back gives -60000.
        if (command.Kind == TDazeCommand::SetTime) ClockAhead = now.msecsTo(command.Time);
        if (command.Kind == TDazeCommand::SetCode) Status.CodeNr = command.CodeNr;
        if (command.Kind == TDazeCommand::Erase) Backup.clear();
        Send({TDazeMessage::Done});
    }
}
