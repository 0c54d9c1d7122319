// Splits an SQL text into statements at ";". Finds their parameters: :Name, :"Two words" or :[Two
// words], each with an optional type as in :Nr::INTEGER. Ignores ";" and ":" in quotes, brackets
// and comments.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <vector>

struct TSqlPosition {
    qsizetype Index = 0;
    int Line = 1;
    int Column = 1;
};

struct TSqlStatement {
    struct TParam {
        QString Name; // empty for "?" and for a single ":"
        TFieldType DataType = ftUnknown;
    };

    QString Text; // with "?" for each parameter; empty if there are only blanks and comments
    std::vector<TParam> Params;
    TSqlPosition Start;
    TSqlPosition Next;
    bool IsLast = true;
};

TSqlStatement ScanStatement(const QString& sql, TSqlPosition start = {});
