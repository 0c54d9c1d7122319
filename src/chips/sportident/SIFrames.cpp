/*
 * Finds frames by scanning the input for 02 and a known command, then checks the final 03 and the
 * check sum before consuming them. Callers append received bytes and call the decoder until it
 * returns std::nullopt, which leaves an unfinished frame in the input. Encoding and decoding share
 * the number and check sum helpers.
 */
#include "chips/sportident/SIFrames.h"

#include <algorithm>

namespace {

constexpr int Wake = 0xFF, Begin = 0x02, End = 0x03;
constexpr int Overhead = 6; // bytes of a frame besides its data
constexpr unsigned Polynomial = 0x8005;

constexpr int Commands[] = {
    SICmd::ReadBackup, SICmd::WriteSystem, SICmd::ReadSystem,  SICmd::ReadCard5, SICmd::Punch,
    SICmd::ReadCard6,  SICmd::Card5In,     SICmd::Card6In,     SICmd::CardOut,   SICmd::NewCardIn,
    SICmd::Access,     SICmd::ReadNewCard, SICmd::EraseBackup, SICmd::SetClock,  SICmd::GetClock,
    SICmd::TurnOff,    SICmd::Beep,        SICmd::SetRate,
};
// Commands with which older stations report a card 5, a punch or a card 6.
constexpr int OldEvents[] = {0x46, 0x53, 0x66};

// The input must begin with 02 and a command.
std::optional<TSIFrame> DecodeAndRemoveFrame(QByteArray& input, bool isStale) {
    // A length byte that hasn't arrived counts as 0, so `size` is 6 and the frame still waits.
    const int length = SINumber(input, 2);
    const int size = length + Overhead;
    if (input.size() < size && !isStale) return std::nullopt;
    if (input.size() < size || SINumber(input, size - 1) != End) {
        // Skips only the first two bytes. If `length` is wrong, the next frame may begin within the
        // rest.
        input.remove(0, 2);
        return TSIFrame{};
    }
    const bool isSound = SICheckSum(input.mid(1, length + 2)) == SINumber(input, size - 3, 2);
    const TSIFrame frame{SINumber(input, 1), input.mid(3, length)};
    // If the check sum is wrong, the length may be too, so the search resumes right after the
    // command.
    input.remove(0, isSound ? size : 2);
    return isSound ? frame : TSIFrame{};
}

} // namespace

int SINumber(const QByteArray& bytes, int offset, int count) {
    unsigned number = 0;
    for (int i = offset; i < offset + count; ++i) {
        // Without the cast, a byte such as D3 could be negative and set all higher bits.
        number = number << 8 | (i < bytes.size() ? static_cast<quint8>(bytes[i]) : 0);
    }
    return static_cast<int>(number);
}

QByteArray SIBytes(int number, int count) {
    QByteArray bytes;
    while (count-- > 0) bytes += static_cast<char>(number >> (8 * count));
    return bytes;
}

int SICheckSum(const QByteArray& bytes) {
    unsigned sum = static_cast<unsigned>(SINumber(bytes, 0, 2));
    if (bytes.size() <= 2) return static_cast<int>(sum);
    // Zeros follow the data: one for an odd size (3 becomes 4), two for an even size (4 becomes
    // 6). SINumber supplies them when reading past the end.
    const int padded = static_cast<int>(bytes.size()) / 2 * 2 + 2;
    for (int i = 2; i < padded; ++i) {
        const int byte = SINumber(bytes, i);
        for (int bit = 7; bit >= 0; --bit) {
            sum = ((sum << 1 | (byte >> bit & 1)) ^ (sum & 0x8000 ? Polynomial : 0)) & 0xFFFF;
        }
    }
    return static_cast<int>(sum);
}

QByteArray EncodeSIFrame(int command, const QByteArray& data) {
    const QByteArray body = SIBytes(command) + SIBytes(static_cast<int>(data.size())) + data;
    return SIBytes(Wake) + SIBytes(Begin) + body + SIBytes(SICheckSum(body), 2) + SIBytes(End);
}

std::optional<TSIFrame> DecodeNextSIFrame(QByteArray& input, bool isInputComplete) {
    for (bool inNoise = false; !input.isEmpty(); input.remove(0, 1)) {
        const int first = SINumber(input, 0);
        const int second = SINumber(input, 1);
        // The command may still be on its way, so this 02 must stay in the input.
        if (first == Begin && input.size() == 1 && !isInputComplete) return std::nullopt;
        if (first == Begin && std::ranges::count(Commands, second)) {
            return DecodeAndRemoveFrame(input, isInputComplete);
        }
        const bool isOld = first == Begin && std::ranges::count(OldEvents, second);
        const bool isLone = first == SICmd::Confirm || first == SICmd::Refuse;
        // After noise, 06 or 15 may be data of a damaged frame, so it isn't taken for an answer.
        if (!inNoise && (isOld || isLone)) {
            // Of an old event only the 02 goes. Its second byte then starts noise in the next
            // call.
            input.remove(0, 1);
            return TSIFrame{isLone ? first : SICmd::Broken};
        }
        if (first != Wake && first != Begin) inNoise = true;
    }
    return std::nullopt;
}
