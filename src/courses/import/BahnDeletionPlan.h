// Plans which courses and controls are deleted before courses are imported anew. Courses that teams
// run stay, unless the distribution is deleted too. Controls of these courses and controls with a
// radio control stay. Radio controls themselves are never deleted.
#pragma once

#include "courses/import/BahnTables.h"

struct TBahnDeletionPlan {
    // Reads the tables. They must not change before the planned records are deleted.
    TBahnDeletionPlan(const TBahnTables& dbs, bool withPosten, bool withVerteilung);

    QList<int> BahnNrs, CodeNrs;
    QStringList BahnTexts;  // "3 Lang", for each course that is deleted
    QStringList KeptBahnen; // "3 Lang", for each course that stays because it is used
    int LostKombiCount = 0; // runners who lose their combination

private:
    void CollectDeletableBahnen(const TBahnTables& dbs, bool withVerteilung);
    void CollectDeletablePosten(const TBahnTables& dbs);
};

// Also removes the courses from the legs of the classes.
void DeleteBahnen(const TBahnTables& dbs, const QList<int>& bahnNrs);
void DeletePosten(const TBahnTables& dbs, const QList<int>& codeNrs);
// Call it after the import. Deletes the replacement controls of the given controls, unless the
// import has added these controls again. Returns the deleted pairs: "31 -> 131".
QStringList DeleteReservePosten(const TBahnTables& dbs, const QList<int>& codeNrs);
