// The race at one moment, as plain values: what speaker, prewarning and display board rank.
//
// TRaceTables reads it in one pass over each table. Whatever is made of it needs no table any more,
// so a folder that can't be reached leaves the last standings whole.
#pragma once

#include "data/rules/ErgWert.h"
#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"

#include <QVariant>

#include <array>
#include <functional>
#include <map>

constexpr int ZielCodeNr = 999; // stands for the finish where a radio control is expected

// A time with its result code.
struct TRaceZeit {
    int Wert = Zeit::Keine;
    int NCKen = 0;

    bool operator==(const TRaceZeit&) const = default;
    bool Counts() const { return NCKen == 0 && Wert < Zeit::Keine; }
    // Result codes come behind all times and behind "no time"; who did not start is last.
    int SortWert() const;
};

struct TRacePunch {
    int IdNr = -1;
    int StIdNr = -1;
    int LNr = 0;
    int opTyp = 0;
    int CodeNr = 0;
    int ChipNr = 0;
    int WKZeit = Zeit::Keine;

    bool operator==(const TRacePunch&) const = default;
    bool IsStored() const { return IdNr >= 0; }
    bool IsAt(int codeNr) const; // a finish punch is at ZielCodeNr, whatever its station's code
};

struct TRaceRunner {
    int IdNr = -1;
    int LNr = 0;
    int ChipNr = 0;
    bool Xtra = false;
    int XtraZiel = Zeit::Keine;
    bool HasCard = false; // it has been read
    QString Name;         // in the layout that was asked for
    QString Nachname, Vorname;
    QVariant Jgg, Maennlich;
};

struct TRaceLeg {
    int Start = Zeit::Keine;
    int Ziel = Zeit::Keine;
    int MassStart = Zeit::Keine; // of the leg: who still waits starts then
    TRaceZeit Einzel, Gesamt;
    bool ImNotstart = false;   // this leg started in its mass start
    bool UsedNotstart = false; // this one or one before did, as far as the total tells
    bool AtRestart = false;    // it started at the very time of the leg's restart
};

// What every list shows of a team.
struct TTeamInfo {
    int IdNr = -1;
    int KatNr = 0;
    QVariant StartNr;
    QString Staffel, Nat;
    std::array<QVariant, 6> Extra; // in the order of TeamExtraFields
};
extern const std::array<const char*, 6> TeamExtraFields;

struct TRaceTeam : TTeamInfo {
    bool AK = false;
    bool IsVakant = false;
    std::vector<TRaceLeg> Legs;
    std::vector<TRaceRunner> Runners;
    std::vector<TRacePunch> Punches; // by leg, type and code

    const TRaceLeg& Leg(int lNr) const; // without times where the class has no such leg
    const TRaceRunner* Runner(int lNr) const;
    const TRaceRunner* RunnerById(int idNr) const;
    // The one that counts there (FirstPunch.h); with a chip, of those of that chip if there are
    // any. At ZielCodeNr it is FinishPunch.
    const TRacePunch* Punch(int lNr, int codeNr, int preferredChipNr = 0) const;
    // The earliest finish of the leg, whichever of its runners it is.
    const TRacePunch* FinishPunch(int lNr) const;
    // Who waits for the handover may walk over the finish.
    bool IsBeforeRun(const TRacePunch& finish) const;
    // The total; being out of competition goes before any result code.
    TRaceZeit GesamtOrAK(int lNr) const;

private:
    int Begin(int lNr) const;
    int Handover(int lNr) const;
};

// From where on a class's clock shows the time of a restart's leader.
struct TRestart {
    int LNr = -1;
    int Leader = Zeit::Keine; // his total before that leg
};

struct TRaceKat {
    int KatNr = 0;
    QString KatKurz;
    int AnzL = 0;
    int StartZ1 = Zeit::Keine;
    // What the class's clock shows at the zero time; of a restart leg, with a leader's time of 0.
    int AtZero = Zeit::Keine;
    struct TLeg {
        bool Xtra = false;
        bool IsRestart = false;
        int AtZero = Zeit::Keine;
    };
    std::vector<TLeg> Legs;

    bool HasXtra(int lNr) const;
    int LastRestartLNr(int lNr) const; // at or before the leg; -1 without one
    // The time that the class has been running at that moment; no time stays none.
    int KatZeit(int zeit, const TRestart& restart) const;
};

// A radio control of a class and leg.
struct TRaceControl {
    int IdNr = -1;
    int KatNr = 0;
    int LNr = 0;
    int PNr = 0;
    int CodeNr = 0;
    bool Show = false;

    QString Text() const; // "1 (31)"
};
// How far on the leg each of its controls is, from their PNr: those of one number are its forks.
std::vector<int> StagesOf(const std::vector<int>& pNrs);

struct TRace {
    std::vector<TRaceKat> Kats;     // by their short names; without the reserve class
    std::map<int, TRaceTeam> Teams; // by IdNr

    const TRaceKat* Kat(int katNr) const;
    const TRaceTeam* Team(int idNr) const;

    // The last restart up to the leg. Its leader is the first or the last of the teams that count
    // and started at its very time.
    enum TLeaderChoice { FirstTeam, LastTeam };
    TRestart Restart(const TRaceKat& kat, int lNr, TLeaderChoice choice,
                     const std::function<bool(const TRaceTeam&)>& counts) const;
};
