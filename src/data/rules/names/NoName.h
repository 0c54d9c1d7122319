// What runners are called whom nobody has entered yet.
#pragma once

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

// Also as competitions from PCs in another language have it.
inline QStringList NoNameTexts() {
    QStringList names{"N.N.", MLText("N.N.")};
    names.removeDuplicates();
    return names;
}

inline bool IsNoName(const QVariant& name) {
    const QStringList names = NoNameTexts();
    return std::ranges::any_of(names, [&](const QString& each) { return VarEqual(name, each); });
}
