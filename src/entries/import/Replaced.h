// What people have entered for the teams that are here, and an import may replace or empty.
#pragma once

#include "imports/OLRptImportBase.h"

TEnteredValues EnteredTeamValues(TDataSet& teilnDB, TDataSet& teilnStDB);
