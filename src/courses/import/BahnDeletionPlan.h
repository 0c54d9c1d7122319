// What goes when courses are imported anew. What still has users stays: a course that teams run,
// unless their distribution is deleted with it, and a control of such a course or of a radio
// control. Radio controls belong to their classes, and all of them stay.
#pragma once

#include "courses/import/BahnTables.h"

struct TBahnDeletionPlan {
    // Reads the tables. Nobody may change them before Delete.
    TBahnDeletionPlan(const TBahnTables& dbs, bool withPosten, bool withVerteilung);

    QList<int> BahnNrs, CodeNrs;
    QStringList BahnTexts;  // of the courses: "3 Lang"
    QStringList KeptBahnen; // the same of those that stay
    int LostKombiCount = 0; // runners who lose theirs

private:
    void CollectDeletableBahnen(const TBahnTables& dbs, bool withVerteilung);
    void CollectDeletablePosten(const TBahnTables& dbs);
};

// Classes lose them too.
void DeleteBahnen(const TBahnTables& dbs, const QList<int>& bahnNrs);
void DeletePosten(const TBahnTables& dbs, const QList<int>& codeNrs);
// Behind the import: what replaces those of them that haven't come again. "31 -> 131"
QStringList DeleteReservePosten(const TBahnTables& dbs, const QList<int>& codeNrs);
