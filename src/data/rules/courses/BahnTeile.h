// The part records of a course: one for each variant of each part. See BahnKombi.h.
#pragma once

#include "tables/engine/KarteiTable.h"

constexpr int MaxTeile = 10;     // of a course
constexpr int MaxVarianten = 10; // of a part; simple mode has no limit

inline QString VarName(int number) { // 1 is "A"
    return QChar('A' + number - 1);
}

void FilterBahnTeile(TDataSet& bahnTeilDB, int bahnNr); // as they are stored now
void AppendBahnTeil(TKarteiTable& bahnTeilDB, int bahnNr, int tbNr,
                    const QString& var); // and posts

// Whether a course with these numbers, which may be being edited, has such a part.
bool HasBahnTeil(const TDataSet& bahnenDB, int tbNr, const QString& var);

// Makes the part records of the course match the new numbers: at most 10 variants, or courses in
// simple mode without limit. The part table shows only them afterwards.
void MatchBahnTeile(const TDataSet& bahnenDB, TKarteiTable& bahnTeilDB, int anzTb, int anzVar);
