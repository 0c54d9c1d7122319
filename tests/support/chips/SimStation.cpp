/*
 * Plays the station's side of the serial protocol. Bytes from the port collect in input_ until
 * they form frames; Receive() handles confirmations and refusals, and Answer() replies to the
 * other commands. Insert(), Remove() and Punch() send events unasked. Punches and the card blocks
 * that were read also go to backup_, a ring that the program can read back. Faults act at fixed
 * points: IsSilent and DamagedFrames in Send(), refusals in Receive(), PullAfterBlocks in
 * ReadCard().
 */
#include "support/chips/SimStation.h"

#include "chips/sportident/SITreiber.h"

TSimStation::TSimStation(const QString& portName) : Port(portName), backup_(SIBackupEnd, '\xFF') {
    Port.OnData = [this](const QByteArray& bytes) { Receive(bytes); };
}

void TSimStation::SetUp(int mode, int codeNr) {
    Mode = mode;
    CodeNr = codeNr;
    Autosend = mode != SIMode::Readout;
}

// --- What people do ---

void TSimStation::Insert(const TBaseControlCard& card) {
    // Indexed by the value of SimFamily(), so the order must match that enumeration.
    constexpr int events[] = {SICmd::Card5In, SICmd::Card6In, SICmd::NewCardIn};
    Remove();
    IsOff = false;
    chipNr_ = card.ChipNr;
    card_ = SimMemory(card);
    Send(events[static_cast<int>(SimFamily(chipNr_))], SimCardBytes(chipNr_));
}

void TSimStation::Remove() {
    if (chipNr_ != 0) Send(SICmd::CardOut, SimCardBytes(std::exchange(chipNr_, 0)));
}

void TSimStation::Punch(int chipNr, int zeit, int tag) {
    QDate date = QDate::currentDate();
    while (tag >= 0 && WochenTag(date) != tag % 7) date = date.addDays(-1);
    const QByteArray time = SimTimeBytes({CodeNr, WochenTag(date), zeit});
    // Packs the year from bit 10, the month from bit 6, the day from bit 1 and the lowest bit of
    // the time's first byte. 12 May 2024 gives 24 << 10 | 5 << 6 | 12 << 1 = 24920, plus that bit.
    const int dateBits =
        (date.year() - 2000) << 10 | date.month() << 6 | date.day() << 1 | (time[0] & 1);
    IsOff = false;
    // Must precede Store(), which moves BackupPointer: the frame names the place where this record
    // will begin.
    if (Autosend) Send(SICmd::Punch, SimCardBytes(chipNr) + time + SIBytes(BackupPointer, 3));
    Store(SimCardBytes(chipNr).right(3) + SIBytes(dateBits, 2) + time.right(3));
}

void TSimStation::StoreCard(const TBaseControlCard& card) {
    const QByteArray memory = SimMemory(card);
    TSICardBlocks blocks;
    while (const std::optional<int> next = NextSIBlock(SimFamily(card.ChipNr), blocks)) {
        // Filling blocks is what makes NextSIBlock() move on to the next block and finally end the
        // loop.
        Store(blocks[*next] = memory.mid(*next * SIBlockSize, SIBlockSize));
    }
}

void TSimStation::Store(const QByteArray& bytes) {
    for (const char byte : bytes) {
        backup_[BackupPointer++] = byte;
        if (BackupPointer < SIBackupEnd) continue;
        // The overflow is reported as soon as the last byte is filled, before any older record is
        // overwritten.
        BackupPointer = SIBackupStart;
        IsOverflow = true;
    }
}

// --- The line ---

void TSimStation::Send(int command, const QByteArray& payload) {
    if (IsSilent) return;
    QByteArray frame = EncodeSIFrame(command, SIBytes(CodeNr, 2) + payload).mid(1);
    if (DamagedFrames > 0) {
        --DamagedFrames;
        frame[frame.size() - 4] ^= 0x10;
    }
    Port.Write(frame);
}

void TSimStation::Receive(const QByteArray& bytes) {
    if (IsSilent || IsOff || Port.BaudRate() != BaudRate) return;
    input_ += bytes;
    while (const std::optional<TSIFrame> request = DecodeNextSIFrame(input_)) {
        // Confirmations are handled before the refusals, so they don't use up Refusals.
        if (request->Command == SICmd::Confirm) {
            if (chipNr_ == 0) continue;
            ++Confirmed;
            if (OnConfirmed) OnConfirmed(chipNr_);
        } else if (IsOlder || Refusals > 0) {
            Refusals = std::max(0, Refusals - 1);
            Port.Write(SIBytes(SICmd::Refuse));
        } else {
            Answer(*request);
        }
    }
}

void TSimStation::Answer(const TSIFrame& request) {
    const int command = request.Command;
    const QByteArray& data = request.Data;
    switch (command) {
    case SICmd::Access:
    case SICmd::Beep:
        return Send(command, data);
    case SICmd::ReadSystem:
        return Send(command, data.left(1) + SystemData().mid(SINumber(data, 0), SINumber(data, 1)));
    case SICmd::ReadBackup:
        return Send(command, data.left(3) + backup_.mid(SINumber(data, 0, 3), SINumber(data, 3)));
    case SICmd::EraseBackup:
        backup_.fill('\xFF');
        BackupPointer = SIBackupStart;
        IsOverflow = false;
        return Send(command, {});
    case SICmd::SetClock:
        // Only the difference to the computer's clock is kept, so the station's clock runs on. The
        // reply is the new time.
        ClockAhead = QDateTime::currentDateTime().msecsTo(DecodeSIClock(data));
        [[fallthrough]];
    case SICmd::GetClock:
        return Send(command, Clock());
    case SICmd::TurnOff:
        IsOff = true;
        return Send(command, {});
    case SICmd::ReadCard5:
    case SICmd::ReadCard6:
    case SICmd::ReadNewCard:
        return ReadCard(request);
    default:
        Port.Write(SIBytes(SICmd::Refuse));
    }
}

void TSimStation::ReadCard(const TSIFrame& request) {
    // With 2, two blocks are answered while the count falls to 0. The third request removes the
    // card, leaves -1 and is refused.
    if (PullAfterBlocks >= 0 && PullAfterBlocks-- == 0) Remove();
    if (chipNr_ == 0) return Port.Write(SIBytes(SICmd::Refuse));
    const QByteArray block = card_.mid(SINumber(request.Data, 0) * SIBlockSize, SIBlockSize);
    Send(request.Command, request.Data + block);
    Store(block);
}

QByteArray TSimStation::Clock() const {
    return EncodeSIClock(QDateTime::currentDateTime().addMSecs(ClockAhead));
}

QByteArray TSimStation::SystemData() const {
    const QByteArray made = QByteArray::fromHex("18030f"); // 15 March 2024
    const std::pair<int, QByteArray> values[] = {
        {0x00, SIBytes(500000 + CodeNr, 4)},
        {0x05, Firmware + made + QByteArray::fromHex("919880")},
        {0x15, made + SIBytes(3600000, 4) + SIBytes(BackupPointer >> 16, 2)},
        {0x21, SIBytes(BackupPointer, 2)},
        {0x33, SIBytes(0xC1)},
        {0x3D, SIBytes(IsOverflow)},
        {0x71, SIBytes(Mode) + SIBytes(CodeNr) + SIBytes(CodeNr >> 8 << 6 | 0x05)},
        {0x74, SIBytes(Autosend ? 0x03 : 0x05) + Clock().left(6)},
    };
    QByteArray data(SIBlockSize, '\0');
    for (const auto& [at, bytes] : values) data.replace(at, bytes.size(), bytes);
    return data;
}
