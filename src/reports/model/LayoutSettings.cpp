/*
 * Moves a list of settings between the fields they point to and one ini section; the loops fill in
 * the section name on copies, so the caller's list stays unchanged.
 */
#include "reports/model/LayoutSettings.h"

void ReadLayoutSettings(const IniFile& ini, const QString& section,
                        const std::vector<TSetting>& settings) {
    const QByteArray name = section.toLatin1();
    for (TSetting setting : settings) {
        setting.Section = name;
        ReadSetting(ini, setting);
    }
}

void WriteLayoutSettings(IniFile& ini, const QString& section,
                         const std::vector<TSetting>& settings) {
    const QByteArray name = section.toLatin1();
    for (TSetting setting : settings) {
        setting.Section = name;
        WriteSetting(ini, setting);
    }
}
