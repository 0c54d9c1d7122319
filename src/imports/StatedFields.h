// Writes into the record being edited what a line states and can be read, and leaves all else as it
// is. The fields of a line count from 1. An empty number is Null.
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

    void WriteText(const QString& name, int field) const;
    void WriteNumber(const QString& name, int field) const;
    void WriteAmount(const QString& name, int field) const;
    // These are said only by a text: the program's own files have "0" and "M" for the other case.
    void WriteYesOrNo(const QString& name, int field) const;
    void WriteMaennlich(const QString& name, int field) const;

private:
    TDataSet& table_;
    const TImportLine& line_;
};
