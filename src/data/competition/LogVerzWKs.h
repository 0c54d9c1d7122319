// Lists the competitions and archives that use a log folder. A log folder is named after the
// competition's folder (GetLogVerzName), so "2025/Staffel" and "2026/Staffel" share one.
//
// The list is a text file in the log folder, to which each competition is added when it is first
// opened.
#pragma once

#include <QStringList>

constexpr auto LogVerzWKsFile = "Wettkaempfe.lst"; // the list, not a log table

void AddWKToLogVerz(const QString& wkVerz);
void RemoveWKFromLogVerz(const QString& wkVerz);
// Returns whether another competition uses the log folder of `wkVerz`. Also returns true if a
// competition's disk isn't connected, or if the folder's list of competitions can't be read.
bool HasLogVerzOtherWKs(const QString& wkVerz);
// Call this after merging two log folders. Adds the competitions of the first one to those of the
// second.
void MergeWKsOfLogVerz(const QString& fromLogVerz, const QString& toLogVerz);
