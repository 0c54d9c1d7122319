// Whom the runners of a list mean in their team. Lists and people change the order of the legs, so
// a list finds the person and not the record.
#pragma once

#include "entries/import/TeamImport.h"
#include "entries/rules/Runners.h"

#include <map>
#include <span>

// With his name as the table would store it.
TRunnerSigns SignsOf(const TRunnerFields& runner, const TDataSet& teilnStDB);
std::vector<TRunnerSigns> SignsOf(std::span<const TRunnerFields> runners,
                                  const TDataSet& teilnStDB);

// Whose places the runners of a list get.
struct TTeamPlaces {
    struct TPlace {
        int LNr = 0;     // of the record that is his now, whoever stands there; 0: none is left
        int Former = -1; // which one of the last line he is; -1: the list didn't have him
    };
    std::vector<TPlace> Runners; // one for each of the line
    // The list has them on other legs than the last time, or there was none.
    bool HasNewOrder = true;
};

// Pairs list and last line, last line and records, and then list and records, each time the surest
// first (Compare). Who isn't known here gets the place that the last line tells: his own, or that
// of somebody whom the list doesn't have any more, wherever it stands now. Then come alike names,
// and last what the others leave. stoodOn has, by LNr, where the runners were before
// TakeLegsOfList.
TTeamPlaces FindPlaces(const std::vector<TRunnerSigns>& list,
                       const std::optional<std::vector<TRunnerSigns>>& former,
                       const std::vector<TRunnerSigns>& here,
                       const std::map<int, int>& stoodOn = {});

// Puts them on the legs of the list: returns which records change their runners, pair after pair.
// An extra runner's record may have to be made for that.
std::vector<std::pair<int, int>> TakeLegsOfList(const std::vector<TRunnerSigns>& list,
                                                const std::vector<TRunnerSigns>& here,
                                                TTeamPlaces& places);
