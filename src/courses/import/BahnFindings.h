// What is missing or doesn't fit after an import, as the entries of its warnings.
#pragma once

#include "courses/import/BahnStand.h"
#include "courses/import/ImportStaffeln.h"

#include <QStringList>

struct TVerteilungFindings {
    QStringList BahnNrFehlerList;  // courses that a class has, but that aren't there
    QStringList KatBahnFehltList;  // legs without a course: "H21/2"
    QStringList StartNrFehlerList; // runners without a combination that their course has: "101/2"
    QStringList LeereTeile;        // without controls: "1 Lang 2B"
};
TVerteilungFindings PruefeVerteilung(const TVerteilungTables& dbs, const TImportStaffeln& staffeln);

// --- What printed maps may no longer show. gelesen is what the file had ---

using TLaeuferByKombi = std::map<QString, QStringList>; // "101/2" and "104/*2" of "Lang #2 B"

// Combinations that runners still have, although the file's courses no longer have one of their
// parts, and who runs them. Where the part is still there it is the old one.
TLaeuferByKombi FindAlteKombis(const TImportStaffeln& staffeln, const TBahnStand& now,
                               const TBahnTeile& gelesen);
// The same of runners who have other controls, if a variant of the file has their former ones, or
// none has the name of theirs any more. A control that was only moved names nobody, and where the
// leg has another course FindAndereBahnen tells it.
TLaeuferByKombi FindAndereKarten(const TImportStaffeln& staffeln, const TBahnStand& before,
                                 const TBahnStand& now, const TBahnTeile& gelesen);
// Who had another combination before.
TLaeuferByKombi FindNeueKombis(const TImportStaffeln& staffeln, const TBahnStand& before,
                               const TBahnStand& now);
// Legs that had another course before: "H21, Strecke 1: Lang -> Kurz".
QStringList FindAndereBahnen(const TBahnStand& before, const TBahnStand& now);

QStringList FindLostPosten(const TBahnTables& dbs); // that a course has, but that aren't there
