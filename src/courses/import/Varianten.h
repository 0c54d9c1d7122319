// Finds stored variants of courses in simple mode, for imports. Of() caches them: if you change a
// variant in the table, also change it in the list that Of() returns.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

struct TVariante {
    int TbNr = 0;
    QString ImportVar = {}; // long names are stored shortened
    QList<int> Posten = {};

    bool operator==(const TVariante&) const = default;
};

bool EqualsIgnoreCase(const QString& a, const QString& b);

class TVarianten {
public:
    explicit TVarianten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}

    QList<TVariante>& Of(int bahnNr); // sorted by number
    // Returns for each variant of a file the number of the stored variant with the same name or
    // controls, or 0 if there is none. A name that is only a number may be a position in the file,
    // so half of the controls must be equal too. No two variants get the same number.
    QList<int> FindStoredTbNrs(int bahnNr, const QList<TVariante>& varianten);
    // Ignores case.
    QList<int> FindTbNrsByName(int bahnNr, const QString& name);
    // Returns the name as the field stores it: long names are shortened and get a hash.
    QString StoredName(const QString& name) const;

    // Older versions stored only the beginning of a long name. These functions find such names.
    QList<int> FindTbNrsByTruncatedName(int bahnNr, const QString& name);
    QString TruncatedName(const QString& name) const;

private:
    QList<int> FindTbNrsByStoredName(int bahnNr, const QString& stored);

    TDataSet& bahnTeilDB_;
    std::map<int, QList<TVariante>> known_;
};

// Gives a new course's variants the numbers that they had in the former course, since runners refer
// to these numbers. Call this before a class uses the new course.
void CopyVarianteNumbers(int bahnNr, int formerBahnNr, const TKarteiTable& bahnTeilDB);
