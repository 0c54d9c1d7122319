// Converts texts between the program and the table engine. The engine's texts are 8-bit, even the
// names of tables and fields. Only names of files and folders are UTF-8.
#pragma once

#include "base/Text.h"

#include <QString>

inline std::string ToAnsi(const QString& text) {
    return UnicodeToAnsi(text.toStdU16String());
}

inline QString FromAnsi(std::string_view text) {
    return QString::fromStdU16String(AnsiToUnicode(text));
}

// Converts text in the arguments of the engine's events. Other values stay unchanged.
template <class TValue>
decltype(auto) FromAnsiIfText(TValue& value) {
    if constexpr (std::is_same_v<TValue, const std::string>) {
        return FromAnsi(value);
    } else {
        return (value);
    }
}
