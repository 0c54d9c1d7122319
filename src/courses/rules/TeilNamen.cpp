#include "courses/rules/TeilNamen.h"

#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

void TTeilNamen::Read(TDataSet& bahnTeilDB) {
    names_.clear();
    TRecordReader teil(bahnTeilDB, QStringList{BahnTeil::BahnNr, BahnTeil::TbNr, BahnTeil::Var,
                                               BahnTeil::ImportVar});
    while (teil.Next()) {
        if (teil.Value(2).toString() != VarName(1)) continue;
        names_[{teil.Value(0).toInt(), teil.Value(1).toInt()}] = teil.Value(3).toString();
    }
}
