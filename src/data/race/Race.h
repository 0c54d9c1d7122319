// The race at one moment, as plain values: what results, start lists, finish lists, finish log and
// speaker rank and filter.
//
// RaceReader.h reads it in one pass over each table. Whatever is made of it needs no table any
// more, so a folder that can't be reached leaves the last standings whole.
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
    int ClubNr = -1; // -1 for a team without one
    bool IsKnown = false;
    QString Abk, Ort, Nat, ClubOrt, Region;

    // "OLG Altdorf", or "Altdorf, OLG". As LookupTexts.h has it for a number that isn't there.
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
    bool IsAt(int codeNr) const; // a finish punch is at ZielCodeNr, whatever its station's code
};

// What is told of a read card.
struct TRaceCard {
    bool IsChipRead = false;
    QDateTime LeseZeit;
    int ZielTag = -1,
        ZielZeit = Zeit::Keine; // of its finish punch; TChipSatz makes one time of them
};

struct TRaceRunner : TRaceCard {
    int IdNr = -1;
    int LNr = 0; // as stored: XtraLNr.h
    bool Xtra = false;
    int ChipNr = 0; // 0 is none
    QString Name;   // in the layout that was asked for
    QString Nachname, Vorname;
    QVariant Jgg, Maennlich;
    QString Var; // his combination, or in simple mode his course; -1 is none
    int TbNr = -1;
    int Ziel = Zeit::Keine; // the leg's; of an extra runner his own
    TRaceZeit Einzel;
    bool IsDecided = false; // people have said his result code
    // Nobody is entered here: no chip, no first name, "N.N.".
    bool IsNobody = false;

    // With TRaceScope::Details only.
    QString DBIdNr, IOFIdNr;
    int ChipNrBck = 0;
    bool MietChip = false;

    int Leg() const;
    QString KombiText() const; // "ABA", "#3"
};

// The runners as lists print them: without places where nobody is entered beside another runner,
// and nobody twice on a leg.
std::vector<const TRaceRunner*> ListedRunners(const std::vector<TRaceRunner>& runners);

TPersonKey PersonKeyOf(const TRaceRunner& runner); // Strecken.h

// What every list shows of a team.
struct TTeamInfo {
    int IdNr = -1;
    int KatNr = -1;
    QVariant StartNr;
    QString Staffel; // "OLG Altdorf 1"
    QString Nat;
    TExtraValues Extra;
};

// A team after a leg.
struct TRaceStanding {
    TRaceZeit Gesamt;
    bool UsedNotstart = false; // on this leg or one before
    int Ziel = Zeit::Keine;    // the leg's finish, recorded or punched
};

struct TRaceTeam : TTeamInfo {
    QString StBez, NCKommentar;
    bool AK = false;
    int StrafZeit = Zeit::Keine, GutZeit = Zeit::Keine;
    const TRaceKat* Kat = nullptr;   // of the TRace; null when the class is gone
    const TRaceClub* Club = nullptr; // never null
    TRaceLegs Legs;
    std::vector<TRaceRunner> Runners; // by leg, extra runners behind the leg's own
    std::vector<TRacePunch> Punches;  // by leg, type and code

    QString KatKurz() const;
    QString KatLang() const;
    bool IsVakant() const { return Club->ClubNr == VakantClubNr; }
    bool IsVakantWithoutZiel() const; // a vacant one that nobody has taken
    bool IsVakantUntouched() const;   // and there is no result code and no punch either
    bool IsReserve() const { return KatNr == ReserveKatNr; } // only holds a second chip
    const TRaceLeg& Leg(int lNr) const { return Legs[lNr]; }
    // As it will be once the missing cards are read: with the finishes that are only punched.
    const TRaceLeg& ExpectedLeg(int lNr) const { return ExpectedLegs()[lNr]; }
    void RemoveUnlistedRunners(); // of the runners, those of ListedRunners
    const TRaceRunner* Runner(int lNr) const;
    const TRaceRunner* RunnerById(int idNr) const;
    int ZielOf(int lNr) const; // of that runner; Zeit::Keine without him
    bool HasXtra(int leg) const { return Kat && Kat->HasXtra(leg); }
    // The one that counts there (FirstPunch.h); with a chip, of those of that chip if there are
    // any. At ZielCodeNr it is FinishPunch.
    const TRacePunch* CountedPunch(int lNr, int codeNr, int preferredChipNr = 0) const;
    // The earliest finish of the leg, whichever of its runners it is.
    const TRacePunch* FinishPunch(int lNr) const;
    // The same as long as it is the leg's finish: nobody's is recorded yet or, of several runners,
    // only that of a slower one.
    const TRacePunch* UnreadFinishPunch(int lNr) const;
    void ApplyUnreadFinishPunches(); // into Known, once Punches has them all
    // Who waits for the handover may walk over the finish, or try his card at a control.
    bool IsBeforeRun(const TRacePunch& punch) const;
    // As the results have it. From the finish punch on until that is recorded it is what they will
    // have, and not what the class's clock shows: who waited for a mass start was on it meanwhile.
    TRaceStanding StandingAfter(int lNr) const;
    TRaceStanding StandingWithZiel(int lNr, int ziel) const; // if the leg's finish is that one
    // On the leg or one before, also for who is still under way.
    bool UsedNotstart(int lNr) const;
    // Returns whether the two teams would swap places if they swapped finishes up to two seconds
    // apart: that changes both totals.
    bool HasNearlySameTotal(const TRaceTeam& other) const;

private:
    const TRaceLegs& ExpectedLegs() const { return expectedLegs_ ? *expectedLegs_ : Legs; }
    int EstimatedStart(int lNr) const;
    bool StartedAtHandover(int lNr, int ziel) const;
    int HandoverOrLastSeen(int lNr) const;

    std::optional<TRaceLegs> expectedLegs_; // where it isn't Legs
};

struct TRaceTeamRunner { // a runner with his team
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
// How far on the leg each of its controls is, from their PNr: those of one number are its forks.
std::vector<int> PositionsOnLeg(const std::vector<int>& pNrs);

// Its teams point to its classes and clubs, so it can be moved and not copied.
struct TRace {
    TRaceKats Kats;                 // in the order of their table
    std::map<int, TRaceClub> Clubs; // by ClubNr, with those that teams have and the table hasn't
    std::map<int, TRaceTeam> Teams; // by IdNr

    TRace() = default;
    TRace(TRace&&) = default;
    TRace& operator=(TRace&&) = default;

    const TRaceKat* Kat(int katNr) const;
    const TRaceTeam* Team(int idNr) const;

    // The last restart up to the leg. Its leader is that of the starts (RestartLeader.h) of the
    // teams that count; where they disagree, the first or the last team at its very time leads.
    enum TLeaderChoice { FirstTeam, LastTeam };
    TRestart LastRestart(const TRaceKat& kat, int lNr, TLeaderChoice choice,
                         const std::function<bool(const TRaceTeam&)>& counts) const;
};
