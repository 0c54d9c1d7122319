// Logs that come to others: cards that were read, times that were taken. One that is there too is
// only replaced by one that has all its records. Where each has some of its own both stay, one of
// them under a name with the date.
#pragma once

#include <QString>

class TFileSwap;

// From one log folder to another, whose swap this is. Raises EFileError or EDatabaseError. In one
// that another competition uses too (LogVerzWKs.h), the log that is there keeps its name: it may be
// this year's.
void MergeLogFolder(const QString& from, const QString& to, TFileSwap& swap, bool isShared = false);

// The same from one "Logs" folder to another, with those of each competition: they go along when
// the settings folder changes.
void MergeAllLogs(const QString& from, const QString& to);
