// Storing combinations. Who runs beside the first one of a leg gets his, unless he has one of his
// own.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/StaffelKombis.h"
#include "tables/engine/KarteiTable.h"

// He gets what his leg gets. Who has another combination than the first one of the leg has one of
// his own, and keeps it as long as the leg's course has it.
bool SharesLegKombi(const TLaeuferKombi& runner, const TLaeuferKombis& staffel,
                    const TBahnDef& bahn);
// For the team that teilnDB stands on: a text for each leg from the first on; runners of further
// legs get none. The table shows only the team's runners afterwards. It raises half way: call it
// inside a transaction. Where the maps of a leg differ, who has none stays without, and once it is
// run nobody's changes.
void WriteKombis(TDataSet& teilnStDB, const TDataSet& teilnDB, const QStringList& texts,
                 const QList<TBahnDef>& legs);

// The teams of a class, in the order of their start numbers.
struct TKatStaffeln {
    QList<int> IdNrs;
    bool HasZielzeit = false; // any of them, on any leg
};
TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr);

// So many of the first ones have combinations, until those of the first one come again. 0 when it
// has none itself.
int CountTemplateTeams(const TKarteiTable& teilnStDB, const QList<int>& staffeln);

// The first teams are templates, at least one; the others copy them in turn, unchecked. All are
// stored or, when it raises, none.
TVerluste CountOverwrittenKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                                 int anzVorlagen,
                                 const QList<TBahnDef>& legs); // those that would get another one
void CopyTemplateKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln, int anzVorlagen,
                        const QList<TBahnDef>& legs);
