// The fields of teams and runners that all lists and labels of the race have.
#pragma once

#include "data/export/LabelFields.h"
#include "data/race/Race.h"

// Class, club, name, start number and the free fields.
void WriteStaffelFelder(ILabelFields& to, const TRaceTeam& staffel);
// Leg, names, year of birth, sex, ids and chip. Index n is the nth runner of a label.
void WriteLaeuferFelder(ILabelFields& to, const TRaceRunner& laeufer, int index = 0);
