// Computes the intermediate result of a class and leg: the times and places of its teams at some
// radio controls and after the leg.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"
#include "speaker/intermediate/RadioColumns.h"

#include <optional>

struct TIntermediateOptions {
    bool OnlyOK = false; // omits teams with a result code or out of competition
    bool WithNAng = true;
    bool NotstartAmEnde = false;
    std::optional<int> LastPlace; // the last one listed, with all teams that share it
};

struct TIntermediateRow {
    int StIdNr = -1;
    int IdNr = -1; // runner of the leg
    int Start = Zeit::Keine;
    bool AK = false;
    bool ImNotstart = false; // ranked behind the others because of a mass restart
    TErgWert Gesamt;

    struct TControl {
        int Punch = Zeit::Keine;
        TErgWert KatZeit; // from the start of the class to the punch
    };
    std::vector<TControl> Controls; // one for each column

    const TErgWert& Column(int index) const { // 0: the total
        return index == 0 ? Gesamt : Controls.at(index - 1).KatZeit;
    }
};

struct TIntermediateResult {
    int LNr = 0;
    TRadioColumns Columns;
    int AnzInKat = 0; // teams that have a runner for the leg
    int AnzShown = 0; // rows that the list would have without LastPlace
    // Sorted in this order: the AnzRanked teams with a place in the ranking column, running teams
    // (the leading team first), teams with a result code or out of competition.
    std::vector<TIntermediateRow> Rows;
    int AnzRanked = 0;
};

TIntermediateResult ComputeIntermediateResult(const TRace& race, const TRaceKat& kat, int lNr,
                                              const TRadioColumns& columns,
                                              const TIntermediateOptions& options);
