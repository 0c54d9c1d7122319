// Reads from the tables who is entered with a card, for the rule in CardHolder.h. Failures are
// raised.
#pragma once

#include "data/rules/cards/CardHolder.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/Dataset.h"

#include <functional>

// The runner that the tables stand on, without a punch.
TCardHolder ReadCardHolder(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB);

// Calls it while the tables stand on each runner who has that number in that field, in the order of
// their legs and of their entry. The reserve class is left out.
void ForEachCardHolder(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB, int chipNr,
                       const std::function<void()>& atHolder, const char* field = TeilnSt::ChipNr);
