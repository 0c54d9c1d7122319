// Returns the values of existing teams that an import may replace or clear.
#pragma once

#include "imports/OLRptImportBase.h"

TEnteredValues EnteredValuesOfTeams(TDataSet& teilnDB, TDataSet& teilnStDB);
