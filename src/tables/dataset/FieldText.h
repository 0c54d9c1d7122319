// Converts texts to what the engine's fields can store.
#pragma once

#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Field.h"

// Converts the text and cuts it to `size` bytes; 0 means no limit.
inline std::string ToAnsi(const QString& text, int size) {
    std::string ansi = ToAnsi(text);
    if (size <= 0 || ansi.size() <= static_cast<std::size_t>(size)) return ansi;
    ansi.resize(static_cast<std::size_t>(size));
    while (ansi.ends_with(' ')) ansi.pop_back();
    return ansi;
}

// Returns the text as the field stores it: cut, and with the code page's letters only. Use it to
// compare an imported text with a stored record.
inline QString AsStored(const TField& field, const QString& text) {
    return FromAnsi(ToAnsi(ToFieldValue(field.Def(), text).toString(), field.Def().Size));
}
