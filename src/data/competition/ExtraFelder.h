// The fields that organisers fill as they like and can give names of their own. Teams and the
// archive's runners have them.
#pragma once

#include "data/export/LabelFields.h"
#include "tables/dataset/Dataset.h"

struct TExtraFelder {
    QString NUm1, Num2, Num3, Text1, Text2, Text3;
};
void FillExtraFelder(TExtraFelder& felder, TDataSet& table); // of the active record

void DefineExtraLabelFields(ILabelFieldDefs& labelLayout);
void WriteExtraLabelFields(ILabelFields& label, const TExtraFelder& felder);
