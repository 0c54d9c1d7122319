// Stores layouts of grids in settings files: order, widths, visibility and sorting of the columns.
// Grouping, alignment and filters aren't stored.
//
// The section for a view is named after the view, and has an entry for each column: position,
// width, visible (1) or hidden (0), sort order (TGridSortOrder) and index among the sorted columns.
//     [tvWorkGridDB]
//     tvWorkGridDBStartNr=1,60,1,1,0
//
// In banded views, "Band0" and so on contain the widths of the bands.
//
// If an entry is invalid, the whole section is ignored. Columns without an entry keep their places.
// Entries of unknown columns are ignored.
#pragma once

#include "framework/grid/ZNGrid.h"

class IniFile;

// Sections with this suffix contain the original layouts, without the user's changes.
inline const QString OrgLayoutSuffix = "_Org";

void WriteViewLayout(const TZNGridView& view, IniFile& ini, const QString& name);
// Returns false if there is no such layout or it is invalid.
bool LoadViewLayout(TZNGridView& view, const IniFile& ini, const QString& name);

// Store and restore the layouts of all views of a grid. newRelDate is the date of the grid's
// current design. ReadGridLayout() ignores stored layouts with another date. It sets oldRelDate:
// pass this value to WriteGridLayout() later.
void StoreOrgGridLayout(const TZNGrid& grid, const QString& iniFile);
void ReadGridLayout(TZNGrid& grid, const QString& iniFile, const QString& form,
                    const QString& newRelDate, QString& oldRelDate);
void WriteGridLayout(const TZNGrid& grid, const QString& iniFile, const QString& form,
                     const QString& oldRelDate);
