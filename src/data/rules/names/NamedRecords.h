// Finds the club or class that a file or another competition refers to.
//
// Every file numbers its records from 1. So a number is used only if the name is the same too, or
// if there is no name. Otherwise the record is found by name.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>

// Moves the table to the record that a file means by this number and name. Returns its number in
// the table, or std::nullopt if there is none. Pass -1 if the file has no number.
std::optional<int> LocateNamedClub(TDataSet& clubDB, int clubNr, const QString& abk,
                                   const QString& ort);
std::optional<int> LocateNamedKat(TDataSet& katDB, int katNr, const QString& katKurz,
                                  const QString& katLang);
// Compares only the short name, in any letter case.
std::optional<int> LocateKatByKurz(TDataSet& katDB, const QString& katKurz);

// Returns `wanted` if this number is free, otherwise the next free number that isn't in
// `avoidedUnlessWanted`.
int UnusedClubNr(TKarteiTable& clubDB, int wanted, const QSet<int>& avoidedUnlessWanted = {});
int UnusedKatNr(TKarteiTable& katDB, int wanted, const QSet<int>& avoidedUnlessWanted = {});

// Returns the number of the class type with this name in any letter case, or Null for an empty
// name. Creates a missing type, and adds its name to newNames.
QVariant FindOrAppendKatTyp(TKarteiTable& katTypDB, const QString& name, QStringList& newNames);

// --- Names ---

// Returns whether the current club may be meant by this name. "OLG Altdorf" and "Altdorf" both mean
// Altdorf with the abbreviation OLG.
bool IsClubCalled(const TDataSet& clubDB, const QString& abk, const QString& ort);
// Returns whether the current class has one of these names. Many files contain only the short or
// the long name.
bool IsKatCalledOneOf(const TDataSet& katDB, const QString& katKurz, const QString& katLang);
