// Which competitions and archives use a log folder. It is named after theirs (GetLogVerzName), so
// those of one name in different data folders share it: "2025/Staffel" and "2026/Staffel".
//
// A text file in it names them from their first opening on. Nothing is raised: without a note it is
// as if nobody else used the folder.
#pragma once

#include <QStringList>

constexpr auto LogVerzWKsFile = "Wettkaempfe.lst"; // no log

void AddWKToLogVerz(const QString& wkVerz);
// That one is gone. Without any other the note goes too.
void RemoveWKFromLogVerz(const QString& wkVerz);
// The others that are still there, or may be on a disk that isn't connected.
QStringList OtherWKsInLogVerz(const QString& wkVerz);
// The logs of that folder have come to the other one.
void MergeWKsOfLogVerz(const QString& fromLogVerz, const QString& toLogVerz);
