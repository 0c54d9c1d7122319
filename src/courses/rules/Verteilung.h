// Stores the runners' forkings.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/StaffelKombis.h"
#include "tables/engine/KarteiTable.h"

// Returns whether `runner` keeps his forking when the leg gets a new one. He does if his forking is
// valid on `bahn` and differs from the forking of the leg's first runner.
bool KeepsOwnKombi(const TLaeuferKombi& runner, const TLaeuferKombis& staffel,
                   const TBahnDef& bahn);
// Stores the forkings of teilnDB's current team. `texts` has a forking for each leg, from leg 1.
// Each runner gets the forking of his leg, with these exceptions:
//
// - If KeepsOwnKombi() returns true for a runner, his forking doesn't change.
// - If the runners of a leg have different forkings, a runner without a forking gets none.
// - If the runners of a leg have different forkings and the leg has a result, none of these
//   forkings changes.
//
// Call this inside a transaction, since it may throw halfway. Leaves teilnStDB filtered to the
// team's runners.
void WriteLegKombis(TDataSet& teilnStDB, const TDataSet& teilnDB, const QStringList& texts,
                    const QList<TBahnDef>& legs);

// The teams of a class, by bib number.
struct TKatStaffeln {
    QList<int> IdNrs;
    bool HasZielzeit = false; // a runner of the class has a finish time
};
TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr);

// Returns how many teams, from the first one on, can serve as templates. Stops at a team that has
// no forkings, or the same forkings as the first team.
int CountTemplateTeams(const TKarteiTable& teilnStDB, const QList<int>& staffeln);

// Counts the forkings that StoreKombisFromTemplates() would overwrite.
TVerluste CountOverwrittenKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                                 int anzVorlagen, const QList<TBahnDef>& legs);
// Copies the forkings of the first anzVorlagen teams (at least one) to the other teams, in turn.
// Copies invalid forkings too. If this throws, nothing has changed.
void StoreKombisFromTemplates(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                              int anzVorlagen, const QList<TBahnDef>& legs);
