// Takes the records of a table that was damaged into a new one, as far as they are of use.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <unordered_set>

// What couldn't be taken as it was, record by record: those fields that can still be read.
struct TRescuedRecords {
    int Count = 0;
    QStringList LeftOut;
    QStringList Doubtful; // taken, with defaults for what can't be read
};

// Both tables are open. damaged are the record IDs of those in the source whose checksum didn't
// fit: of several with the same number they come last, and go.
TRescuedRecords RescueRecords(TKarteiTable& source, const std::unordered_set<int>& damaged,
                              TKarteiTable& target,
                              const std::function<void(TDataSet& table)>& initRec,
                              const std::function<void(int count)>& onProgress);

// What can be right of a value in a damaged record, else Null.
QVariant PlausibleValue(const TField& field);
// The readable fields of the active record that somebody has entered: "IdNr 7, Name Meier".
QString DescribeRecord(const TDataSet& table, const QHash<QString, QVariant>& defaults = {});
