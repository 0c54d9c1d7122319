// Writes the fields of teams and runners that all lists and labels of the race share.
#pragma once

#include "data/export/LabelFields.h"
#include "data/race/Race.h"

// Writes class, club, name, start number and the free fields.
void WriteStaffelFelder(ILabelFields& to, const TRaceTeam& staffel);
// Writes leg, names, year of birth, sex, ids and card. `index` is the runner's position on a label.
void WriteLaeuferFelder(ILabelFields& to, const TRaceRunner& laeufer, int index = 0);
