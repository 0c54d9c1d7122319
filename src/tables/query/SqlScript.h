// Cuts an SQL text into statements at ";", and finds the parameters in them: :Name, :"Two words" or
// :[Two words], each with or without a type as in :Nr::INTEGER. Quotes, brackets and comments hide
// both.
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
        QString Name; // none for "?" and a ":" alone
        TFieldType DataType = ftUnknown;
    };

    QString Text; // with "?" for each parameter; empty where there are only blanks and comments
    std::vector<TParam> Params;
    TSqlPosition Start;
    TSqlPosition Next;
    bool IsLast = true;
};

TSqlStatement ScanStatement(const QString& sql, TSqlPosition start = {});
