// The logs go along when the settings folder changes: cards that were read, times that were taken.
#pragma once

#include <QString>

// From one "Logs" folder, with those of each competition, to another. A log that is there too is
// only replaced by one that has all its records. Where each has some of its own both stay, one of
// them under a name with the date. Raises EFileError or EDatabaseError.
void TakeLogs(const QString& from, const QString& to);
