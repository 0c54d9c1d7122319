// Restarts of later legs: the teams start the leg in the order and with the gaps of their totals so
// far. Those too far behind, or without a total, go into the leg's mass start.
//
// What is changed is on the disk afterwards, or nothing is; failures are raised.
#pragma once

#include "data/race/RaceKat.h"
#include "tables/engine/KarteiTable.h"

// --- The restarts of a class ---

bool PruefeNeustartFolge(const TRaceKat& kat); // each is later than the one before
inline constexpr char NeustartFolgeFehler[] = "Unzulaessige Reihenfolge der Neustarts";
QStringList NeustartHinweise(const TRaceKat& kat, int lNr); // what it lacks; translated
// Above the teams that have no start in it: those that were put into a mass start without a time,
// and the others. %1 is their number.
inline constexpr char OhneNotstartText[] =
    "Ohne Startzeit, denn die Strecke hat keinen Notstart (Fenster \"Notstart\"): %1";
inline constexpr char NichtBerechnetText[] =
    "Ohne Startzeit, denn sie ist noch nicht berechnet (Fenster \"Neustart\"): %1";

// Of the class that the table stands on; Zeit::Keine for none.
void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int restartL);
// Its teams start the leg at the handover again, which isn't stored while the leg has a restart.
// Once a team has finished the leg, starts that were calculated stay.
void RemoveNeustart(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr, int lNr);
// In every leg of every class; their order isn't mended.
void MoveNeustart(const TKarteiTable& katDB, int from, int to);

// --- The starts of its teams ---

struct TRestartTeam {
    int IdNr = 0;
    int Gesamt = Zeit::Keine; // after the leg before the restart
    int NCKen = 0;            // so far
    bool IsDone = false;      // has a total after the restarted leg already
    int Start = Zeit::Keine;  // of that leg: a time, Zeit::Notstart or none

    bool IsOut() const { return Gesamt >= Zeit::Keine && NCKen == 0; } // still on the course
};

// Of the class that katDB stands on, without their Start and without vacant places that never
// finished a leg. Neither table is moved.
std::vector<TRestartTeam> ReadRestartTeams(const TKarteiTable& teilnDB, TDataSet& katDB, int lNr);

int LeaderOf(const std::vector<TRestartTeam>& teams);  // the best total; a mark when there is none
int RestartZeit(int restartZ, int gesamt, int leader); // Zeit::Keine when any of them is no time
// Sets their Start. A team whose first runner didn't start gets none.
void CalcRestart(std::vector<TRestartTeam>& teams, int restartZ, int restartL);

struct TNeustartResult {
    enum TKind {
        Done,
        NoKat,      // with these four nothing was written
        NoRestart,  // the leg has none any more
        HasResults, // a team has finished the leg
        Incomplete, // a team is still out
        HasFixed,   // teams are in the mass start whom the calculation would let restart
    };
    TKind Kind;
    std::vector<int> Fixed = {}; // these, by their IdNr
    int Restarted = 0;           // teams
    int ImNotstart = 0;
    std::vector<int> OhneStart = {}; // of those, when the leg has no mass start
};
// Who is in the mass start was put there by people, or by a calculation when he was still out: that
// can't be told from the tables.
enum class TFixedTeams { Ask, Stay, Restart };
// Reads, calculates and stores in one transaction, so that no finish comes in between.
TNeustartResult BerechneNeustart(const TKarteiTable& teilnDB, TKarteiTable& katDB, int katNr,
                                 int lNr, bool mayBeIncomplete, TFixedTeams fixed);
