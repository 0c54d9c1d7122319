#include "framework/config/FolderCipher.h"

#include "base/Cipher.h"
#include "platform/system/Secrets.h"

#include <QStringDecoder>

#include <algorithm>

static constexpr int BlockSize = 8;
static const QString Mark = "$QVS$";

// Enciphers or deciphers bytes without changing their number. The bytes behind the last whole block
// are XORed with the enciphered block before them.
static QByteArray Cipher(QByteArray bytes, void (*block)(TBlowfishState&, void*)) {
    static const QByteArray key = ReadShippedKey("FolderEntries").toLatin1();
    TBlowfishState state;
    BlowfishInit(state, key.constData(), size_t(key.size()));
    const qsizetype wholeBlocksSize = bytes.size() - bytes.size() % BlockSize;
    for (qsizetype pos = 0; pos < wholeBlocksSize; pos += BlockSize)
        block(state, bytes.data() + pos);
    char rest[BlockSize] = {};
    BlowfishEncryptCBC(state, rest);
    for (qsizetype pos = wholeBlocksSize; pos < bytes.size(); ++pos) {
        bytes[pos] = static_cast<char>(bytes[pos] ^ rest[pos - wholeBlocksSize]);
    }
    return bytes;
}

QString EncipherEntry(const QString& text) {
    return QString::fromLatin1(Cipher(text.toUtf8(), BlowfishEncryptCBC).toHex().toUpper());
}

QString DecipherEntry(const QString& digits) {
    if (digits.size() % 2) return {};
    const QByteArray plain = Cipher(QByteArray::fromHex(digits.toLatin1()), BlowfishDecryptCBC);
    QStringDecoder decoder(QStringConverter::Utf8, QStringConverter::Flag::Stateless);
    const QString text = decoder(plain);
    const bool readable = !decoder.hasError() && std::all_of(text.begin(), text.end(), [](QChar c) {
        return c.category() != QChar::Other_Control;
    });
    return readable ? text : QString();
}

QString ProtectSharedSecret(const QString& text) {
    return text.isEmpty() ? text : Mark + EncipherEntry(text);
}

QString RevealSharedSecret(const QString& stored) {
    return stored.startsWith(Mark) ? DecipherEntry(stored.mid(Mark.size())) : stored;
}
