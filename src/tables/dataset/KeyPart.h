// A field's value as tables in memory sort and compare it, in the same order as the engine's
// indexes.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <string>

struct TKeyPart {
    bool HasValue = false; // Null comes before all values
    bool IsText = false;
    qint64 Number = 0;
    std::string Text = {}; // 8-bit text, or the content of a binary field

    static TKeyPart Of(TFieldType type, const QVariant& value);
};

struct TTextOrder {
    int LocaleID = 0;
    bool CaseInsensitive = false;
    int Length = 0; // number of leading characters to compare; 0: all
};

int Compare(const TKeyPart& a, const TKeyPart& b, const TTextOrder& order); // -1, 0 or 1
