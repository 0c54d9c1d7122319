// The race at one moment, as plain values for lists, the finish log and the speaker.
//
// RaceReader.h reads the values. Nothing here accesses a table, so the last standings remain if the
// data folder can't be reached.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/race/OpTyp.h"
#include "data/race/RaceLegs.h"

#include <QVariant>

#include <functional>
#include <map>
#include <optional>

struct TPersonKey;

struct TRaceClub {
    int ClubNr = -1; // -1 if the team has no club
    bool IsKnown = false;
    QString Abk, Ort, Nat, ClubOrt, Region;

    // Returns "OLG Altdorf" or "Altdorf, OLG", "???" if the club was deleted, and an empty text if
    // there is none.
    QString Text(bool abkFirst) const;
    QString NrText() const { return IsKnown ? QString::number(ClubNr) : QString(); }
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
    bool IsAt(int codeNr) const; // a finish punch is always at ZielCodeNr
};

// When a runner's card was read, and its finish punch.
struct TRaceCard {
    bool IsChipRead = false;
    QDateTime LeseZeit;
    int ZielTag = -1,
        ZielZeit = Zeit::Keine; // time of day; ZielTag is the weekday
};

struct TRaceRunner : TRaceCard {
    int IdNr = -1;
    int LNr = 0; // 201, 202 … for extra runners of leg 2 (XtraLNr.h)
    bool Xtra = false;
    int ChipNr = 0; // 0 is none
    QString Name;   // in the layout TRaceScope::NameLayout
    QString Nachname, Vorname;
    QVariant Jgg, Maennlich;
    QString Var;            // the forking, such as "ABA"
    int TbNr = -1;          // in simple mode the number of the runner's course, else -1
    int Ziel = Zeit::Keine; // the finish of the leg, or of the extra runner
    TRaceZeit Einzel;
    bool IsDecided = false; // a person has set the result code
    // No runner is entered: no card, no first name, and the name "N.N.".
    bool IsNobody = false;

    // These fields are only read with TRaceScope::Details.
    QString DBIdNr, IOFIdNr;
    int ChipNrBck = 0;
    bool MietChip = false;

    int Leg() const;
    QString KombiText() const; // "ABA", "#3"
};

// Returns the runners whom lists print, and an empty record for a leg without runners. Leaves out
// second records of a runner on the same leg.
std::vector<const TRaceRunner*> ListedRunners(const std::vector<TRaceRunner>& runners);

TPersonKey PersonKeyOf(const TRaceRunner& runner); // TPersonKey is in Strecken.h

struct TTeamInfo {
    int IdNr = -1;
    int KatNr = -1;
    QVariant StartNr;
    QString Staffel; // "OLG Altdorf 1"
    QString Nat;
    TExtraValues Extra;
};

struct TRaceStanding {
    TRaceZeit Gesamt;
    bool UsedNotstart = false; // on this leg or an earlier one
    int Ziel = Zeit::Keine;    // the leg's finish, recorded or punched
};

struct TRaceTeam : TTeamInfo {
    QString StBez, NCKommentar;
    bool AK = false;
    int StrafZeit = Zeit::Keine, GutZeit = Zeit::Keine;
    const TRaceKat* Kat = nullptr;   // points into TRace::Kats; null if the class was deleted
    const TRaceClub* Club = nullptr; // never null
    TRaceLegs Legs;
    std::vector<TRaceRunner> Runners; // by leg, extra runners after the leg's own
    std::vector<TRacePunch> Punches;  // by leg, type and code

