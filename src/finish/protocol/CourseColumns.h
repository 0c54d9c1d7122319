// Writes the number and name of a runner's course into a line of a list, and his forking with its
// length.
#pragma once

#include "data/export/QVExport.h"

class ILabelFields;

// The team and the runner must be the current records of TeilnDB and TeilnStDB, and BahnTeilDB must
// be set. Writes nothing if the leg has no course.
void WriteCourseColumns(ILabelFields& zeile, const TQVExportDBs& dbs, TDataSet& bahnenDB);
