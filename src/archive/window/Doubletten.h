// Doublets: records that are the same as the one before in all that a list is sorted by. Texts
// count whatever their case, and records that have nothing there are no doublets.
//
// Both go to the next one behind the present record, the second of its pair. False when there is
// none.
#pragma once

#include <QStringList>

class TDataSet;
class TZNGridView;

// In the order of the dataset, of which no more is read than those fields.
bool LocateNextDoublette(TDataSet& table, const QStringList& fields);
// In the order of the rows.
bool FocusNextDoublette(TZNGridView& view, const QStringList& fields);

QStringList SortingFields(const TZNGridView& view); // with those by which it is grouped
