#pragma once

#include "framework/grid/ZNGrid.h"

// Makes both scroll bars 17 pixels wide.
void ScaleGridScrollbars(TZNGridView& view);
// Multiplies the column widths by newPPI / oldPPI. Don't call it after a move to another screen,
// since Qt scales all lengths itself.
void ScaleGridColumns(TZNGridView& view, int oldPPI, int newPPI);
void RefreshGridAlign(TZNGrid& grid); // updates the layout

// Handles a click on the header of `first`: sorts by `first`, then by `second`. The next click
// reverses the order. If no modifier key is pressed, removes all other sort keys.
void ToggleSortByBoth(TZNGridColumn& first, TZNGridColumn& second, Qt::KeyboardModifiers modifiers);

// Focuses the first row whose text in a sorted column begins with `text`, or the next such row if
// fromStart is false. Returns false if there is none. An empty text focuses the first row.
// `sortedColumn` is an index in SortingColumns(). Beeps if it is invalid.
bool GridIncrementalSearch(TZNGridView& view, const QString& text, int sortedColumn,
                           bool fromStart);
