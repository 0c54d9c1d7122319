// SportIdent frames, from and to bytes: 02, command, length, data, check sum, 03.
#pragma once

#include <QByteArray>

#include <optional>

namespace SICmd {
constexpr int ReadBackup = 0x81; // address (3), count → address, bytes
constexpr int WriteSystem = 0x82;
constexpr int ReadSystem = 0x83; // address, count → address, bytes
constexpr int ReadCard5 = 0xB1;  // → 128 bytes
constexpr int Punch = 0xD3;
constexpr int ReadCard6 = 0xE1; // block → block, 128 bytes
constexpr int Card5In = 0xE5;
constexpr int Card6In = 0xE6;
constexpr int CardOut = 0xE7;
constexpr int NewCardIn = 0xE8;
constexpr int ReadNewCard = 0xEF; // as ReadCard6
constexpr int Access = 0xF0;
constexpr int EraseBackup = 0xF5;
constexpr int SetClock = 0xF6;
constexpr int GetClock = 0xF7;
constexpr int TurnOff = 0xF8;
constexpr int Beep = 0xF9;
constexpr int SetRate = 0xFE;

// Lone bytes instead of frames.
constexpr int Confirm = 0x06;
constexpr int Refuse = 0x15;
// Something was sent that can't be read: damaged, or in the protocol of older stations.
constexpr int Broken = -1;
} // namespace SICmd

// Numbers have their high byte first; bytes that aren't there count as 0.
int SINumber(const QByteArray& bytes, int offset, int count = 1);
QByteArray SIBytes(int number, int count = 1);

struct TSIFrame {
    int Command = SICmd::Broken;
    QByteArray Data;

    // What a station sends begins with its code. The highest bit is set in punches by radio.
    int StationCode() const { return SINumber(Data, 0, 2) & 0x3FF; }
    QByteArray Payload() const { return Data.mid(2); }
};

int SICheckSum(const QByteArray& commandLengthData);
QByteArray EncodeSIFrame(int command, const QByteArray& data); // with the byte that wakes a station

// Takes the first frame out of what has come, and the noise before it; none while it isn't whole.
// With isStale no more will come, and half a frame is a broken one.
std::optional<TSIFrame> DecodeNextSIFrame(QByteArray& input, bool isStale = false);
