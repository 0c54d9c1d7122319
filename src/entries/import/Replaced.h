// What a list replaces or empties in the teams that are here, for the question before its import.
#pragma once

#include "data/rules/Verluste.h"
#include "entries/import/runners/RunnerPlaces.h"

#include <set>

class TReplaced {
public:
    TReplaced(TKarteiTable& teilnDB, TKarteiTable& teilnStDB);

    // None, and a start number below 1: the line doesn't say it. A team without a club has Null.
    void AddTeam(int team, int startNr, const QVariant& katNr,
                 const std::optional<QVariant>& clubNr, std::optional<bool> isAK);
    void AddRunners(int team, const std::vector<TRunnerFields>& runners); // all of them

    const TVerluste& Counts() const { return counts_; }

private:
    struct TTeam {
        QVariant KatNr, ClubNr;
        int StartNr = 0;
        bool IsAK = false;
        std::vector<TRunnerSigns> Runners;
        std::set<int> MietChips; // by LNr
    };
    QHash<int, TTeam> teams_;
    TVerluste counts_;
    TDataSet& teilnStDB_;
};
