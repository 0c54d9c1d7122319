// Returns the values that users have entered for existing teams, and that an import may replace or
// clear.
#pragma once

#include "imports/OLRptImportBase.h"

TEnteredValues EnteredTeamValues(TDataSet& teilnDB, TDataSet& teilnStDB);
