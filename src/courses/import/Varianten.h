// The variants of the courses in simple mode, as imports search them. Those of a course are read
// when they are first asked for; who changes one in the table changes it here too.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

struct TVariante {
    int TbNr = 0;
    QString ImportVar = {}; // stored ones have a long name shortened
    QList<int> Posten = {};

    bool operator==(const TVariante&) const = default;
};

bool EqualsIgnoreCase(const QString& a, const QString& b); // whatever their case

class TVarianten {
public:
    explicit TVarianten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}

    QList<TVariante>& Of(int bahnNr); // by their numbers
    // The numbers that the variants of a file have here: those of the same name, or else of the
    // same controls. One that is only numbered there has most of its controls. 0 is a new one.
    // Runners hold these numbers, so no other variant may get them.
    QList<int> FindStoredNumbers(int bahnNr, const QList<TVariante>& varianten);
    // The numbers of those that are stored under that name, whatever its case.
    QList<int> FindByName(int bahnNr, const QString& name);
    // What the field holds of a long name depends on that name alone, and differs for any two: it
    // finds the variant again whatever other names there are by then.
    QString StoredName(const QString& name) const;

    // The same for competitions of a time when the field had only the beginning of a long name.
    QList<int> FindByTruncatedName(int bahnNr, const QString& name);
    QString TruncatedName(const QString& name) const;

private:
    QList<int> FindByStoredName(int bahnNr, const QString& stored);

    TDataSet& bahnTeilDB_;
    std::map<int, QList<TVariante>> known_;
};

// Runners hold the numbers of variants. So when a course that no class has yet comes in the place
// of one with the same variants, those get the numbers that they have there.
void CopyVarianteNumbers(int bahnNr, int former, const TKarteiTable& bahnTeilDB);
