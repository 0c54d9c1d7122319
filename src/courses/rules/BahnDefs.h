// Courses, and the courses of classes, read in one pass for rules and lists that join in memory.
#pragma once

#include "tables/dataset/Dataset.h"

#include <QMap>
#include <QSet>

// One that isn't there has the number 0 and no parts.
struct TBahnDef {
    int BahnNr = 0;
    QString Bez = {};
    bool SimpleModus = false;
    int AnzTb = 0;
    int AnzVar = 0;
    // Those that all variants have alike, such as a common end: it doesn't matter there who has
    // which letter. See ComputeCommonTeile.
    QSet<int> CommonTeile = {};

    bool HasBez(const QString& bez) const { return Bez.compare(bez, Qt::CaseInsensitive) == 0; }
    // It needs no distribution: everybody runs the same.
    bool HasSingleKombi() const { return AnzTb >= 1 && AnzVar == 1; }
};
using TBahnDefs = QMap<int, TBahnDef>; // by number
TBahnDefs ReadBahnDefs(TDataSet& bahnenDB);
void ComputeCommonTeile(TBahnDefs& bahnen, TDataSet& bahnTeilDB); // for the rules of forking

constexpr int KeineBahn = -1;

struct TKatBahnen {
    int KatNr = 0;
    QString KatKurz = {}, KatLang = {};
    // Both have an entry for each leg that the class has.
    QList<int> BahnNrs = {};
    QList<bool> Xtras = {}; // extra runners are allowed

    int AnzL() const { return static_cast<int>(BahnNrs.size()); }
    int BahnNr(int leg) const { return BahnNrs.value(leg - 1, KeineBahn); }
    QList<int> Legs() const; // 1, 2 …
    QList<int> LegsOn(int bahnNr) const;
    QList<TBahnDef> Bahnen(const TBahnDefs& all) const; // of each leg
};
using TKatBahnenListe = QMap<int, TKatBahnen>; // by number
TKatBahnenListe ReadKatBahnen(TDataSet& katDB);
TKatBahnen GetKatBahnen(const TDataSet& katDB); // of the active record, also while it is edited

void FilterOrdinaryPosten(TDataSet& posBesDB); // without starts and marked routes

// "2B", and "#2" in simple mode, of the part that the table stands on.
QString GetTeilText(const TDataSet& bahnTeilDB, bool simpleModus);
QString GetTeilText(int tbNr, const QString& var, bool simpleModus);
