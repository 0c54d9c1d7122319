// Merges folders with logs of read cards and taken times, without losing a record. If neither of
// two logs contains all records of the other log, both stay, and one gets a name with the date.
#pragma once

#include <QString>

class TFileSwap;

// Merges the log folder `from` into the log folder `to`. The files in `to` change when the caller
// commits `swap`. Throws EFileError or EDatabaseError.
//
// Set isTargetSharedWithOtherWKs if another competition uses the folder `to` too (LogVerzWKs.h).
// The logs in `to` then keep their names unless they are damaged, since the other competition finds
// its logs by name.
void MergeLogFolder(const QString& from, const QString& to, TFileSwap& swap,
                    bool isTargetSharedWithOtherWKs = false);

// Merges the logs of all competitions when the user changes the settings folder. `from` and `to`
// are the subfolders "Logs" of the two settings folders.
void MergeAllLogs(const QString& from, const QString& to);
