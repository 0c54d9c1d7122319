// Stores the runners' forkings. Extra runners without a forking get that of the leg's first
// runner.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/StaffelKombis.h"
#include "tables/engine/KarteiTable.h"

// Returns whether `runner` keeps his forking when the leg gets a new one: if it is valid on `bahn`
// and differs from that of the leg's first runner.
bool KeepsOwnKombi(const TLaeuferKombi& runner, const TLaeuferKombis& staffel,
                   const TBahnDef& bahn);
// Stores the forkings of teilnDB's current team: one text for each leg, from leg 1. Runners of
// further legs get none.
//
// - Call it inside a transaction, since it may throw halfway.
// - Leaves teilnStDB filtered to the team's runners.
// - If the runners of a leg have different forkings, a runner without a forking gets none, and
//   nothing changes once the leg has a result.
void WriteLegKombis(TDataSet& teilnStDB, const TDataSet& teilnDB, const QStringList& texts,
                    const QList<TBahnDef>& legs);

// The teams of a class, by bib number.
struct TKatStaffeln {
    QList<int> IdNrs;
    bool HasZielzeit = false; // a runner of the class has a finish time
};
TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr);

// Returns how many teams can serve as templates: those before a team that has no forkings, or the
// same ones as the first team.
int CountTemplateTeams(const TKarteiTable& teilnStDB, const QList<int>& staffeln);

// The first anzVorlagen teams, at least one, are templates. The other teams get the templates'
// forkings in turn, even invalid ones. StoreKombisFromTemplates() stores all or nothing.
TVerluste CountOverwrittenKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                                 int anzVorlagen, const QList<TBahnDef>& legs);
void StoreKombisFromTemplates(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                              int anzVorlagen, const QList<TBahnDef>& legs);
