// Finds the variants of courses in simple mode for imports. The variants of a course are read at
// the first access and cached. If you change a variant in the table, change it here too.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

struct TVariante {
    int TbNr = 0;
    QString ImportVar = {}; // shortened if it is stored and was too long
    QList<int> Posten = {};

    bool operator==(const TVariante&) const = default;
};

bool EqualsIgnoreCase(const QString& a, const QString& b);

class TVarianten {
public:
    explicit TVarianten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}

    QList<TVariante>& Of(int bahnNr); // sorted by number
    // Returns the stored number of each variant of the file, or 0 if it is new. Looks for the same
    // name or the same controls. A variant that has only a number as its name also matches if it
    // has kept most of its controls. Runners refer to these numbers, so each goes to one variant
    // only.
    QList<int> FindStoredNumbers(int bahnNr, const QList<TVariante>& varianten);
    // Returns the numbers of the variants with this stored name, ignoring case.
    QList<int> FindByName(int bahnNr, const QString& name);
    // Returns the name in the form in which the field stores it. A long name is shortened, with a
    // suffix computed from the whole name. So the same name always gives the same result, and
    // different names give different ones.
    QString StoredName(const QString& name) const;

    // Older versions stored only the beginning of a long name. These functions find such names.
    QList<int> FindByTruncatedName(int bahnNr, const QString& name);
    QString TruncatedName(const QString& name) const;

private:
    QList<int> FindByStoredName(int bahnNr, const QString& stored);

    TDataSet& bahnTeilDB_;
    std::map<int, QList<TVariante>> known_;
};

// Gives the variants of a new course the numbers that the same variants have in the former course,
// since runners refer to these numbers. No class may use the new course yet.
void CopyVarianteNumbers(int bahnNr, int former, const TKarteiTable& bahnTeilDB);
