// Lists the competitions and archives that use a log folder. A log folder is named after the
// competition's folder (GetLogVerzName), so "2025/Staffel" and "2026/Staffel" share one.
//
// The list is a text file in the log folder, to which each competition is added when it is first
// opened. If the file can't be read, the log folder seems to have no other users.
#pragma once

#include <QStringList>

constexpr auto LogVerzWKsFile = "Wettkaempfe.lst"; // the list, not a log table

void AddWKToLogVerz(const QString& wkVerz);
void RemoveWKFromLogVerz(const QString& wkVerz);
// Returns the other competitions that use the log folder of `wkVerz`. Includes competitions on a
// disk that isn't connected.
QStringList OtherWKsInLogVerz(const QString& wkVerz);
// Adds the competitions of the first log folder to those of the second one. Call this after the
// logs were moved there.
void MergeWKsOfLogVerz(const QString& fromLogVerz, const QString& toLogVerz);
