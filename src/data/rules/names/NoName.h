// The name of a place in a team for which no runner is entered yet.
#pragma once

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

// Returns the name in German and translated, since a competition may come from a PC with another
// language.
inline QStringList NoNameTexts() {
    QStringList names{"N.N.", MLText("N.N.")};
    names.removeDuplicates();
    return names;
}

inline bool IsNoName(const QVariant& name) {
    const QStringList names = NoNameTexts();
    return std::ranges::any_of(names, [&](const QString& each) { return VarEqual(name, each); });
}
