// One entry of a settings file, and the field for its value.
#pragma once

#include <QString>
#include <QVariant>

#include <cstdint>
#include <variant>
#include <vector>

class IniFile;

// An enumeration. Stored numbers above `Last` are ignored.
struct TEnumField {
    std::uint8_t* Value;
    int Last;
};
template <class Enum>
TEnumField EnumField(Enum& field, Enum last) {
    static_assert(sizeof(Enum) == 1);
    return {reinterpret_cast<std::uint8_t*>(&field), static_cast<int>(last)};
}

// Groups of settings that are written together.
enum TSettingGroup {
    sgGeneral,
    sgFolders,
    sgLastWK,
    sgStdFormat,
    sgDaze,
    sgLiveResults,
    sgEventor,
    sgOris,
    sgReadOnly
};

enum TSettingForm {
    sfPlain,
    sfPath,       // "/" in the field, the system's own slash in the file
    sfEnciphered, // a path, enciphered with a key that all installations share
    sfSecret      // enciphered with the user's own key
};

struct TSetting {
    const char* Section;
    QString Key;
    std::variant<bool*, int*, QChar*, QString*, TEnumField> Field;
    TSettingGroup Group;
    QVariant Default = {}; // if not given: false, 0 or an empty text
    TSettingForm Form = sfPlain;
};

void SetDefault(const TSetting& setting);
void ReadSetting(const IniFile& ini, const TSetting& setting);
void WriteSetting(IniFile& ini, const TSetting& setting);
// Enciphers an entry that an older version stored as plain text.
void EncipherPlainText(IniFile& ini, const TSetting& setting);

// Read and write enciphered entries, which are hexadecimal digits. An entry with other characters
// is plain text. An entry that can't be deciphered gives an empty text.
QString ReadEncIniString(const IniFile& ini, const QString& section, const QString& key);
void WriteEncIniString(IniFile& ini, const QString& section, const QString& key,
                       const QString& text);
