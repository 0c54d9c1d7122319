// Clubs and classes as other records and the lines of imports name them: by their number, which is
// their first field.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

using TInitRecord = void (*)(TDataSet& table); // gives a new one its defaults

QString ImportName(int nr); // "IMP12", for one whose own name is missing or taken

// --- Those that a line only mentions ---

// Finds the record, or makes it with append; counts what happened. When it can't be made, the line
// is refused for that reason.
void FindOrAppend(TDataSet& table, const char* keyField, int nr, TImportCounts& counts,
                  const QString& reason, const std::function<void()>& append);

// The club whose number stands in that field of the line, followed by Abk, Ort, Nat, ClubOrt and
// Region. When it needs another name, the result says so for the protocol: "12 Altdorf, IMP12".
QStringList AppendNamedClub(TDataSet& clubDB, TInitRecord initClub, const TImportLine& line,
                            int first);

bool IsKatKurzFree(TDataSet& katDB, const QString& katKurz); // false for an empty one

// --- Their members ---

// They follow a club or class that gets another number. The table's order begins with that number.
void Renumber(TKarteiTable& members, int from, int to);

// In rising order: those from least on that members have, in a field of the same name, but no
// record.
QStringList LostNumbers(TDataSet& members, TDataSet& table, int least);
