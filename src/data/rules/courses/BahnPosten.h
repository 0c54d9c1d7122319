// The controls of courses: their codes in running order, without the start. BahnKombi.h explains
// parts, forkings and simple mode.
#pragma once

#include "tables/dataset/Dataset.h"

#include <functional>

constexpr int MaxTeilPosten = 64; // per part

// Ignores letter case.
bool LocateBahnTeil(TDataSet& bahnTeilDB, int bahnNr, int tbNr, const QString& var);

QList<int> ReadQVBahnPostenFromDB(const TDataSet& bahnTeilDB);
// Sets the controls of the edited part. Drops controls after the first MaxTeilPosten.
void SetQVBahnPosten(TDataSet& bahnTeilDB, const QList<int>& posten);
// Sets the controls of the current part, and posts it. If that fails, cancels the edit and throws.
void WriteQVBahnPostenToDB(TDataSet& bahnTeilDB, const QList<int>& posten);

// Returns the parts that a runner runs, with their variants. In simple mode, this is only the part
// `simpleTbNr`; otherwise pass -1. `kombi` only matters on a forked course. If the course has no
// such part or forking, the list is empty.
using TKombiTeile = QList<std::pair<int, QString>>;
TKombiTeile TeileOfKombi(int bahnNr, const QString& kombi, int simpleTbNr, TDataSet& bahnTeilDB);
// The structure of a course that was already read, for TeileOfKombi().
struct TBahnStructure {
    std::function<bool(int tbNr, const QString& var)> HasTeil;
    std::function<bool()> IsSimpleModus;
};
TKombiTeile TeileOfKombi(const QString& kombi, int simpleTbNr, const TBahnStructure& bahn);

// A control that comes twice in a row is listed once.
QList<int> BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                                TDataSet& bahnTeilDB);
