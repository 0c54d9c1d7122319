// Functions that windows use for their grids.
#pragma once

#include "framework/grid/ZNGrid.h"

// Makes both scroll bars 17 pixels wide.
void ScaleGridScrollbars(TZNGridView& view);
// Multiplies the column widths by newPPI / oldPPI. Not needed on another screen, where Qt scales
// all lengths.
void ScaleGridColumns(TZNGridView& view, int oldPPI, int newPPI);
void RefreshGridAlign(TZNGrid& grid); // updates the layout

// Handles a click on the header of `first`: sorts by both columns, and reverses the order that
// `first` had. Without a modifier key, the grid is no longer sorted by other columns.
void SortByBoth(TZNGridColumn& first, TZNGridColumn& second, Qt::KeyboardModifiers modifiers);

// Focuses a row whose text in a sorted column begins with `text`, and scrolls it to the middle: the
// first one, or without fromStart the next one below the focused row. An empty text means the first
// row. sortedColumn is an index in SortedColumns(); if there is no such column, beeps. Returns
// whether a row was found.
bool GridIncrementalSearch(TZNGridView& view, const QString& text, int sortedColumn,
                           bool fromStart);
