// A field's value in the form in which tables in memory sort and compare it. The order is the one
// that the table engine's indexes have.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <string>

struct TKeyPart {
    bool HasValue = false; // Null comes before all values
    bool IsText = false;
    qint64 Number = 0;
    std::string Text = {}; // 8-bit; of bytes the bytes themselves

    static TKeyPart Of(TFieldType type, const QVariant& value);
};

struct TTextOrder {
    int LocaleID = 0;
    bool CaseInsensitive = false;
    int Length = 0; // only so many leading characters count; 0: all
};

int Compare(const TKeyPart& a, const TKeyPart& b, const TTextOrder& order); // -1, 0 or 1
