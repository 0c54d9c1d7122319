// What follows by itself when an import gives teams other start numbers or classes:
//
//     TTeamFolgen folgen(staffeln, katDB);   // before the first line
//     … import the teams
//     folgen.Follow();                       // in a batch: maps stay with the numbers, starts and
//                                            // planned places fit the class
//     folgen.CheckCards();                   // behind it
#pragma once

#include "data/rules/Unstimmigkeiten.h"
#include "data/rules/courses/StartNrKombis.h"
#include "data/rules/times/LegResult.h"
#include "entries/rules/KatLaeufer.h"

class TTeamFolgen {
public:
    // Both outlive it.
    TTeamFolgen(TStaffelTables& staffeln, TKarteiTable& katDB, const TQVWKDaten& wk);

    void Follow();
    void CheckCards() const;
    // Teams with results that have another class now: "12  OLG Altdorf 1: H21 10:00:00 -> D21 …".
    QStringList KatWechsel(TDataSet& clubDB);
    // Teams that run another course in the class that they have now, so that their printed maps
    // don't count any more: "12  OLG Altdorf 1: H21 -> D21".
    QStringList AndereBahnen(TDataSet& clubDB);

private:
    TStaffelTables& staffeln_;
    TKarteiTable& katDB_;
    const QHash<int, TPlaetze> plaetze_;
    TStartNrKombis kombis_;
    const std::map<int, int> kats_; // by team, of those with results
    const TKatStartChange cards_;
    std::set<int> moved_; // of them, those that have another class
    const TWettkampfStand before_;
};
