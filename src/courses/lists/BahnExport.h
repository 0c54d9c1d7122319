// Exports courses in the CSV layout "QV0015", which import/BahnImportCSV.h describes.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetBahnCSVHeader();
// bahnTeilDB must be sorted by part and variant. The function filters it by bahnNr, and leaves this
// filter set.
QString GetBahnCSVRecord(int bahnNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB, TDataSet& katDB);
