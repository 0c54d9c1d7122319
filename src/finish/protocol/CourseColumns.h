// Writes the number and name of a runner's course into a line of a list, and his forking with its
// length.
#pragma once

#include "data/export/QVExport.h"

class ILabelFields;

// TeilnDB must be on the team, TeilnStDB on the runner, and BahnTeilDB must be set. Writes nothing
// if the leg has no course.
void WriteCourseColumns(ILabelFields& zeile, const TQVExportDBs& dbs, TDataSet& bahnenDB);
