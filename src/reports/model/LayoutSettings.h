// Reads and writes sections of layout files whose names begin with the layout's number: "L2_PDF".
#pragma once

#include "framework/config/Setting.h"
#include "platform/files/IniFile.h"

inline TSetting LayoutSetting(const char* key, decltype(TSetting::Field) field,
                              const QVariant& standard = {}, TSettingForm form = sfPlain) {
    return {"", key, field, sgGeneral, standard, form};
}

void ReadLayoutSettings(const IniFile& ini, const QString& section,
                        const std::vector<TSetting>& settings);
void WriteLayoutSettings(IniFile& ini, const QString& section,
                         const std::vector<TSetting>& settings);

// Reads an item (column, field or picture) from each key that begins with keyStart. Returns false
// if one can't be read, but adds all others.
template <class Item, class Add>
bool ReadLayoutItems(const IniFile& ini, const QString& section, const QString& keyStart, Add add) {
    bool ok = true;
    for (const QString& key : ini.Keys(section)) {
        const QString value = ini.ReadString(section, key);
        if (value.isEmpty() || !key.startsWith(keyStart, Qt::CaseInsensitive)) continue;
        Item item;
        if (item.ReadFromIniString(value)) {
            add(item);
        } else {
            ok = false;
        }
    }
    return ok;
}
