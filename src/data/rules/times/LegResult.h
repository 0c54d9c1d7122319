// The one way in which a finish or a result code gets to a team, whatever its source: a read card,
// the time taking, a radio control, the keyboard.
//
//     WriteRunnerResult(teilnDB, teilnStDB, katDB, {.Ziel = ziel, .NCKen = 0});
//
// The finish of a leg is the handover: it is the start of the next leg too, and taking it back
// (Zeit::Keine) takes that start back. Leg 10 has no next one, a restart leg keeps its calculated
// start, and a runner who is marked for the mass start stays so.
//
// Who gets a finish has started: without another code it takes "N Ang" back. With that of a leg
// goes that of the legs behind it that waited for him. "N Ang" deletes no finish: it doesn't count
// beside it, neither as a time nor as a handover, and counts again without it.
//
// teilnDB stands on the team and katDB is moved to its class. Failures are raised; no box is shown.
#pragma once

#include "data/race/RaceLegs.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <map>
#include <optional>
#include <set>

// What isn't given stays as it is stored.
struct TLegResult {
    std::optional<int> Ziel = {};
    std::optional<int> NCKen = {};
    bool IsHandover = true; // false: nobody runs after him, and the next start stays in any case
};

// A leg of that team has a finish or a result code: somebody has run it, or never will.
bool HasResult(const TDataSet& teilnDB, int lNr);

// Of the runner that teilnStDB stands on: as it is stored, also beside "N Ang".
TRaceZeit StoredResult(const TDataSet& teilnDB, const TDataSet& teilnStDB);
// What somebody with that result has then.
TRaceZeit MergeResult(const TRaceZeit& stored, const TLegResult& result);

// A taken time as it is stored for a team: cut to the competition's WKCalcZeitFormat.
int CutZeit(int zeit, TWKZeitFormat calcFormat);

// For leg 1 to 10. It only sets the fields, for a caller who changes more of the team and posts it;
// the team is in edit state afterwards if anything differs.
void SetLegResult(TDataSet& teilnDB, TDataSet& katDB, int lNr, const TLegResult& result);

// The later legs that can't start without that one: up to a mass start or restart, or somebody who
// has run or has given up. katDB is moved to the class of the team that teilnDB stands on.
std::vector<int> LegsWaitingFor(TDataSet& teilnDB, TDataSet& katDB, int lNr);

// The result of the runner that teilnStDB stands on. That of a leg's runner is the team's, an extra
// runner has his own, and one who is both (Strecken.h) gets it in both places. Where a class allows
// extra runners another one may count then: whoever stores nothing else calls
// StoreResultAndPromoteBest (XtraWertung.h) instead.
//
// It is on the disk afterwards, or a part of the caller's transaction over Teiln and TeilnSt; when
// it raises, nothing has changed. What other PCs have changed in the team meanwhile stays. Both
// tables are in browse state, and show the new values afterwards.
void WriteRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TLegResult& result);

// Somebody has changed the starts, classes or combinations of teams. Cards that were read before
// are checked again once that is on the disk, and whoever has another result then is named.
//
//     transaction.Commit();
//     RecheckCardsOfKat(katDB);
void RecheckCardsOfKat(const TKarteiTable& katDB); // the class that it stands on
void RecheckCardsOfTeams(TKarteiDatabase& database, const std::set<int>& teams);
// The program puts the run of "Code-Kontrolle" here.
extern std::function<void(const std::set<int>& teams)> OnRecheckCards;
