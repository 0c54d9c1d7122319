// Converts points in time and lists of texts for the engine, and back.
#pragma once

#include "engine/support/DateTime.h"
#include "tables/dataset/AnsiText.h"

#include <QDateTime>
#include <QStringList>

#include <cmath>
#include <vector>

inline std::vector<std::string> ToAnsiList(const QStringList& texts) {
    std::vector<std::string> list;
    for (const QString& text : texts) list.push_back(ToAnsi(text));
    return list;
}

inline QStringList FromAnsiList(const std::vector<std::string>& texts) {
    QStringList list;
    for (const std::string& text : texts) list.append(FromAnsi(text));
    return list;
}

// Returns an invalid time if `days` is out of range, as in a damaged file.
inline QDateTime FromEngineTime(kartei::TKarteiDateTime days) {
    const double maximum = 3e6;
    if (!(std::abs(days) < maximum)) return {};
    return {QDate(1899, 12, 30).addDays(static_cast<qint64>(std::floor(days))),
            QTime::fromMSecsSinceStartOfDay(kartei::DateTimeToMSecsOfDay(days))};
}
