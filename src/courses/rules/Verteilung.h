// Stores the runners' combinations. Extra runners get the combination of their leg's first runner,
// unless they have one of their own.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/StaffelKombis.h"
#include "tables/engine/KarteiTable.h"

// Returns whether the runner gets the combination that is given to his leg. He keeps his own if it
// differs from that of the leg's first runner and the course has it.
bool SharesLegKombi(const TLaeuferKombi& runner, const TLaeuferKombis& staffel,
                    const TBahnDef& bahn);
// Stores the combinations of teilnDB's current team: one text for each leg, from leg 1. Runners of
// further legs get none.
//
// - Call it inside a transaction: if it throws, some runners are already written.
// - Leaves teilnStDB filtered to the team's runners.
// - If the runners of a leg have different combinations, those without one stay without. Once such
//   a leg has a result, none of its combinations change.
void WriteKombis(TDataSet& teilnStDB, const TDataSet& teilnDB, const QStringList& texts,
                 const QList<TBahnDef>& legs);

// The teams of a class, in the order of their start numbers.
struct TKatStaffeln {
    QList<int> IdNrs;
    bool HasZielzeit = false; // a runner of the class has a finish time
};
TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr);

// Returns how many of the first teams can serve as templates: those with combinations, up to the
// team that repeats the combinations of the first one. 0 if the first team has none.
int CountTemplateTeams(const TKarteiTable& teilnStDB, const QList<int>& staffeln);

// Uses the first anzVorlagen teams, at least one, as templates. The other teams copy their
// combinations in turn, unchecked. CopyTemplateKombis() stores all of them or, if it throws, none.
// CountOverwrittenKombis() counts the combinations that it would replace.
TVerluste CountOverwrittenKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                                 int anzVorlagen, const QList<TBahnDef>& legs);
void CopyTemplateKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln, int anzVorlagen,
                        const QList<TBahnDef>& legs);
