// Computes the times of a team from its stored starts and finishes. Ranking.h computes places.
//
// Stored times count from the competition's zero time; Zeit::Keine means no time. Leg 1 starts at
// the class's StartZ1. A later leg starts at the handover, or in its mass restart if
// - the mass restart is before the handover
// - there is no handover, because an earlier runner gave up or didn't start
// - a person has set the mass restart (Zeit::Notstart)
#pragma once

#include "data/race/RaceKat.h"
#include "framework/basics/Wertung.h"

struct TRaceZeit {
    int Wert = Zeit::Keine;
    int NCKen = 0;

    bool operator==(const TRaceZeit&) const = default;
    bool Counts() const { return NCKen == 0 && Wert < Zeit::Keine; }
    // A runner with the code "N Ang" (not started) has no finish. The stored time counts again once
    // the code is removed.
    TRaceZeit EffectiveResult() const {
        return {NCKen == Wertung::NichtAngetreten ? Zeit::Keine : Wert, NCKen};
    }
    // Sorts results with a result code after all others. Runners who didn't start come last.
    int SortWert() const;
    TWKZeit ToWKZeit(TWKZeitFormat format) const { return TWKZeit().Init(Wert, NCKen, format); }
};

// The fields of a leg in the team's record.
struct TStoredLeg {
    static constexpr int NoStart = std::numeric_limits<int>::max(); // the field is Null

    int Start = Zeit::Keine; // Zeit::Notstart if a person has set the mass restart
    int Ziel = Zeit::Keine;
    int NCKen = 0;
};
struct TStoredTeam {
    TByLeg<TStoredLeg> Legs = {};
    int StrafZeit = Zeit::Keine, GutZeit = Zeit::Keine;
};

// A team's times on one leg. If the team's class lacks the leg, there is at most a stored finish.
struct TRaceLeg {
    int Start = Zeit::Keine; // the start that counts; Zeit::Keine while the runner waits
    int Ziel = Zeit::Keine;
    TRaceZeit Einzel;
    TRaceZeit Gesamt;               // the team's total after this leg
    int NotstartZeit = Zeit::Keine; // the leg's mass restart, for runners who are still waiting
    bool IsFixedToNotstart = false; // the runner starts in the mass restart even after a handover
    bool ImNotstart = false;        // the runner started in the mass restart
    bool UsedNotstart = false;      // this or an earlier leg started in a mass restart
    bool IsRestartUncalculated = false; // the start in the restart isn't calculated yet
    bool StartedAtRestart = false;      // the runner started exactly when the restart began
};

class TRaceLegs {
public:
    TRaceLegs() = default;
    TRaceLegs(const TRaceKat& kat, const TStoredTeam& team);

    const TRaceLeg& operator[](int lNr) const; // a leg without times if the number is invalid
    // Returns the legs as they would be with the finish `ziel` and no result code.
    TRaceLegs WithZielAndNCKenOK(const TRaceKat& kat, int lNr, int ziel) const;
    TRaceLegs WithStart(const TRaceKat& kat, int lNr, int start) const;
    TRaceLegs WithKat(const TRaceKat& kat) const { return {kat, stored_}; }
    const TRaceLeg& Last() const { return (*this)[anzL_]; } // its total is the team's result
    bool HasAnyZiel() const;
    bool HasErgebnis() const;        // any leg of the class has a finish or a result code
    bool IsOutBefore(int lNr) const; // an earlier leg has a result code

private:
    TStoredTeam stored_;
    TByLeg<TRaceLeg> legs_;
    int anzL_ = 0;
};

// Returns whether the runner gave up or didn't start. A runner who has a finish, or only lost the
// card, has handed over.
bool IsWithoutHandover(const TRaceZeit& ziel);
// Returns the running time, with the result code of the finish.
TRaceZeit Laufzeit(int start, const TRaceZeit& ziel);
