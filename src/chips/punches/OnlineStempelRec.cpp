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
void Put(QByteArray& bytes, int offset, int value) {
    qToLittleEndian(static_cast<Number>(value), bytes.data() + offset);
}

template <class Number>
int Get(const QByteArray& bytes, int offset) {
    return qFromLittleEndian<Number>(bytes.constData() + offset);
}

// What both records have.
template <class Rec>
QByteArray WriteShared(const Rec& rec) {
    QByteArray bytes(OnlineStempelSize, '\0');
    const std::string name = UnicodeToAnsi(rec.ClientName.toStdU16String()).substr(0, NameLength);
    bytes[0] = static_cast<char>(name.size());
    std::ranges::copy(name, bytes.data() + 1);
    Put<quint8>(bytes, atOpTyp, rec.opTyp);
    Put<quint16>(bytes, atCodeNr, rec.CodeNr);
    Put<qint32>(bytes, atChipNr, rec.ChipNr);
    Put<qint32>(bytes, atZeit, rec.CodeZeit);
    return bytes;
}

template <class Rec>
Rec ReadShared(const QByteArray& bytes) {
    const auto length = static_cast<std::size_t>(std::min(Get<quint8>(bytes, 0), NameLength));
    return {.ClientName = QString::fromStdU16String(AnsiToUnicode({bytes.constData() + 1, length})),
            .opTyp = Get<quint8>(bytes, atOpTyp),
            .CodeNr = Get<quint16>(bytes, atCodeNr),
            .ChipNr = Get<qint32>(bytes, atChipNr),
            .CodeZeit = Get<qint32>(bytes, atZeit)};
}

QByteArray Whole(const QByteArray& bytes) {
    return bytes.leftJustified(OnlineStempelSize, '\0');
}

} // namespace

QByteArray TOnlineStempelRec::ToBytes() const {
    QByteArray bytes = WriteShared(*this);
    Put<qint32>(bytes, atDetail, CodeTag);
    return bytes;
}

TOnlineStempelRec TOnlineStempelRec::FromBytes(const QByteArray& bytes) {
    const QByteArray whole = Whole(bytes);
    auto rec = ReadShared<TOnlineStempelRec>(whole);
    rec.CodeTag = Get<qint32>(whole, atDetail);
    return rec;
}

QByteArray TOnlineStempelRecExt::ToBytes() const {
    QByteArray bytes = WriteShared(*this);
    Put<qint16>(bytes, atDetail, StartNr);
    Put<qint16>(bytes, atLNr, LNr);
    return bytes;
}

TOnlineStempelRecExt TOnlineStempelRecExt::FromBytes(const QByteArray& bytes) {
    const QByteArray whole = Whole(bytes);
    auto rec = ReadShared<TOnlineStempelRecExt>(whole);
    rec.StartNr = Get<qint16>(whole, atDetail);
    rec.LNr = Get<qint16>(whole, atLNr);
    return rec;
}

// --- Cipher: Blowfish in a chain that sums up all enciphered blocks ---

namespace {

using TBlock = std::array<std::uint8_t, 8>;

// As many bytes of its UTF-16 form as it has letters.
TBlowfishState KeyState() {
    const QString key = FixedKey("OnlinePunches");
    QByteArray bytes(2 * key.size(), '\0');
    qToLittleEndian<quint16>(key.utf16(), key.size(), bytes.data());
    bytes.resize(std::min<qsizetype>(key.size(), 56));
    if (bytes.isEmpty()) bytes.append('\0');
    TBlowfishState state;
    BlowfishInit(state, bytes.constData(), static_cast<std::size_t>(bytes.size()));
    return state;
}

// A block by itself is a chain of one from a vector of zeros.
TBlock Transform(TBlock block, bool encrypt) {
    thread_local TBlowfishState state = KeyState();
    (encrypt ? BlowfishEncrypt : BlowfishDecrypt)(state, block.data(), block.size());
    return block;
}

TBlock Xor(TBlock a, const TBlock& b) {
    for (std::size_t i = 0; i < a.size(); ++i) a[i] ^= b[i];
    return a;
}

void RunCipher(QByteArray& record, bool encrypt) {
    TBlock feedback;
    feedback.fill(0xFF);
    feedback = Transform(feedback, true);
    auto* at = reinterpret_cast<std::uint8_t*>(record.data());
    const auto* const end = at + record.size();
    for (TBlock in; end - at >= std::ssize(in); at += in.size()) {
        std::memcpy(in.data(), at, in.size());
        const TBlock out =
            encrypt ? Transform(Xor(in, feedback), true) : Xor(Transform(in, false), feedback);
        std::memcpy(at, out.data(), out.size());
        feedback = Xor(feedback, encrypt ? out : in);
    }
    for (; at < end; ++at) {
        const std::uint8_t in = *at;
        *at ^= Transform(feedback, true)[0];
        std::shift_left(feedback.begin(), feedback.end(), 1);
        feedback.back() ^= encrypt ? *at : in;
    }
}

} // namespace

void EncryptOnlineStempel(QByteArray& record) {
    RunCipher(record, true);
}

void DecryptOnlineStempel(QByteArray& record) {
    RunCipher(record, false);
}
