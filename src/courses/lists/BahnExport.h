// Exports courses in the CSV layout "QV0015", which import/BahnImportCSV.h describes.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetBahnCSVHeader();
// bahnTeilDB must be sorted by part and variant. It is filtered to this course afterwards.
QString GetBahnCSVRecord(int bahnNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB, TDataSet& katDB);
