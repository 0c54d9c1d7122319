// Clubs and classes as other records and the lines of imports name them: by their number, which is
// their first field.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

using TInitRecord = void (*)(TDataSet& table); // gives a new one its defaults

QString ImportName(int nr); // "IMP12", for one whose own name is missing or taken

bool IsKatKurzFree(TDataSet& katDB, const QString& katKurz); // false for an empty one

// --- Their members ---

// They follow a club or class that gets another number. The table's order begins with that number.
void Renumber(TKarteiTable& members, int from, int to);

// In rising order: those from least on that members have, in a field of the same name, but no
// record.
QStringList LostNumbers(TDataSet& members, TDataSet& table, int least);
