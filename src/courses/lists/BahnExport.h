// Exports courses in the CSV layout "QV0015", which import/BahnImportCSV.h describes.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetBahnCSVHeader();
// Returns the course's line. bahnTeilDB must be sorted by part and variant. Its filter changes.
QString GetBahnCSVRecord(int bahnNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB, TDataSet& katDB);