    QString KatKurz() const;
    QString KatLang() const;
    bool IsVakant() const { return Club->ClubNr == VakantClubNr; }
    bool IsVakantWithoutZiel() const; // vacant, and no runner has finished
    bool IsVakantWithoutRun() const;  // vacant, without any finish, result code or punch
    bool IsReserve() const { return KatNr == ReserveKatNr; }
    const TRaceLeg& Leg(int lNr) const { return Legs[lNr]; }
    // Returns the leg as it will be once all cards are read: finish punches count as finishes.
    const TRaceLeg& LegAfterReadout(int lNr) const { return ExpectedLegs()[lNr]; }
    void RemoveUnlistedRunners(); // keeps only ListedRunners()
    const TRaceRunner* Runner(int lNr) const;
    const TRaceRunner* RunnerById(int idNr) const;
    int ZielOf(int lNr) const; // Zeit::Keine if there is no such runner
    bool HasXtra(int leg) const { return Kat && Kat->HasXtra(leg); }
    // Returns the runner's punch that counts at the control (FirstPunch.h), or nullptr. Prefers
    // punches of the card `preferredChipNr`. For ZielCodeNr returns FinishPunch().
    const TRacePunch* CountedPunch(int lNr, int codeNr, int preferredChipNr = 0) const;
    // Returns the earliest finish punch of all runners of the leg.
    const TRacePunch* FinishPunch(int lNr) const;
    // Returns FinishPunch() if it will become the leg's finish once the card is read, otherwise
    // nullptr.
    const TRacePunch* UnreadFinishPunch(int lNr) const;
    void ComputeLegsAfterReadout(); // call it once Punches is complete
    // Returns whether the punch was made before the runner's start: while waiting for the handover,
    // a runner may cross the finish line or try the card at a control.
    bool IsBeforeRun(const TRacePunch& punch) const;
    // Returns the standing after the leg as the results show it, or will show it once the card is
    // read.
    TRaceStanding StandingAfter(int lNr) const;
    TRaceStanding StandingWithZiel(int lNr, int ziel) const; // as if the leg's finish were `ziel`
    // Returns whether a mass restart was used up to leg `lNr`, even if that leg isn't finished.
    bool UsedNotstartUpTo(int lNr) const;
    // Returns whether the two totals differ by up to two seconds. If so, the teams may have swapped
    // places because of confused finish times.
    bool HasSlightlyDifferentTotal(const TRaceTeam& other) const;

private:
    const TRaceLegs& ExpectedLegs() const { return expectedLegs_ ? *expectedLegs_ : Legs; }
    int EstimatedStart(int lNr) const;
    bool StartedAtHandover(int lNr, int latestPossibleZiel) const;
    int StartOrLastPunchBefore(int lNr) const;

    std::optional<TRaceLegs> expectedLegs_; // only set if they differ from Legs
};

struct TRaceTeamRunner { // a runner with the team
    const TRaceTeam* Staffel = nullptr;
    const TRaceRunner* Laeufer = nullptr;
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
// Returns the position of each control on the leg, from 1. Controls with the same PNr are variants
// of a fork.
std::vector<int> PositionOfEachControl(const std::vector<int>& pNrs);

// Can be moved but not copied, since teams point to classes and clubs of the same TRace.
struct TRace {
    TRaceKats Kats;                 // in the order of their table
    std::map<int, TRaceClub> Clubs; // by ClubNr, including deleted clubs of teams
    std::map<int, TRaceTeam> Teams; // by IdNr

    TRace() = default;
    TRace(TRace&&) = default;
    TRace& operator=(TRace&&) = default;

    const TRaceKat* Kat(int katNr) const;
    const TRaceTeam* Team(int idNr) const;

    // Returns the last chasing start up to leg `lNr`, with the leader's total before it.
    //
    // In a chasing start, each team starts as long after the leader as it was behind him. So the
    // start and the total of any team give the leader's total. If the teams give different values,
    // returns the most frequent one. On a tie, `choice` decides. Uses only teams for which `counts`
    // returns true.
    enum TLeaderChoice { FirstTeam, LastTeam };
    TRestart LastRestart(const TRaceKat& kat, int lNr, TLeaderChoice choice,
                         const std::function<bool(const TRaceTeam&)>& counts) const;
};
