// Lists the competitions and archives that use a log folder. A log folder is named after the
// competition's folder (GetLogVerzName), so "2025/Staffel" and "2026/Staffel" share one.
//
// The list is a text file in the log folder. Opening a competition adds it to the list.
#pragma once

#include <QStringList>

constexpr auto LogVerzWKsFile = "Wettkaempfe.lst"; // the list, not a log table

void AddToWKsOfLogVerz(const QString& wkVerz);
void RemoveFromWKsOfLogVerz(const QString& wkVerz);
// Returns whether another competition uses the log folder of `wkVerz`. Also returns true if a
// competition's disk isn't connected, or if the folder's list of competitions can't be read.
bool HasLogVerzOtherWKs(const QString& wkVerz);
// Adds the competitions listed in fromLogVerz to the list in toLogVerz.
void MergeWKsOfLogVerz(const QString& fromLogVerz, const QString& toLogVerz);
