// Whom the runners of a list mean in their team. Lists and people change the order of the legs, so
// a list finds the person and not the record.
#pragma once

#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "entries/import/TeamImport.h"

#include <map>
#include <span>

// What a list or our tables tell of a runner.
struct TRunnerSigns : TLaeufer {
    explicit TRunnerSigns(const TRunnerFields& runner);
    explicit TRunnerSigns(const std::function<QVariant(int field)>& value); // those of Fields
    static const QStringList Fields;

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool IsNobody() const { return Key.isEmpty(); }

    int LNr;
    QString DBIdNr, IOFIdNr;
    QString Key; // his name as it is compared
};

// By name, id or a part of the name.
bool MayBeSame(const TRunnerSigns& a, const TRunnerSigns& b);

// Who counts on a leg with extra runners has two records there.
std::vector<TRunnerSigns> WithoutSecondRecords(const std::vector<TRunnerSigns>& here);

// On legs that several run: gives the runners of a team's line the places of those whom they mean.
// People change their records there, as soon as another one counts for the team
// (data/rules/Strecken.h). First come all whom name, card, id or a part of the name tells, and then
// the others by the places that the list gives them, on those that are left. Who counts for the
// team is found in the leg's own record.
void KeepPlaces(std::span<TRunnerFields> runners, std::vector<TRunnerSigns> here);

// The same for the whole team.
struct TTeamPlaces {
    struct TPlace {
        int LNr = 0;     // of the record that is his now, whoever stands there; 0: none is left
        int Former = -1; // which one of the last line he is; -1: the list didn't have him
    };
    std::vector<TPlace> Runners; // one for each of the line
    // The list has them on other legs than the last time, or there was none.
    bool HasNewOrder = true;
};

// Who is here is found by his full name or id, on any leg. For anybody else the last line tells
// whose place he means: his own, or that of somebody whom the list doesn't have any more. It is
// that one's record, wherever it stands now. Without a last line he gets what the others leave.
// Corrected names are known by their legs: stoodOn has, by LNr, where the runners were before
// TakeLegsOfList.
TTeamPlaces FindPlaces(std::span<const TRunnerFields> runners,
                       const std::vector<TRunnerFields>* former,
                       const std::vector<TRunnerSigns>& here,
                       const std::map<int, int>& stoodOn = {});

// Puts them on the legs of the list: returns which records change their runners, pair after pair.
// An extra runner's record may have to be made for that.
std::vector<std::pair<int, int>> TakeLegsOfList(std::span<const TRunnerFields> runners,
                                                const std::vector<TRunnerSigns>& here,
                                                TTeamPlaces& places);
