// What is missing or doesn't fit after an import, as the entries of its warnings.
#pragma once

#include "courses/import/ImportStaffeln.h"

#include <QStringList>

struct TVerteilungFindings {
    QStringList BahnNrFehlerList;  // courses that a class has, but that aren't there
    QStringList KatBahnFehltList;  // legs without a course: "H21/2"
    QStringList StartNrFehlerList; // runners without a combination that their course has: "101/2"
    QStringList WrongForkings;     // start numbers of other teams
    QStringList TeileWithoutPosten; // without controls: "1 Lang 2B"
};
TVerteilungFindings PruefeVerteilung(const TVerteilungTables& dbs, const TImportStaffeln& staffeln);

QStringList FindUndefinedPosten(const TBahnTables& dbs); // that a course has, but that aren't there
