// Formats a date and time with the day of the week: "So 03.10.2026 10:12:05".
#pragma once

#include <QDateTime>

QString MomentText(const QDateTime& moment);
