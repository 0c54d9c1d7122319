// What a field of the engine holds of a text.
#pragma once

#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Field.h"

// Cut to the size of the field; 0 is no limit. Letters that are transcribed take more room there.
inline std::string ToAnsi(const QString& text, int size) {
    std::string ansi = ToAnsi(text);
    if (size <= 0 || ansi.size() <= static_cast<std::size_t>(size)) return ansi;
    ansi.resize(static_cast<std::size_t>(size));
    while (ansi.ends_with(' ')) ansi.pop_back();
    return ansi;
}

// Cut to the field and in the code page: else a record would never equal its own line.
inline QString AsStored(const TField& field, const QString& text) {
    return FromAnsi(ToAnsi(ToFieldValue(field.Def(), text).toString(), field.Def().Size));
}
