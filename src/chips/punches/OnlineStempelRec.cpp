#include "chips/punches/OnlineStempelRec.h"

#include "base/Cipher.h"
#include "base/Text.h"
#include "platform/system/Secrets.h"

#include <QtEndian>

#include <array>
#include <cstring>

// --- Records ---

namespace {

constexpr int NameLength = 20;
enum TOffset { atOpTyp = 21, atCodeNr = 22, atChipNr = 24, atDetail = 28, atLNr = 30, atZeit = 32 };

template <class Number>
void EncodeNumber(QByteArray& bytes, int offset, int value) {
    qToLittleEndian(static_cast<Number>(value), bytes.data() + offset);
}

template <class Number>
int DecodeNumber(const QByteArray& bytes, int offset) {
    return qFromLittleEndian<Number>(bytes.constData() + offset);
}

template <class Rec>
QByteArray EncodeCommonFields(const Rec& rec) {
    QByteArray bytes(OnlineStempelSize, '\0');
    const std::string name = UnicodeToAnsi(rec.ClientName.toStdU16String()).substr(0, NameLength);
    bytes[0] = static_cast<char>(name.size());
    std::ranges::copy(name, bytes.data() + 1);
    EncodeNumber<quint8>(bytes, atOpTyp, rec.opTyp);
    EncodeNumber<quint16>(bytes, atCodeNr, rec.CodeNr);
    EncodeNumber<qint32>(bytes, atChipNr, rec.ChipNr);
    EncodeNumber<qint32>(bytes, atZeit, rec.CodeZeit);
    return bytes;
}

template <class Rec>
Rec DecodeCommonFields(const QByteArray& bytes) {
    const auto length =
        static_cast<std::size_t>(std::min(DecodeNumber<quint8>(bytes, 0), NameLength));
    return {.ClientName = QString::fromStdU16String(AnsiToUnicode({bytes.constData() + 1, length})),
            .opTyp = DecodeNumber<quint8>(bytes, atOpTyp),
            .CodeNr = DecodeNumber<quint16>(bytes, atCodeNr),
            .ChipNr = DecodeNumber<qint32>(bytes, atChipNr),
            .CodeZeit = DecodeNumber<qint32>(bytes, atZeit)};
}

QByteArray PadToRecordSize(const QByteArray& bytes) {
    return bytes.leftJustified(OnlineStempelSize, '\0');
}

} // namespace

QByteArray TOnlineStempelRec::ToBytes() const {
    QByteArray bytes = EncodeCommonFields(*this);
    EncodeNumber<qint32>(bytes, atDetail, CodeTag);
    return bytes;
}

TOnlineStempelRec TOnlineStempelRec::FromBytes(const QByteArray& bytes) {
    const QByteArray whole = PadToRecordSize(bytes);
    auto rec = DecodeCommonFields<TOnlineStempelRec>(whole);
    rec.CodeTag = DecodeNumber<qint32>(whole, atDetail);
    return rec;
}

QByteArray TOnlineStempelRecExt::ToBytes() const {
    QByteArray bytes = EncodeCommonFields(*this);
    EncodeNumber<qint16>(bytes, atDetail, StartNr);
    EncodeNumber<qint16>(bytes, atLNr, LNr);
    return bytes;
}

TOnlineStempelRecExt TOnlineStempelRecExt::FromBytes(const QByteArray& bytes) {
    const QByteArray whole = PadToRecordSize(bytes);
    auto rec = DecodeCommonFields<TOnlineStempelRecExt>(whole);
    rec.StartNr = DecodeNumber<qint16>(whole, atDetail);
    rec.LNr = DecodeNumber<qint16>(whole, atLNr);
    return rec;
}

// --- Cipher: Blowfish in a chain that sums up all enciphered blocks ---

namespace {

using TBlock = std::array<std::uint8_t, 8>;

// The protocol's key is the first half of the key text's UTF-16 bytes.
TBlowfishState CreateKeyState() {
    const QString key = ReadShippedKey("OnlinePunches");
    QByteArray bytes(2 * key.size(), '\0');
    qToLittleEndian<quint16>(key.utf16(), key.size(), bytes.data());
    bytes.resize(std::min<qsizetype>(key.size(), 56));
    if (bytes.isEmpty()) bytes.append('\0');
    TBlowfishState state;
    BlowfishInit(state, bytes.constData(), static_cast<std::size_t>(bytes.size()));
    return state;
}

TBlock CipherBlock(TBlock block, bool encrypt) {
    thread_local TBlowfishState state = CreateKeyState();
    (encrypt ? BlowfishEncryptBlocks : BlowfishDecryptBlocks)(state, block.data(), block.size());
    return block;
}

TBlock Xor(TBlock a, const TBlock& b) {
    for (std::size_t i = 0; i < a.size(); ++i) a[i] ^= b[i];
    return a;
}

void EncryptOrDecrypt(QByteArray& record, bool encrypt) {
    TBlock feedback;
    feedback.fill(0xFF);
    feedback = CipherBlock(feedback, true);
    auto* at = reinterpret_cast<std::uint8_t*>(record.data());
    const auto* const end = at + record.size();
    for (TBlock in; end - at >= std::ssize(in); at += in.size()) {
        std::memcpy(in.data(), at, in.size());
        const TBlock out =
            encrypt ? CipherBlock(Xor(in, feedback), true) : Xor(CipherBlock(in, false), feedback);
        std::memcpy(at, out.data(), out.size());
        feedback = Xor(feedback, encrypt ? out : in);
    }
    for (; at < end; ++at) {
        const std::uint8_t in = *at;
        *at ^= CipherBlock(feedback, true)[0];
        std::shift_left(feedback.begin(), feedback.end(), 1);
        feedback.back() ^= encrypt ? *at : in;
    }
}

} // namespace

void EncryptOnlineStempel(QByteArray& record) {
    EncryptOrDecrypt(record, true);
}

void DecryptOnlineStempel(QByteArray& record) {
    EncryptOrDecrypt(record, false);
}
