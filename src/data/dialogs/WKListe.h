// The list in which people choose one of the competitions or archives of a root folder.
#pragma once

#include "framework/grid/ZNAuswahlGrid.h"
#include "tables/memory/MemTable.h"

TMemTable CreateWKListDB(); // for ReadWKList
TZNAuswahlView* AddWKListView(TZNAuswahlGrid& grid, TMemTable& listDB);
