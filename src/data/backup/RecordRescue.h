// Copies the usable records of a damaged table into a new one.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <unordered_set>

// The number of copied records, and a line for each record that couldn't be copied unchanged. The
// lines list the fields that can still be read.
struct TRescuedRecords {
    int Count = 0;
    QStringList LeftOut;
    QStringList Doubtful; // copied, with default values for unreadable fields
};

// Both tables must be open. `damaged` has the record IDs in `source` whose checksum is wrong. These
// records are copied last. So if several records have the same number, the undamaged one is kept.
TRescuedRecords RescueRecords(TKarteiTable& source, const std::unordered_set<int>& damaged,
                              TKarteiTable& target,
                              const std::function<void(TDataSet& table)>& initRec,
                              const std::function<void(int count)>& onProgress);

// Returns a value of a damaged record if it may be right, otherwise Null.
QVariant PlausibleValue(const TField& field);
// Returns the readable fields of the active record that a person has entered, such as "IdNr 7, Name
// Meier".
QString DescribeRecord(const TDataSet& table, const QHash<QString, QVariant>& defaults = {});
