// Finds, creates and renumbers the clubs and classes that imported lines refer to. Their number is
// the first field of their table.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <optional>

using TInitRecord = void (*)(TDataSet& table); // sets the defaults of a new record

QString PlaceholderName(int nr); // "IMP12", if a record's name is missing or taken

// --- Find the club or class that a line refers to, or create it. They update `counts`, and reject
// the line if the record can't be created ---

// `first` is the field with the club's number. Abk, Ort, Nat, ClubOrt and Region follow it. Returns
// std::nullopt if the line names no club.
std::optional<int> FindOrAppendClub(TKarteiTable& clubDB, TInitRecord initClub,
                                    const TImportLine& line, int first, TImportCounts& counts,
                                    IImportProtokoll& protokoll);
// `append` must create the class with the number and the short name that it gets.
int FindOrAppendKat(TKarteiTable& katDB, int katNr, const QString& katKurz, const QString& katLang,
                    TImportCounts& counts,
                    const std::function<void(int katNr, const QString& katKurz)>& append);

// --- Their members ---

// Moves the teams or runners of a club or class to its new number. The index of `members` must
// begin with that number.
void Renumber(TKarteiTable& members, int from, int to);

// Returns the numbers in `members` for which `table` has no record, in ascending order. Both tables
// have the number in a field of the same name. Numbers below `minimum` are ignored.
QStringList NumbersWithoutRecord(TDataSet& members, TDataSet& table, int minimum);
