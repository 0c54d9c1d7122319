// Stores a runner's finish or result code in the team. All sources use these functions: read cards,
// the time taking, radio controls and the keyboard.
//
//     WriteRunnerResult(teilnDB, teilnStDB, katDB, {.Ziel = ziel, .NCKen = 0});
//
// The finish of a leg is the handover, so it is stored as the start of the next leg too. Deleting
// the finish (Zeit::Keine) deletes that start. The start doesn't change if the next leg is a
// restart, or if its runner is marked for the mass start. Leg 10 has no next leg.
//
// A runner with a finish has started. So a finish without a result code removes the code "N Ang"
// (not started). Later legs that waited for this runner lose "N Ang" too. Setting "N Ang" doesn't
// delete a stored finish. The finish doesn't count as a time or handover then, but counts again
// once the code is removed.
//
// teilnDB must be on the team, and katDB moves to its class. If a function fails, it throws and
// shows no message.
#pragma once

#include "data/race/RaceLegs.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <map>
#include <optional>
#include <set>

// A new result. A value that isn't given stays as it is stored.
struct TLegResult {
    std::optional<int> Ziel = {};
    std::optional<int> NCKen = {};
    bool IsHandover = true; // false: nobody starts at this finish, and the next start stays
};

// Returns whether the leg has a finish or a result code. Then nobody will run it any more.
bool HasResult(const TDataSet& teilnDB, int lNr);

// Returns the stored result of teilnStDB's current runner. Includes the finish even if "N Ang"
// keeps it from counting.
TRaceZeit StoredResult(const TDataSet& teilnDB, const TDataSet& teilnStDB);
// Returns the result that a runner with the result `stored` has after `result` is stored.
TRaceZeit MergeResult(const TRaceZeit& stored, const TLegResult& result);

// Cuts a taken time to the precision with which teams store it, the competition's WKCalcZeitFormat.
int CutZeit(int zeit, TWKZeitFormat calcFormat);

// Sets the result of leg 1 to 10 without posting it, for callers that change more fields of the
// team. If anything differs, the team is in edit state afterwards.
void SetLegResult(TDataSet& teilnDB, TDataSet& katDB, int lNr, const TLegResult& result);

// Returns the later legs that can't start without the finish of this one. They end before a mass
// start or restart, and before a leg whose runner has finished or given up. teilnDB must be on the
// team, and katDB moves to its class.
std::vector<int> LegsWaitingFor(TDataSet& teilnDB, TDataSet& katDB, int lNr);

// Stores the result of teilnStDB's current runner. The result of a leg's own runner is stored in
// the team's record, and that of an extra runner in the runner's record. A runner who has both
// records (Strecken.h) gets it in both.
//
// If the class allows extra runners on the leg, another runner may count for the team afterwards.
// So callers that store nothing else call StoreResultAndPromoteBest() (XtraWertung.h) instead.
//
// The result is committed at once, or with the caller's transaction over Teiln and TeilnSt. If the
// function throws, nothing has changed. It keeps what other PCs have changed in the team. Both
// tables are in browse state afterwards and show the new values.
void WriteRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TLegResult& result);

// Call these functions after changing starts, classes or combinations of teams. Once the change is
// committed, the cards that were read before are checked again. The user sees the runners whose
// result has changed.
//
//     transaction.Commit();
//     RecheckCardsOfKat(katDB);
void RecheckCardsOfKat(const TKarteiTable& katDB); // all teams of the current class
void RecheckCardsOfTeams(TKarteiDatabase& database, const std::set<int>& teams);
// Set at program start. Runs the command "Code-Kontrolle" for the teams.
extern std::function<void(const std::set<int>& teams)> OnRecheckCards;
