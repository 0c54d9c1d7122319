// The free fields of teams and archive runners. Organisers fill them as they like and can give them
// their own names.
#pragma once

#include "data/export/LabelFields.h"
#include "tables/dataset/Dataset.h"

#include <array>

extern const std::array<const char*, 6> TeamExtraFields; // three numbers, then three texts
using TExtraValues = std::array<QVariant, 6>;            // values of TeamExtraFields

struct TExtraFelder {
    QString NUm1, Num2, Num3, Text1, Text2, Text3;
};
TExtraFelder ExtraFelderOf(const TExtraValues& values);
void ReadExtraFelderOfRecord(TExtraFelder& felder, TDataSet& table); // reads the active record

void DefineExtraLabelFields(ILabelFieldDefs& labelLayout);
void WriteExtraLabelFields(ILabelFields& label, const TExtraFelder& felder);
