#include "framework/config/Setting.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/config/FolderCipher.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/Secrets.h"

namespace {

template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};

QString ReadText(const IniFile& ini, const TSetting& s) {
    switch (s.Form) {
    case sfPath:
        return ToForwardSlashes(ini.ReadString(s.Section, s.Key, s.Default.toString()));
    case sfEnciphered:
        return ToForwardSlashes(ReadEncIniString(ini, s.Section, s.Key));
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
        ini.WriteString(s.Section, s.Key, ToSystemPath(text));
        break;
    case sfEnciphered:
        WriteEncIniString(ini, s.Section, s.Key, ToSystemPath(text));
        break;
    case sfSecret: {
        // Writes a secret only if the user has changed it. A secret from another computer can't be
        // deciphered and reads as empty, but must stay in the file.
        const QString stored = ini.ReadString(s.Section, s.Key);
        const bool isProtected = stored.isEmpty() || IsProtectedSecret(stored);
        if (isProtected && RevealSecret(stored) == text) break;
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

void EncipherPlainText(IniFile& ini, const TSetting& s) {
    const QString stored = ini.ReadString(s.Section, s.Key);
    if (s.Form == sfEnciphered && !IsHexStr(stored)) {
        WriteEncIniString(ini, s.Section, s.Key, stored);
    } else if (s.Form == sfSecret && !stored.isEmpty() && !IsProtectedSecret(stored)) {
        ini.WriteString(s.Section, s.Key, ProtectSecret(stored));
    }
}

QString ReadEncIniString(const IniFile& ini, const QString& section, const QString& key) {
    const QString stored = ini.ReadString(section, key);
    return IsHexStr(stored) ? DecipherEntry(stored) : stored;
}

void WriteEncIniString(IniFile& ini, const QString& section, const QString& key,
                       const QString& text) {
    ini.WriteString(section, key, EncipherEntry(text));
}
