// Finds duplicates: records that agree with the previous one in all fields by which a list is
// sorted. Ignores letter case, and skips records in which all these fields are empty.
//
// Both functions move to the next duplicate, which is the second record of a pair, or return false.
#pragma once

#include <QStringList>

class TDataSet;
class TZNGridView;

// Searches in the order of the dataset, and reads only the given fields.
bool LocateNextDoublette(TDataSet& table, const QStringList& fields);
// Focuses the next row with the same values in `fields` as the row before it.
bool FocusNextDoublette(TZNGridView& view, const QStringList& fields);

QStringList SortingFields(const TZNGridView& view); // also those by which the view is grouped
