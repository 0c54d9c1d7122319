// Finds, creates and renumbers the clubs and classes to which imported lines refer. The number is
// each table's first field.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <optional>

using TInitRecord = void (*)(TDataSet& table); // sets the defaults of a new record

QString PlaceholderName(int nr); // "IMP12", if a record's name is missing or taken

// --- Find or create the club or class of a line, or reject the line ---

// `firstField` is the field with the club's number, followed by Abk, Ort, Nat, ClubOrt and Region.
// Returns std::nullopt if the line names no club.
std::optional<int> FindOrAppendClubOrReject(TKarteiTable& clubDB, TInitRecord initClub,
                                            const TImportLine& line, int firstField,
                                            TImportCounts& counts, IImportProtokoll& protokoll);
// `append` must create the class with this number and short name.
int FindOrAppendKatOrReject(TKarteiTable& katDB, int katNr, const QString& katKurz,
                            const QString& katLang, TImportCounts& counts,
                            const std::function<void(int katNr, const QString& katKurz)>& append);

// --- Their members ---

// Moves the teams or runners of a club or class to its new number. `members` must be sorted by the
// number of the club or class.
void MoveMembersToNumber(TKarteiTable& members, int from, int to);

// Returns the numbers >= `minimum` in `members` for which `table` has no record. The number must
// have the same field name in both tables.
QStringList NumbersWithoutRecord(TDataSet& members, TDataSet& table, int minimum);
