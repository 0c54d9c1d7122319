#include "courses/rules/TeilNamen.h"

#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

void TTeilNamen::Read(TDataSet& bahnTeilDB) {
    names_.clear();
    for (TRecordReader teil(bahnTeilDB); teil.Next();) {
        if (teil[BahnTeil::Var].toString() != VarName(1)) continue;
        names_[{teil[BahnTeil::BahnNr].toInt(), teil[BahnTeil::TbNr].toInt()}] =
            teil[BahnTeil::ImportVar].toString();
    }
}
