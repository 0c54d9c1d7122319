// One entry of a settings file and the field it fills. Tables of them tell reading and writing what
// there is.
#pragma once

#include <QString>
#include <QVariant>

#include <cstdint>
#include <variant>
#include <vector>

class IniFile;

// A field of an enumeration; a stored number past the last value is damaged.
struct TEnumField {
    std::uint8_t* Value;
    int Last;
};
template <class Enum>
TEnumField EnumField(Enum& field, Enum last) {
    static_assert(sizeof(Enum) == 1);
    return {reinterpret_cast<std::uint8_t*>(&field), static_cast<int>(last)};
}

// What writes the entry.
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
    sfEnciphered, // a path under the key that all installations share
    sfSecret      // under the user's key
};

struct TSetting {
    const char* Section;
    QString Key;
    std::variant<bool*, int*, QChar*, QString*, TEnumField> Field;
    TSettingGroup Group;
    QVariant Default = {}; // none is false, 0 or an empty text
    TSettingForm Form = sfPlain;
};

void SetDefault(const TSetting& setting);
void ReadSetting(const IniFile& ini, const TSetting& setting);
void WriteSetting(IniFile& ini, const TSetting& setting);
// Older versions wrote folders and passwords as they are.
void EncipherPlainText(IniFile& ini, const TSetting& setting);

// Enciphered entries: two hexadecimal digits for each byte of the text. One that isn't hexadecimal
// is plain; one that can't be deciphered is empty.
QString ReadEncIniString(const IniFile& ini, const QString& section, const QString& key);
void WriteEncIniString(IniFile& ini, const QString& section, const QString& key,
                       const QString& text);
