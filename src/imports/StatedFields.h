// Writes the values of an imported line into the record being edited. If a value is missing or
// unreadable, the record keeps the old value. In files that this program has exported, an empty
// field clears the old value.
//
//     const TStatedFields stated(ClubDB, line);
//     stated.WriteText(Club::Nat, ClubFeld::Nat);
//     stated.WriteNumber(Club::Num1, ClubFeld::Num1);
#pragma once

#include "imports/ImportLine.h"
#include "tables/dataset/Dataset.h"

class TStatedFields {
public:
    TStatedFields(TDataSet& table, const TImportLine& line) : table_(table), line_(line) {}

    void WriteText(const QString& tableField, int lineField) const;
    void WriteNumber(const QString& tableField, int lineField) const;
    void WriteAmount(const QString& tableField, int lineField) const;
    // If the imported field is empty, these two always keep the record's old value.
    void WriteYesOrNo(const QString& tableField, int lineField) const;
    void WriteMaennlich(const QString& tableField, int lineField) const;

private:
    TDataSet& table_;
    const TImportLine& line_;
};
