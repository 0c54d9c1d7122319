// The controls of courses, as their codes in running order and without the start. See BahnKombi.h
// for parts and combinations.
#pragma once

#include "tables/dataset/Dataset.h"

#include <functional>

constexpr int MaxTeilPosten = 64; // of a part

// Letter case doesn't count: so the index of the table serves the search.
bool LocateBahnTeil(TDataSet& bahnTeilDB, int bahnNr, int tbNr, const QString& var);

// Of the part that the table stands on.
QList<int> ReadQVBahnPostenFromDB(const TDataSet& bahnTeilDB);
// As many as fit, into the part that is being edited.
void SetQVBahnPosten(TDataSet& bahnTeilDB, const QList<int>& posten);
// Edits and posts it too. A failure cancels its edit and is raised.
void WriteQVBahnPostenToDB(TDataSet& bahnTeilDB, const QList<int>& posten);

// The parts that a runner runs, with their variants: his own in simple mode, or with simpleTbNr -1
// those of his combination. None when the course hasn't that very one. A course without forks is
// everybody's, whatever he has from a former course or class.
using TKombiTeile = QList<std::pair<int, QString>>;
TKombiTeile TeileOfKombi(int bahnNr, const QString& kombi, int simpleTbNr, TDataSet& bahnTeilDB);
// The same of a course that was read before.
struct TBahnStructure {
    std::function<bool(int tbNr, const QString& var)> HasTeil;
    std::function<bool()> IsSimpleModus;
};
TKombiTeile TeileOfKombi(const QString& kombi, int simpleTbNr, const TBahnStructure& bahn);

// The controls of these parts. One that stands there twice in a row, as where two parts meet, is
// punched once.
QList<int> BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                                TDataSet& bahnTeilDB);
