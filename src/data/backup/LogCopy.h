// Merges logs of read cards and taken times. A log is only replaced by one that contains all of its
// records. If each log has records of its own, both stay, and one gets a name with the date.
#pragma once

#include <QString>

class TFileSwap;

// Merges the log folder `from` into `to`, the folder whose files `swap` replaces. Throws EFileError
// or EDatabaseError.
//
// Set isTargetSharedWithOtherWKs if another competition uses the folder `to` too (LogVerzWKs.h). If
// two logs can't be merged, the one in `to` then keeps its name.
void MergeLogFolder(const QString& from, const QString& to, TFileSwap& swap,
                    bool isTargetSharedWithOtherWKs = false);

// Merges the logs of all competitions when the user changes the settings folder. `from` and `to`
// are the subfolders "Logs" of the two settings folders.
void MergeAllLogs(const QString& from, const QString& to);
