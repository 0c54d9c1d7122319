// Exports courses in the CSV layout "QV0015", which the course import reads. Each course has one
// line for itself, one for the classes that run it, one for each part, and an end mark.
#pragma once

#include "tables/dataset/Dataset.h"

QString GetBahnCSVHeader();
// bahnTeilDB must be sorted by part and variant. The function leaves it filtered to the course.
QString GetBahnCSVRecord(int bahnNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB, TDataSet& katDB);
