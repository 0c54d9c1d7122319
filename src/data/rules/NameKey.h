// Names of people, clubs and classes as they are compared: whatever the case, and some lists write
// "ue" for "ü".
#pragma once

#include "tables/dataset/AnsiText.h"

#include <QString>

inline QString NameKey(const QString& name) {
    QString key = FromAnsi(ToAnsi(name.simplified())).toCaseFolded().simplified();
    for (const auto& [umlaut, letters] : {std::pair("ä", "ae"), {"ö", "oe"}, {"ü", "ue"}}) {
        key.replace(umlaut, letters);
    }
    return key;
}

// One is "Gruenwald" and the other one "Grünwald": whoever reads that hasn't got a new name.
inline bool IsSpeltOtherwise(const QString& name, const QString& other) {
    return NameKey(name) == NameKey(other) && name.compare(other, Qt::CaseInsensitive) != 0;
}
