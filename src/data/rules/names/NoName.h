// The name of a runner who isn't entered yet.
#pragma once

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

// Returns the text for a missing name in German and translated, since a competition may come from a
// PC with another language.
inline QStringList NoNameTexts() {
    QStringList names{"N.N.", MLText("N.N.")};
    names.removeDuplicates();
    return names;
}

inline bool IsNoName(const QVariant& name) {
    const QStringList names = NoNameTexts();
    return std::ranges::any_of(names, [&](const QString& each) { return VarEqual(name, each); });
}
