// Encodes and decodes SportIdent frames: 02, command, length, data, check sum, 03.
#pragma once

#include <QByteArray>

#include <optional>

namespace SICmd {
constexpr int ReadBackup = 0x81; // sends address (3 bytes) and count, gets address and data
constexpr int WriteSystem = 0x82;
constexpr int ReadSystem = 0x83; // sends address and count, gets address and data
constexpr int ReadCard5 = 0xB1;  // gets 128 bytes
constexpr int Punch = 0xD3;
constexpr int ReadCard6 = 0xE1; // sends block number, gets block number and 128 bytes
constexpr int Card5In = 0xE5;
constexpr int Card6In = 0xE6;
constexpr int CardOut = 0xE7;
constexpr int NewCardIn = 0xE8;
constexpr int ReadNewCard = 0xEF; // like ReadCard6
constexpr int Access = 0xF0;
constexpr int EraseBackup = 0xF5;
constexpr int SetClock = 0xF6;
constexpr int GetClock = 0xF7;
constexpr int TurnOff = 0xF8;
constexpr int Beep = 0xF9;
constexpr int SetRate = 0xFE;

// These commands are sent as a single byte, without a frame.
constexpr int Confirm = 0x06;
constexpr int Refuse = 0x15;
// Stands for received bytes that are damaged or in the protocol of older stations.
constexpr int Broken = -1;
} // namespace SICmd

// Numbers are big-endian. Missing bytes count as 0.
int SINumber(const QByteArray& bytes, int offset, int count = 1);
QByteArray SIBytes(int number, int count = 1);

struct TSIFrame {
    int Command = SICmd::Broken;
    QByteArray Data;

    // The data from a station begins with its code. The highest bit is set in punches by radio.
    int StationCode() const { return SINumber(Data, 0, 2) & 0x3FF; }
    QByteArray Payload() const { return Data.mid(2); }
};

int SICheckSum(const QByteArray& commandLengthData);
// Returns a frame for a station. It begins with the byte that wakes up the station.
QByteArray EncodeSIFrame(int command, const QByteArray& data);

// Removes the first frame and any noise before it from the input. Returns std::nullopt if the frame
// isn't complete yet. isInputComplete: no more bytes will follow, so an incomplete frame is broken.
std::optional<TSIFrame> DecodeNextSIFrame(QByteArray& input, bool isInputComplete = false);
