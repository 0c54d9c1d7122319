// Reads the courses, and which of them each class runs on its legs.
#pragma once

#include "tables/dataset/Dataset.h"

#include <QMap>
#include <QSet>

// BahnNr is 0 if the course doesn't exist.
struct TBahnDef {
    int BahnNr = 0;
    QString Bez = {};
    bool SimpleModus = false;
    int AnzTb = 0;
    int AnzVar = 0;
    // Parts in which all variants have the same controls, such as a common end. In these parts, a
    // team's runners may all have the same letter. Set by ComputeUnforkedTeile().
    QSet<int> UnforkedTeile = {};

    bool HasBez(const QString& bez) const { return Bez.compare(bez, Qt::CaseInsensitive) == 0; }
    bool HasSingleKombi() const { return AnzTb >= 1 && AnzVar == 1; }
};
using TBahnDefs = QMap<int, TBahnDef>; // by number
TBahnDefs ReadBahnDefs(TDataSet& bahnenDB);
// Call this before checking whether teams are forked correctly (Kombis.h).
void ComputeUnforkedTeile(TBahnDefs& bahnen, TDataSet& bahnTeilDB);

constexpr int KeineBahn = -1;

struct TKatBahnen {
    int KatNr = 0;
    QString KatKurz = {}, KatLang = {};
    // BahnNrs and Xtras have an entry for each leg of the class.
    QList<int> BahnNrs = {};
    QList<bool> Xtras = {}; // whether the leg may have extra runners

    int AnzL() const { return static_cast<int>(BahnNrs.size()); }
    int BahnNr(int leg) const { return BahnNrs.value(leg - 1, KeineBahn); }
    QList<int> LegNumbers() const; // 1, 2 …
    QList<int> LegsOn(int bahnNr) const;
    QList<TBahnDef> Bahnen(const TBahnDefs& all) const; // one for each leg
};
using TKatBahnenListe = QMap<int, TKatBahnen>; // by number
TKatBahnenListe ReadKatBahnen(TDataSet& katDB);
TKatBahnen GetKatBahnen(const TDataSet& katDB); // of the current record, also while it is edited

void FilterOrdinaryPosten(TDataSet& posBesDB); // without starts and marked routes

// Returns the name of a part, such as "2B", or "#2" in simple mode.
QString GetTeilText(const TDataSet& bahnTeilDB, bool simpleModus);
QString GetTeilText(int tbNr, const QString& var, bool simpleModus);
