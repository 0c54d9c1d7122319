// The event whose entries an IOF XML 3.0 list has. Last year's list lies in the same folder and has
// many of the same people.
#pragma once

#include <QDateTime>
#include <QString>

// "Pokal, 12.05.2024" when it is more than two weeks from that day; empty where the list doesn't
// say. Reads no more than the head of the file.
QString EventTextIfFarFrom(const QString& fileName, const QString& tempFolder, QDate day);

// When it was made; invalid where it doesn't say.
QDateTime ListCreationTime(const QString& fileName, const QString& tempFolder);
