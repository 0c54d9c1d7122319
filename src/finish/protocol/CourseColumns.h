// A runner's course in a line of a list: its number and name, his variant, and that one's length.
#pragma once

#include "data/export/QVExport.h"

class ILabelFields;

// TeilnDB stands on the team and TeilnStDB on the runner; BahnTeilDB is needed. Nothing is written
// when his leg has no course.
void WriteCourseColumns(ILabelFields& zeile, const TQVExportDBs& dbs, TDataSet& bahnenDB);
