// What the logs of the finish say about a leg whose start can't be right.
#pragma once

#include "tables/dataset/Dataset.h"

// The runner before has no finish or a later one; translated, and empty when all is well. ziel may
// be none, and lNr that of an extra runner. Nobody waits for the handover of a team that is out.
QString HandoverDoubt(int lNr, int start, int ziel, bool isOut);

// A leg before has a result code: he has given up, say.
bool IsOutBefore(const TDataSet& teilnDB, int lNr);
