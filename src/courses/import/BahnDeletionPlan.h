// Plans which courses and controls are deleted before an import. Used courses and their controls
// stay, unless the distribution is deleted too. Controls with a radio control always stay.
#pragma once

#include "courses/import/BahnTables.h"

struct TBahnDeletionPlan {
    // The tables must not change until the planned records are deleted.
    TBahnDeletionPlan(const TBahnTables& dbs, bool deletesPosten, bool deletesVerteilung);

    QList<int> BahnNrs, CodeNrs;
    QStringList BahnTexts;  // "3 Lang", of the deleted courses
    QStringList KeptBahnen; // courses that stay because they are used
    int LostKombiCount = 0; // runners who lose their forking

private:
    void CollectDeletableBahnen(const TBahnTables& dbs, bool deletesVerteilung);
    void CollectDeletablePosten(const TBahnTables& dbs);
};

// Deletes the courses, and removes them from the legs of the classes.
void DeleteBahnen(const TBahnTables& dbs, const QList<int>& bahnNrs);
void DeletePosten(const TBahnTables& dbs, const QList<int>& codeNrs);
// After the import, removes the spare controls assigned to deletedCodeNrs. If the import has added
// a control again, keeps its spare controls. Returns the removed pairs: "31 -> 131".
QStringList DeleteOrphanedReservePosten(const TBahnTables& dbs, const QList<int>& deletedCodeNrs);
