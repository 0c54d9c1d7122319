// Finds variants of courses in simple mode for imports. Caches them: if you change a variant in the
// table, change it here too.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

struct TVariante {
    int TbNr = 0;
    QString ImportVar = {}; // a long name is shortened when it is stored
    QList<int> Posten = {};

    bool operator==(const TVariante&) const = default;
};

bool EqualsIgnoreCase(const QString& a, const QString& b);

class TVarianten {
public:
    explicit TVarianten(TDataSet& bahnTeilDB) : bahnTeilDB_(bahnTeilDB) {}

    QList<TVariante>& Of(int bahnNr); // sorted by number
    // Returns for each variant of a file the number of the stored variant with the same name or
    // controls, or 0 if there is none. If the name is only a number, half of the controls are
    // enough. Each stored number is used only once, since runners refer to it.
    QList<int> FindStoredTbNrs(int bahnNr, const QList<TVariante>& varianten);
    // Returns the variants with this stored name, ignoring case.
    QList<int> FindTbNrsByName(int bahnNr, const QString& name);
    // Returns the name as the field stores it. A shortened name has a hash of the whole name, so
    // that it stays distinct.
    QString StoredName(const QString& name) const;

    // Older versions stored only the beginning of a long name. These functions find such names.
    QList<int> FindTbNrsByTruncatedName(int bahnNr, const QString& name);
    QString TruncatedName(const QString& name) const;

private:
    QList<int> FindTbNrsByStoredName(int bahnNr, const QString& stored);

    TDataSet& bahnTeilDB_;
    std::map<int, QList<TVariante>> known_;
};

// Gives variants of a new course their numbers from the former course, since runners refer to them.
// No class may use the new course yet.
void CopyVarianteNumbers(int bahnNr, int formerBahnNr, const TKarteiTable& bahnTeilDB);
