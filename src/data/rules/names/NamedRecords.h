// Finds the club or class that a file or another competition refers to.
//
// A number from another source doesn't identify a record, since every source counts from 1. It
// refers to the record with the same number only if the name is the same too. Otherwise the name
// alone decides, and a record that doesn't exist yet gets a free number. A line with a number but
// without a name refers to the record with that number.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>

// Finds a club or class by number and name. Returns its number in the table, and the table is on
// the record afterwards. Returns std::nullopt if there is no such record. A negative number counts
// as missing.
std::optional<int> FindNamedClub(TDataSet& clubDB, int clubNr, const QString& abk,
                                 const QString& ort);
std::optional<int> FindNamedKat(TDataSet& katDB, int katNr, const QString& katKurz,
                                const QString& katLang);

// Returns the number for a new record: `wanted` if no record has it, otherwise the next free number
// that isn't in `reserved`.
int UnusedClubNr(TKarteiTable& clubDB, int wanted, const QSet<int>& reserved = {});
int UnusedKatNr(TKarteiTable& katDB, int wanted, const QSet<int>& reserved = {});
bool IsKatKurzFree(TDataSet& katDB, const QString& katKurz); // false for an empty one

// Returns the number of the class type with this name in any letter case, or Null if the name is
// empty. Creates a missing class type, and adds its name to newNames.
QVariant FindOrAppendKatTyp(TKarteiTable& katTypDB, const QString& name, QStringList& newNames);

// --- Names ---

// Returns whether the current club may be meant by this name. Altdorf with the abbreviation OLG is
// meant by "OLG Altdorf" and by "Altdorf".
bool IsClubCalled(const TDataSet& clubDB, const QString& abk, const QString& ort);
// Returns whether the current class may be meant by these names. Many files have only one of them.
bool IsKatCalled(const TDataSet& katDB, const QString& katKurz, const QString& katLang);
