// Texts on their way into the table engine and out of it. Contents, names of tables, fields and
// indexes, descriptions and passwords are 8-bit text there; only files and folders are UTF-8.
#pragma once

#include "base/Text.h"

#include <QString>

inline std::string ToAnsi(const QString& text) {
    return UnicodeToAnsi(text.toStdU16String());
}

// As a field of that size holds it; 0 is no limit. Letters that are transcribed take more room
// there.
inline std::string ToAnsi(const QString& text, int size) {
    std::string ansi = ToAnsi(text);
    if (size <= 0 || ansi.size() <= static_cast<std::size_t>(size)) return ansi;
    ansi.resize(static_cast<std::size_t>(size));
    while (ansi.ends_with(' ')) ansi.pop_back();
    return ansi;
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
