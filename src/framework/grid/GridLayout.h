// Layouts of grids in settings files: places, widths, visibility and sorting of the columns.
// Grouping, alignment and filters are none of it.
//
// Each view has a section of its name with an entry for each column: the place, the width, whether
// it is visible, the sort order (TGridSortOrder) and the place among the columns that sort.
//     [tvWorkGridDB]
//     tvWorkGridDBStartNr=1,60,1,1,0
// and, in banded views, with the width of each band as "Band0".
// A section that can't be read as a whole changes nothing in the view. Columns that it doesn't know
// stay beside their neighbours, and those that the view doesn't have are left out.
#pragma once

#include "framework/grid/ZNGrid.h"

class IniFile;

// What follows the view's name where the layout is stored as it was designed.
inline const QString OrgLayoutSuffix = "_Org";

void WriteViewLayout(const TZNGridView& view, IniFile& ini, const QString& name);
// False when there is no such layout or it is damaged.
bool LoadViewLayout(TZNGridView& view, const IniFile& ini, const QString& name);

// For all views of a grid. The release date says for which design of the grid a layout was stored:
// an older one is dropped, and the next WriteGridLayout writes the new date.
void StoreOrgGridLayout(const TZNGrid& grid, const QString& iniFile);
void ReadGridLayout(TZNGrid& grid, const QString& iniFile, const QString& form,
                    const QString& newRelDate, QString& oldRelDate);
void WriteGridLayout(const TZNGrid& grid, const QString& iniFile, const QString& form,
                     const QString& oldRelDate);
