// Writes the fields of teams and runners that all lists and labels of the race share.
#pragma once

#include "data/export/LabelFields.h"
#include "data/race/Race.h"

void WriteStaffelFelder(ILabelFields& to, const TRaceTeam& staffel);
// `index` is the runner's position on a label for several runners.
void WriteLaeuferFelder(ILabelFields& to, const TRaceRunner& laeufer, int index = 0);
