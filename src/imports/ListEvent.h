// Reads the event of an IOF XML 3.0 entry list, to detect a list of last year's event.
#pragma once

#include <QDateTime>
#include <QString>

// Returns the event's name and date ("Pokal, 12.05.2024") if it is more than two weeks from `day`,
// otherwise an empty text.
QString EventTextIfFarFrom(const QString& fileName, const QString& tempFolder, QDate day);

// Returns an invalid time if the list has none.
QDateTime ListCreationTime(const QString& fileName, const QString& tempFolder);
