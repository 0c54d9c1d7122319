// Clubs and classes as other records and the lines of imports name them: by their number, which is
// their first field.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <optional>

using TInitRecord = void (*)(TDataSet& table); // gives a new one its defaults

QString PlaceholderName(int nr); // "IMP12", for one whose own name is missing or taken

// --- Those that a line of teams or runners names: made where they aren't there yet. What became of
// them is counted; one that can't be made refuses the line ---

// From the field first on the line has the club's number, Abk, Ort, Nat, ClubOrt and Region. None
// when it names no club.
std::optional<int> FindOrAppendClub(TKarteiTable& clubDB, TInitRecord initClub,
                                    const TImportLine& line, int first, TImportCounts& counts,
                                    IImportProtokoll& protokoll);
// append makes the class under that number and short name.
int FindOrAppendKat(TKarteiTable& katDB, int katNr, const QString& katKurz, const QString& katLang,
                    TImportCounts& counts,
                    const std::function<void(int katNr, const QString& katKurz)>& append);

// --- Their members ---

// They follow a club or class that gets another number. The table's order begins with that number.
void Renumber(TKarteiTable& members, int from, int to);

// In rising order: those from least on that members have, in a field of the same name, but no
// record.
QStringList NumbersWithoutRecord(TDataSet& members, TDataSet& table, int least);
