// Reads the runners who are entered with a card, for CardHolder.h. Throws if a table can't be read.
#pragma once

#include "data/rules/cards/CardHolder.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/Dataset.h"

#include <functional>

// Reads the current runner's start and finish. The caller sets Punch.
TCardHolder ReadCardHolder(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB);

// Calls `atHolder` for each runner whose `chipNrField` is `chipNr`, sorted by leg and then by IdNr.
// The runner, the team and the class are then the current records. Leaves out the reserve class.
void ForEachCardHolder(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB, int chipNr,
                       const std::function<void()>& atHolder,
                       const char* chipNrField = TeilnSt::ChipNr);
