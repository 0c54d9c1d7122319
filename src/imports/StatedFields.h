// Writes the values of an imported line into the record being edited. Missing and unreadable values
// change nothing. The fields of the line count from 1. An empty number is stored as Null.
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
    // An empty text changes nothing, since it means neither "no" nor a sex: the program's own files
    // contain "0" for no and "M" for male.
    void WriteYesOrNo(const QString& tableField, int lineField) const;
    void WriteMaennlich(const QString& tableField, int lineField) const;

private:
    TDataSet& table_;
    const TImportLine& line_;
};
