// Small routines for grids that windows call by name.
#pragma once

#include "framework/grid/ZNGrid.h"

// Both scroll bars 17 wide.
void ScaleGridScrollbars(TZNGridView& view);
// Every column by new / old. Lengths hold at every scale, so a change of the screen needs none.
void ScaleGridColumns(TZNGridView& view, int oldPPI, int newPPI);
void RefreshGridAlign(TZNGrid& grid); // lays the grid out anew

// For a click on the head of the first column: both sort, the other way round than that one did.
// Without a modifier key no other column does.
void SortByBoth(TZNGridColumn& first, TZNGridColumn& second, Qt::KeyboardModifiers modifiers);

// Goes to the first row that begins with the text in a sorted column, or from the focused row to
// the next one, and shows it in the middle. An empty text is the first row. False when there is
// none; without a sorted column it beeps.
bool GridIncrementalSearch(TZNGridView& view, const QString& text, int sortedColumn,
                           bool fromStart);
