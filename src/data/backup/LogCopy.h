// Merges logs of read cards and taken times into a folder that may have such logs already. An
// existing log is only replaced by one that contains all of its records. If each of the two logs
// has records of its own, both stay, and one of them gets a name with the date.
#pragma once

#include <QString>

class TFileSwap;

// Merges the logs of one log folder into another one, to which `swap` must belong. Throws
// EFileError or EDatabaseError. Set isShared if another competition uses the target folder too
// (LogVerzWKs.h). Then the log that is there keeps its name, since it may be this year's.
void MergeLogFolder(const QString& from, const QString& to, TFileSwap& swap, bool isShared = false);

// Merges one "Logs" folder into another one, with the logs of all competitions. Call this when the
// settings folder changes.
void MergeAllLogs(const QString& from, const QString& to);
