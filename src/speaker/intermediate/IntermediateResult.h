// The intermediate result of a class and leg: its teams with their times and places at some radio
// controls and after the leg. It is made of a TRace and needs no table.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"
#include "speaker/intermediate/RadioColumns.h"

#include <optional>

struct TIntermediateOptions {
    bool OnlyOK = false; // no team with a result code, and none out of competition
    bool WithNAng = true;
    bool NotstartAmEnde = false;
    std::optional<int> LastPlace; // the list ends behind those who share it
};

struct TIntermediateRow {
    int StIdNr = -1;
    int IdNr = -1; // of the leg's runner
    int Start = Zeit::Keine;
    bool AK = false;
    bool ImNotstart = false; // and therefore ranked behind the others, as in the list of results
    TErgWert Gesamt;

    struct TControl {
        int Punch = Zeit::Keine;
        TErgWert KatZeit; // what the class's clock showed then
    };
    std::vector<TControl> Controls; // one for each column

    const TErgWert& Column(int index) const { // 0 is the total
        return index == 0 ? Gesamt : Controls.at(index - 1).KatZeit;
    }
};

struct TIntermediateResult {
    int LNr = 0;
    TRadioColumns Columns;
    int AnzInKat = 0; // teams that have a runner for the leg
    int AnzShown = 0; // rows before LastPlace ended the list
    // By the column that ranks. Behind the first AnzRanked come those who have no time there, the
    // one who is ahead first, and then result codes and who runs out of competition.
    std::vector<TIntermediateRow> Rows;
    int AnzRanked = 0;
};

TIntermediateResult ComputeIntermediateResult(const TRace& race, const TRaceKat& kat, int lNr,
                                              const TRadioColumns& columns,
                                              const TIntermediateOptions& options);
