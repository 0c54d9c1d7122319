/*
 * Enciphers texts for storage with Blowfish, under a random key kept in a file of the user's, and
 * turns them back. ProtectSecret makes that key on first use; RevealSecret only reads it and
 * checks the digest, so a wrong key or a damaged text gives an empty result. Text without the mark
 * passes through RevealSecret unchanged. FixedKey stands apart from this and reads its value from
 * defaults.ini in the program's folder.
 */
#include "platform/Secrets.h"

#include "base/Cipher.h"
#include "base/Digest.h"
#include "platform/Files.h"
#include "platform/IniFile.h"
#include "platform/System.h"

#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QRandomGenerator>

#include <cstring>

// A protected text is the mark and, in hexadecimal digits: a random start value of eight bytes, and
// enciphered the digest of the text, the text in UTF-8 and one to eight bytes that each hold their
// own number.

namespace {

const char Mark[] = "$QV1$";
const int BlockSize = 8;
const int DigestSize = sizeof(TMD5Digest);
const int KeySize = 32;

QByteArray RandomBytes(int count) {
    QByteArray result(count, '\0');
    for (char& byte : result) byte = static_cast<char>(QRandomGenerator::system()->generate());
    return result;
}

QString KeyFile() {
    return RoamingAppDataFolder() + "Tessarivandel_V12/User.key";
}

// Empty when there is none. One that can't be read raises EFileError, so that it isn't replaced.
QByteArray ReadUserKey() {
    if (!QFileInfo::exists(KeyFile())) return {};
    const QByteArray key = ReadWholeFile(KeyFile());
    // A file of the wrong length counts as no key, so MakeUserKey writes a new one over it.
    return key.size() == KeySize ? key : QByteArray();
}

QByteArray MakeUserKey() {
    QDir().mkpath(QFileInfo(KeyFile()).path());
    QLockFile lock(KeyFile() + ".lock"); // two programs may start for the first time together
    lock.lock();
    // Read again under the lock: another program may have stored its key meanwhile, and replacing
    // that would make texts enciphered with it unreadable.
    QByteArray key = ReadUserKey();
    if (key.isEmpty()) {
        key = RandomBytes(KeySize);
        ReplaceFile(KeyFile(), key, true);
    }
    return key;
}

TBlowfishState Cipher(const QByteArray& key, const QByteArray& start) {
    TBlowfishState state;
    BlowfishInit(state, key.constData(), size_t(key.size()),
                 reinterpret_cast<const std::uint8_t*>(start.constData()));
    return state;
}

QByteArray DigestOf(const QByteArray& text) {
    TMD5Digest digest;
    MD5Buffer(text.constData(), size_t(text.size()), digest);
    return {reinterpret_cast<const char*>(&digest), DigestSize};
}

QString Decipher(const QByteArray& key, const QByteArray& bytes) {
    QByteArray content = bytes.mid(BlockSize);
    // More than the digest must be there, because at least one byte of fill follows it. Input too
    // short for a start value fails here as well, since its content is empty.
    if (key.isEmpty() || content.size() <= DigestSize || content.size() % BlockSize) return {};

    TBlowfishState state = Cipher(key, bytes.left(BlockSize));
    BlowfishDecrypt(state, content.data(), size_t(content.size()));
    // Where char is signed, a byte above 127 comes out negative, and the lower bound refuses it.
    const int fill = content.back();
    if (fill < 1 || fill > BlockSize) return {};
    const QByteArray plain = content.mid(DigestSize, content.size() - DigestSize - fill);
    // A wrong key also yields bytes, and now and then even a fitting fill; the digest tells them
    // from the real text.
    return DigestOf(plain) == content.left(DigestSize) ? QString::fromUtf8(plain) : QString();
}

} // namespace

QString ProtectSecret(const QString& text) {
    if (text.isEmpty()) return {};
    QByteArray key = ReadUserKey();
    if (key.isEmpty()) key = MakeUserKey();

    const QByteArray plain = text.toUtf8();
    QByteArray content = DigestOf(plain) + plain;
    // A text of 5 bytes makes 21 with its digest of 16, and 21 % 8 = 5, so three bytes of value 3
    // follow. Content that ends on a full block gets eight more, so the last byte always tells the
    // fill.
    const int fill = BlockSize - int(content.size() % BlockSize);
    content.append(fill, static_cast<char>(fill));

    // A new start value each time lets equal texts come out different. It is stored in front,
    // unenciphered, because Decipher needs it first.
    const QByteArray start = RandomBytes(BlockSize);
    TBlowfishState state = Cipher(key, start);
    BlowfishEncrypt(state, content.data(), size_t(content.size()));
    return Mark + QString::fromLatin1((start + content).toHex());
}

bool IsProtectedSecret(const QString& stored) {
    return stored.startsWith(Mark);
}

// A key file that can't be read gives an empty text here, whereas ProtectSecret passes the error
// on, as it can't go on without the key.
QString RevealSecret(const QString& stored) {
    if (!IsProtectedSecret(stored)) return stored;
    const QString digits = stored.mid(qsizetype(std::strlen(Mark)));
    try {
        return Decipher(ReadUserKey(), QByteArray::fromHex(digits.toLatin1()));
    } catch (const EFileError&) {
        return {};
    }
}

QString FixedKey(const QString& name) {
    static const IniFile defaults(ProgramFolder() + "defaults.ini");
    const QString value = defaults.ReadString("Keys", name);
    // The error names the file and the entry, so a missing value shows at once and not where it is
    // used.
    if (value.isEmpty()) throw EFileError("Eintrag fehlt", defaults.FileName(), name);
    return value;
}
