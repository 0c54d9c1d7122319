// Finds duplicates: records that agree with the previous one in all fields by which a list is
// sorted. Letter case doesn't matter. Records without any of these values aren't duplicates.
//
// Both functions move from the current record to the next duplicate, which is the second record of
// a pair. They return false if there is none.
#pragma once

#include <QStringList>

class TDataSet;
class TZNGridView;

// Searches in the order of the dataset, and reads only the given fields.
bool LocateNextDoublette(TDataSet& table, const QStringList& fields);
// Focuses the next row with the same values in `fields` as the row before it. Returns false if
// there is none.
bool FocusNextDoublette(TZNGridView& view, const QStringList& fields);

QStringList SortingFields(const TZNGridView& view); // also those by which the view is grouped
