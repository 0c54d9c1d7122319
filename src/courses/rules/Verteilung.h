// Storing combinations. Extra runners get that of their leg, unless they have one of their own.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/StaffelKombis.h"
#include "tables/engine/KarteiTable.h"

// He gets what his leg gets. An extra runner with another combination than the leg's own runner has
// one of his own, and keeps it as long as the leg's course has it.
bool FollowsLeg(const TLaeuferKombi& runner, const TLaeuferKombis& staffel, const TBahnDef& bahn);
// A text for each leg from the first on; runners of further legs get none. The table shows only the
// team's runners afterwards. It raises half way: call it inside a transaction.
void WriteKombis(TDataSet& teilnStDB, int stIdNr, const QStringList& texts,
                 const QList<TBahnDef>& legs);

// The teams of a class, in the order of their start numbers.
struct TKatStaffeln {
    QList<int> IdNrs;
    bool HasZielzeit = false; // any of them, on any leg
};
TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr);

// So many of the first ones have combinations, until those of the first one come again. 0 when it
// has none itself.
int AnzVorlagen(const TKarteiTable& teilnStDB, const QList<int>& staffeln);

// The first teams are templates, at least one; the others copy them in turn, unchecked. All are
// stored or, when it raises, none.
TVerluste KombisVorVerteilung(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                              int anzVorlagen,
                              const QList<TBahnDef>& legs); // those that would get another one
void VerteileKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln, int anzVorlagen,
                    const QList<TBahnDef>& legs);
