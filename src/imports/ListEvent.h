// Reads from an IOF XML 3.0 entry list which event it belongs to. This detects last year's list,
// which may be in the same folder and contains many of the same people.
#pragma once

#include <QDateTime>
#include <QString>

// Returns the event's name and date ("Pokal, 12.05.2024") if it is more than two weeks from `day`.
// Otherwise, or if the list has no date, returns an empty text. Reads only the beginning of the
// file.
QString EventTextIfFarFrom(const QString& fileName, const QString& tempFolder, QDate day);

// Returns an invalid time if the list has none.
QDateTime ListCreationTime(const QString& fileName, const QString& tempFolder);
