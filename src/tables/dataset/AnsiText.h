// Texts on their way into the table engine and out of it. Contents, names of tables, fields and
// indexes, descriptions and passwords are 8-bit text there; only files and folders are UTF-8.
#pragma once

#include "base/Text.h"

#include <QString>

inline std::string ToAnsi(const QString& text) {
    return UnicodeToAnsi(text.toStdU16String());
}

inline QString FromAnsi(std::string_view text) {
    return QString::fromStdU16String(AnsiToUnicode(text));
}

// For the arguments of the engine's events: any other value stays what it is.
template <class TValue>
decltype(auto) FromAnsiIfText(TValue& value) {
    if constexpr (std::is_same_v<TValue, const std::string>) {
        return FromAnsi(value);
    } else {
        return (value);
    }
}
