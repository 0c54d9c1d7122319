// The CSV layout "QV0015", which the import of courses reads: for each course a line of its own,
// one with the classes that run it, one for each part, and an end mark.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetBahnCSVHeader();
// The part table is in the order of parts and variants, and filtered afterwards.
QString GetBahnCSVRecord(int bahnNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB, TDataSet& katDB);
