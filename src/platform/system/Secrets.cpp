#include "platform/system/Secrets.h"

#include "base/Errors.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QRandomGenerator>

#include <gcrypt.h>

#include <cstring>
#include <memory>

// A protected text is Mark and hexadecimal digits: a random nonce, the UTF-8 text encrypted with
// AES-256-GCM, and its tag.

namespace {

const char Mark[] = "$QV1$";
const int NonceSize = 12;
const int TagSize = 16;
const int KeySize = 32;

QByteArray RandomBytes(int count) {
    QByteArray result(count, '\0');
    for (char& byte : result) byte = static_cast<char>(QRandomGenerator::system()->generate());
    return result;
}

QString KeyFile() {
    return RoamingAppDataFolder() + "Tessarivandel_V12/User.key";
}

// Returns an empty key if there is none. If reading fails, throws EFileError, so that the caller
// doesn't replace the key by a new one.
QByteArray ReadUserKey() {
    if (!QFileInfo::exists(KeyFile())) return {};
    const QByteArray key = ReadWholeFile(KeyFile());
    return key.size() == KeySize ? key : QByteArray();
}

QByteArray EnsureUserKey() {
    QDir().mkpath(QFileInfo(KeyFile()).path());
    QLockFile lock(KeyFile() + ".lock"); // two programs may start for the first time together
    lock.lock();
    QByteArray key = ReadUserKey();
    if (key.isEmpty()) {
        key = RandomBytes(KeySize);
        ReplaceFile(KeyFile(), key, true);
    }
    return key;
}

enum TDirection { Deciphering, Enciphering };

// Changes `content` in place. Enciphering sets `tag`, deciphering returns false if it doesn't
// match.
bool EncryptOrDecrypt(TDirection direction, const QByteArray& key, const QByteArray& nonce,
                      QByteArray& content, QByteArray& tag) {
    gcry_check_version(nullptr); // initializes the library
    gcry_cipher_hd_t handle = nullptr;
    if (gcry_cipher_open(&handle, GCRY_CIPHER_AES256, GCRY_CIPHER_MODE_GCM, 0)) return false;
    const std::unique_ptr<gcry_cipher_handle, decltype(&gcry_cipher_close)> cipher(
        handle, gcry_cipher_close);
    if (gcry_cipher_setkey(handle, key.constData(), key.size()) ||
        gcry_cipher_setiv(handle, nonce.constData(), nonce.size())) {
        return false;
    }
    if (direction == Enciphering) {
        return !gcry_cipher_encrypt(handle, content.data(), content.size(), nullptr, 0) &&
               !gcry_cipher_gettag(handle, tag.data(), TagSize);
    }
    return !gcry_cipher_decrypt(handle, content.data(), content.size(), nullptr, 0) &&
           !gcry_cipher_checktag(handle, tag.constData(), TagSize);
}

QString Decipher(const QByteArray& key, const QByteArray& bytes) {
    if (key.isEmpty() || bytes.size() <= NonceSize + TagSize) return {};
    QByteArray content = bytes.mid(NonceSize).chopped(TagSize), tag = bytes.right(TagSize);
    const bool isSound = EncryptOrDecrypt(Deciphering, key, bytes.left(NonceSize), content, tag);
    return isSound ? QString::fromUtf8(content) : QString();
}

} // namespace

QString ProtectSecret(const QString& text) {
    if (text.isEmpty()) return {};
    QByteArray key = ReadUserKey();
    if (key.isEmpty()) key = EnsureUserKey();

    const QByteArray nonce = RandomBytes(NonceSize);
    QByteArray content = text.toUtf8(), tag(TagSize, '\0');
    if (!EncryptOrDecrypt(Enciphering, key, nonce, content, tag)) throw EError("AES-GCM");
    return Mark + QString::fromLatin1((nonce + content + tag).toHex());
}

bool IsProtectedSecret(const QString& stored) {
    return stored.startsWith(Mark);
}

QString RevealSecret(const QString& stored) {
    if (!IsProtectedSecret(stored)) return stored;
    const QString digits = stored.mid(qsizetype(std::strlen(Mark)));
    try {
        return Decipher(ReadUserKey(), QByteArray::fromHex(digits.toLatin1()));
    } catch (const EFileError&) {
        return {};
    }
}

QString ReadShippedKey(const QString& name) {
    static const IniFile defaults(ProgramFolder() + "defaults.ini");
    const QString value = defaults.ReadString("Keys", name);
    if (value.isEmpty()) throw EFileError("Eintrag fehlt", defaults.FileName(), name);
    return value;
}
