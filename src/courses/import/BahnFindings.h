// What is missing or doesn't fit after an import, as the entries of its warnings.
#pragma once

#include "courses/import/BahnTables.h"

#include <QStringList>

#include <set>

using TBahnTeile = std::set<std::tuple<int, int, QString>>; // course, part and variant

struct TVerteilungFindings {
    QStringList BahnNrFehlerList;  // courses that a class has, but that aren't there
    QStringList KatBahnFehltList;  // legs without a course: "H21/2"
    QStringList StartNrFehlerList; // runners without a combination that their course has: "101/2"
    QStringList LeereTeile;        // without controls: "1 Lang 2B"
};
TVerteilungFindings PruefeVerteilung(const TVerteilungTables& dbs);

// Combinations that runners still have, although the file's courses no longer have one of their
// parts, and who runs them: "Lang #2 B: 101/2, 104/1". Where the part is still there it is the old
// one. gelesen is what the file had.
QStringList FindAlteKombis(const TVerteilungTables& dbs, const TBahnTeile& gelesen);

QStringList FindLostPosten(const TBahnTables& dbs); // that a course has, but that aren't there
