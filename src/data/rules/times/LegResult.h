// Stores a runner's finish or result code in the team:
//
//     StoreRunnerResult(teilnDB, teilnStDB, katDB, {.Ziel = ziel, .NCKen = 0});
//
// The finish of a leg is also stored as the start of the next leg. If the finish is Zeit::Keine,
// both times are deleted. The start doesn't change if the next leg has a chasing start, or if its
// runner is marked for the mass restart.
//
// Storing a finish removes the result code "N Ang" (not started) from the leg, and from later legs
// that waited for this runner. Storing "N Ang" doesn't delete the finish. The finish counts again
// when the code is removed.
//
// The team must be teilnDB's current record. katDB moves to the team's class.
#pragma once

#include "data/race/RaceLegs.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <map>
#include <optional>
#include <set>

// A new result. Missing values stay as they are stored.
struct TLegResult {
    std::optional<int> Ziel = {};
    std::optional<int> NCKen = {};
    bool IsHandover = true; // if false, the next leg's stored start stays
};

// Returns whether the leg has a finish or a result code.
bool HasResult(const TDataSet& teilnDB, int lNr);

// Returns the stored result of teilnStDB's current runner. Includes a finish that doesn't count
// because of the result code "N Ang" (not started).
TRaceZeit StoredResult(const TDataSet& teilnDB, const TDataSet& teilnStDB);
// Returns what a runner's result will be if `result` is stored over the present result `stored`.
TRaceZeit MergeResult(const TRaceZeit& stored, const TLegResult& result);

// Cuts a measured time to the precision of the format. The times in team records have the
// competition's WKCalcZeitFormat.
int CutZeit(int zeit, TWKZeitFormat calcFormat);

// Sets the result of leg lNr (1 to 10), and the starts and result codes of later legs that depend
// on it. Doesn't post the team: if a value changes, the team stays in edit state.
void SetResultAndUpdateLaterLegs(TDataSet& teilnDB, TDataSet& katDB, int lNr,
                                 const TLegResult& result);

// Returns the legs after lNr that can't start before the finish of leg lNr, up to the next mass
// restart, chasing start or leg with a result.
std::vector<int> LegsWaitingFor(TDataSet& teilnDB, TDataSet& katDB, int lNr);

// Stores the result of teilnStDB's current runner: in the team's record if he counts for the team,
// and in his own record if he is an extra runner.
//
// On a leg with extra runners, the result can change who counts for the team. So call
// PromoteBestRunner() afterwards, or StoreResultAndPromoteBest() instead (XtraWertung.h).
//
// The result is committed at once, or with the caller's transaction over Teiln and TeilnSt. If the
// function throws, nothing has changed.
void StoreRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TLegResult& result);

// Call one of these functions after changing the starts, classes or forkings of teams. Once the
// change is committed, the teams' cards are checked again, and the user sees the changed results.
void RecheckKatCardsAfterCommit(const TKarteiTable& katDB); // all teams of the current class
void RecheckTeamCardsAfterCommit(TKarteiDatabase& database, const std::set<int>& teams);
// Runs the command "Code-Kontrolle" for the teams. Set at program start.
extern std::function<void(const std::set<int>& teams)> OnRecheckCards;
