#include "framework/config/Setting.h"

#include "base/Cipher.h"
#include "framework/basics/AllgemeinText.h"
#include "platform/Files.h"
#include "platform/IniFile.h"
#include "platform/Secrets.h"

#include <QStringDecoder>

#include <algorithm>

namespace {

const int BlockSize = 8;

template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};

// The result is as long as the text: what is left behind the last whole block is mixed with the
// enciphered block before it.
QByteArray Cipher(QByteArray bytes, void (*block)(TBlowfishState&, void*)) {
    static const QByteArray key = FixedKey("FolderEntries").toLatin1();
    TBlowfishState state;
    BlowfishInit(state, key.constData(), size_t(key.size()));
    const qsizetype whole = bytes.size() - bytes.size() % BlockSize;
    for (qsizetype pos = 0; pos < whole; pos += BlockSize) block(state, bytes.data() + pos);
    char rest[BlockSize] = {};
    BlowfishEncryptCBC(state, rest);
    for (qsizetype pos = whole; pos < bytes.size(); ++pos) {
        bytes[pos] = static_cast<char>(bytes[pos] ^ rest[pos - whole]);
    }
    return bytes;
}

QString Decipher(const QString& digits) {
    if (digits.size() % 2) return {};
    const QByteArray plain = Cipher(QByteArray::fromHex(digits.toLatin1()), BlowfishDecryptCBC);
    QStringDecoder decoder(QStringConverter::Utf8, QStringConverter::Flag::Stateless);
    const QString text = decoder(plain);
    const bool readable = !decoder.hasError() && std::all_of(text.begin(), text.end(), [](QChar c) {
        return c.category() != QChar::Other_Control;
    });
    return readable ? text : QString();
}

QString ReadText(const IniFile& ini, const TSetting& s) {
    switch (s.Form) {
    case sfPath:
        return NormalizePath(ini.ReadString(s.Section, s.Key, s.Default.toString()));
    case sfEnciphered:
        return NormalizePath(ReadEncIniString(ini, s.Section, s.Key));
    case sfSecret:
        return RevealSecret(ini.ReadString(s.Section, s.Key));
    case sfPlain:
        break;
    }
    return ini.ReadString(s.Section, s.Key, s.Default.toString());
}

void WriteText(IniFile& ini, const TSetting& s, const QString& text) {
    switch (s.Form) {
    case sfPath:
        ini.WriteString(s.Section, s.Key, ForPeople(text));
        break;
    case sfEnciphered:
        WriteEncIniString(ini, s.Section, s.Key, ForPeople(text));
        break;
    case sfSecret: {
        // Enciphered anew it would look changed each time. One from another computer, which is
        // empty here, stays as long as nobody enters a new one.
        const QString stored = ini.ReadString(s.Section, s.Key);
        const bool hidden = stored.isEmpty() || IsProtectedSecret(stored);
        if (hidden && RevealSecret(stored) == text) break;
        ini.WriteString(s.Section, s.Key, ProtectSecret(text));
        break;
    }
    case sfPlain:
        ini.WriteString(s.Section, s.Key, text);
    }
}

} // namespace

void SetDefault(const TSetting& s) {
    std::visit(Overloaded{
                   [&](bool* field) { *field = s.Default.toBool(); },
                   [&](int* field) { *field = s.Default.toInt(); },
                   [&](QChar* field) { *field = s.Default.toString().at(0); },
                   [&](QString* field) { *field = s.Default.toString(); },
                   [&](TEnumField field) { *field.Value = std::uint8_t(s.Default.toInt()); },
               },
               s.Field);
}

void ReadSetting(const IniFile& ini, const TSetting& s) {
    SetDefault(s);
    std::visit(Overloaded{
                   [&](bool* field) { *field = ini.ReadBool(s.Section, s.Key, *field); },
                   [&](int* field) { *field = ini.ReadInteger(s.Section, s.Key, *field); },
                   [&](QChar* field) {
                       const QString text = ini.ReadString(s.Section, s.Key);
                       if (!text.isEmpty()) *field = text.front();
                   },
                   [&](QString* field) { *field = ReadText(ini, s); },
                   [&](TEnumField field) {
                       const int value = ini.ReadInteger(s.Section, s.Key, *field.Value);
                       if (value >= 0 && value <= field.Last) *field.Value = std::uint8_t(value);
                   },
               },
               s.Field);
}

void WriteSetting(IniFile& ini, const TSetting& s) {
    std::visit(Overloaded{
                   [&](bool* field) { ini.WriteBool(s.Section, s.Key, *field); },
                   [&](int* field) { ini.WriteInteger(s.Section, s.Key, *field); },
                   [&](QChar* field) { ini.WriteString(s.Section, s.Key, *field); },
                   [&](QString* field) { WriteText(ini, s, *field); },
                   [&](TEnumField field) { ini.WriteInteger(s.Section, s.Key, *field.Value); },
               },
               s.Field);
}

void HidePlainText(IniFile& ini, const TSetting& s) {
    const QString stored = ini.ReadString(s.Section, s.Key);
    if (s.Form == sfEnciphered && !IsHexStr(stored)) {
        WriteEncIniString(ini, s.Section, s.Key, stored);
    } else if (s.Form == sfSecret && !stored.isEmpty() && !IsProtectedSecret(stored)) {
        ini.WriteString(s.Section, s.Key, ProtectSecret(stored));
    }
}

QString ReadEncIniString(const IniFile& ini, const QString& section, const QString& key) {
    const QString stored = ini.ReadString(section, key);
    return IsHexStr(stored) ? Decipher(stored) : stored;
}

void WriteEncIniString(IniFile& ini, const QString& section, const QString& key,
                       const QString& text) {
    const QByteArray bytes = Cipher(text.toUtf8(), BlowfishEncryptCBC);
    ini.WriteString(section, key, QString::fromLatin1(bytes.toHex().toUpper()));
}
