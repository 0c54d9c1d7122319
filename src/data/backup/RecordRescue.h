// Copies the usable records of a damaged table into a new one.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <unordered_set>

// Each line lists the readable fields of a record that couldn't be copied unchanged.
struct TRescuedRecords {
    int Count = 0;
    QStringList LeftOut;
    QStringList Doubtful; // copied, with default values for unreadable fields
};

// Both tables must be open. damagedToCopyLast has the IDs of the records with a wrong checksum.
// They are copied last, so that an undamaged record with the same number is kept.
TRescuedRecords RescueRecords(TKarteiTable& source,
                              const std::unordered_set<int>& damagedToCopyLast,
                              TKarteiTable& target,
                              const std::function<void(TDataSet& table)>& initRec,
                              const std::function<void(int count)>& onProgress);

// Returns the value of a damaged record's field if it may be right, otherwise Null.
QVariant PlausibleValue(const TField& field);
// Returns the readable fields that a person has entered, such as "IdNr 7, Name Meier".
QString DescribeRecord(const TDataSet& table, const QHash<QString, QVariant>& defaults = {});
