// Writes the number and name of a runner's course, and his forking with its length, into a line of
// a list.
#pragma once

#include "data/export/QVExport.h"

class ILabelFields;

// The team and the runner must be the current records of TeilnDB and TeilnStDB, and BahnTeilDB must
// be set. Writes nothing if the leg has no course.
void WriteCourseColumns(ILabelFields& zeile, const TQVExportDBs& dbs, TDataSet& bahnenDB);
