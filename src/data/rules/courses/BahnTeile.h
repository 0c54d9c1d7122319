// The part records of a course: one for each variant of each part. See BahnKombi.h.
#pragma once

#include "tables/engine/KarteiTable.h"

constexpr int MaxTeile = 10;     // of a course
constexpr int MaxVarianten = 10; // of a part; simple mode has no limit

inline QString VarName(int number) { // 1 is "A"
    return QChar('A' + number - 1);
}

void FilterBahnTeile(TDataSet& bahnTeilDB, int bahnNr); // refreshes the table too
void AppendBahnTeil(TKarteiTable& bahnTeilDB, int bahnNr, int tbNr,
                    const QString& var); // posts the record

// Returns whether the course has this part and variant, by its fields AnzTb and AnzVar. bahnenDB
// may be in edit state.
bool HasBahnTeil(const TDataSet& bahnenDB, int tbNr, const QString& var);

// Creates and deletes the course's part records to match the given numbers of parts and variants.
// There are at most 10 variants, except in simple mode. Afterwards bahnTeilDB only shows the parts
// of this course.
void FilterAndAdjustBahnTeile(const TDataSet& bahnenDB, TKarteiTable& bahnTeilDB, int anzTb,
                              int anzVar);
