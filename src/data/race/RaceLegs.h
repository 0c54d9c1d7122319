// The rules of a relay: from the stored starts and finishes of a team to its times. The places that
// follow from them are in data/rules/times/Ranking.h.
//
// Stored times count from the competition's zero time; Zeit::Keine is no time. Leg 1 starts at the
// class's StartZ1. A later leg starts at the handover, or in its mass start when that came first,
// and when nobody can send its runner off: the one before gave up or never came, or waits in vain
// himself. That start is worked out and not stored: a stored one was fixed by a person.
#pragma once

#include "data/race/RaceKat.h"
#include "framework/basics/Wertung.h"

// A time with its result code.
struct TRaceZeit {
    int Wert = Zeit::Keine;
    int NCKen = 0;

    bool operator==(const TRaceZeit&) const = default;
    bool Counts() const { return NCKen == 0 && Wert < Zeit::Keine; }
    // Of a stored one: who hasn't started has no finish. One that stands beside "N Ang" is his
    // again once that is taken back.
    TRaceZeit EffectiveResult() const {
        return {NCKen == Wertung::NichtAngetreten ? Zeit::Keine : Wert, NCKen};
    }
    // Result codes come behind all times and behind "no time"; who did not start is last.
    int SortWert() const;
    TWKZeit ToWKZeit(TWKZeitFormat format) const { return TWKZeit().Init(Wert, NCKen, format); }
};

// The fields of a team from which its times are made.
struct TStoredLeg {
    static constexpr int NoStart = std::numeric_limits<int>::max(); // the field is Null

    int Start = Zeit::Keine; // or Zeit::Notstart
    int Ziel = Zeit::Keine;
    int NCKen = 0;
};
struct TStoredTeam {
    TByLeg<TStoredLeg> Legs = {};
    int StrafZeit = Zeit::Keine, GutZeit = Zeit::Keine;
};

// A leg of a team. Behind the last one of its class, or without a class, it has no times but a
// finish that is stored there.
struct TRaceLeg {
    int Start = Zeit::Keine; // as it counts; none while the runner waits
    int Ziel = Zeit::Keine;
    TRaceZeit Einzel;
    TRaceZeit Gesamt;            // the team after this leg
    int NotstartZeit = Zeit::Keine; // of the leg: who still waits starts then
    bool IsFixedToNotstart = false; // in the mass start, whenever the handover is
    bool ImNotstart = false;     // this leg started in its mass start
    bool UsedNotstart = false;   // this one or one before did, as far as the total tells
    bool IsRestartUncalculated = false; // it restarts, but nothing says when
    bool StartedAtRestart = false;      // it started at the very time of the leg's restart
};

class TRaceLegs {
public:
    TRaceLegs() = default;
    TRaceLegs(const TRaceKat& kat, const TStoredTeam& team);

    const TRaceLeg&
    operator[](int lNr) const; // one without times when there is none of that number
    // As they are once the leg has that finish, and no result code.
    TRaceLegs WithZiel(const TRaceKat& kat, int lNr, int ziel) const;
    // As they are once that start is stored for the leg.
    TRaceLegs WithStart(const TRaceKat& kat, int lNr, int start) const;
    // The same once the class has other times.
    TRaceLegs WithKat(const TRaceKat& kat) const { return {kat, stored_}; }
    const TRaceLeg& Last() const { return (*this)[anzL_]; } // its total is the team's
    bool HasZiel() const;                                   // on any leg
    bool HasErgebnis() const;        // a finish or a result code, on any leg of the class
    bool IsOutBefore(int lNr) const; // an earlier leg has a result code: he has given up, say

private:
    TStoredTeam stored_;
    TByLeg<TRaceLeg> legs_;
    int anzL_ = 0;
};

// He gave up or never came, and has no finish. Whoever has only lost his card did hand over.
bool IsWithoutHandover(const TRaceZeit& ziel);
// The time of a runner who started then. His finish keeps its result code.
TRaceZeit Laufzeit(int start, const TRaceZeit& ziel);
