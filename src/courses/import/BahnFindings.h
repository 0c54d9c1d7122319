// Collects what is missing or inconsistent after an import, for its warnings.
#pragma once

#include "courses/import/ImportStaffeln.h"

#include <QStringList>

struct TVerteilungFindings {
    QStringList BahnNrFehlerList;   // missing courses that a class refers to
    QStringList KatBahnFehltList;   // legs without a course: "H21/2"
    QStringList StartNrFehlerList;  // runners without a valid forking: "101/2"
    QStringList WrongForkings;      // bib numbers of teams with a wrong forking
    QStringList TeileWithoutPosten; // parts without controls: "1 Lang 2B"
};
TVerteilungFindings PruefeVerteilung(const TVerteilungTables& dbs, const TImportStaffeln& staffeln);

QStringList FindUndefinedPosten(const TBahnTables& dbs); // controls of courses that aren't defined
