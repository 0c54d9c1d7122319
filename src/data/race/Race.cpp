#include "data/race/Race.h"

#include "data/race/RestartLeader.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/cards/FirstPunch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "framework/basics/AllgemeinText.h"

#include <ranges>

template <class Items, class Item>
static const Item* FindBy(const Items& items, int Item::*key, int value) {
    const auto found = std::ranges::find(items, value, key);
    return found == items.end() ? nullptr : &*found;
}

// Returns the text for the number of a deleted class or club.
static QString TextOfDeletedRecord(int nr) {
    return nr < 0 ? "" : "???";
}

QString TRaceClub::Text(bool abkFirst) const {
    if (!IsKnown) return TextOfDeletedRecord(ClubNr);
    return (abkFirst ? FormatClubAbkOrt : FormatClubOrtAbk)(Ort, Abk);
}

bool TRacePunch::IsAt(int codeNr) const {
    return codeNr == ZielCodeNr ? opTyp == OpTyp::Finish : CodeNr == codeNr;
}

// --- Runners ---

int TRaceRunner::Leg() const {
    return SplitLNr(LNr).Leg;
}

QString TRaceRunner::KombiText() const {
    return TbNr > 0 ? '#' + QString::number(TbNr) : Var;
}

TPersonKey PersonKeyOf(const TRaceRunner& runner) {
    return {runner.Nachname, runner.Vorname, runner.ChipNr};
}

std::vector<const TRaceRunner*> ListedRunners(const std::vector<TRaceRunner>& runners) {
    std::vector<const TRaceRunner*> listed;
    // The leg's regular runner. He may have a second record as an extra runner, which isn't listed.
    const TRaceRunner* ofLeg = nullptr;
    for (const TRaceRunner& runner : runners) {
        if (runner.Xtra) {
            const bool repeats =
                ofLeg && ofLeg->Leg() == runner.Leg() && PersonKeyOf(*ofLeg) == PersonKeyOf(runner);
            if (!runner.IsNobody && repeats) ofLeg = nullptr; // later namesakes are other runners
            if (runner.IsNobody || repeats) continue;
        } else {
            ofLeg = &runner;
            const bool hasXtras = std::ranges::any_of(runners, [&](const TRaceRunner& other) {
                return other.Xtra && !other.IsNobody && other.Leg() == runner.Leg();
            });
            if (runner.IsNobody && hasXtras) continue;
        }
        listed.push_back(&runner);
    }
    return listed;
}

// --- Teams ---

QString TRaceTeam::KatKurz() const {
    return Kat ? Kat->KatKurz : TextOfDeletedRecord(KatNr);
}

QString TRaceTeam::KatLang() const {
    return Kat ? Kat->KatLang : TextOfDeletedRecord(KatNr);
}

bool TRaceTeam::IsVakantWithoutZiel() const {
    return IsVakant() && !Legs.HasAnyZiel();
}

bool TRaceTeam::IsVakantWithoutRun() const {
    return IsVakant() && !Legs.HasErgebnis() && Punches.empty();
}

void TRaceTeam::RemoveUnlistedRunners() {
    std::vector<TRaceRunner> listed;
    for (const TRaceRunner* runner : ListedRunners(Runners)) listed.push_back(*runner);
    Runners = std::move(listed);
}

const TRaceRunner* TRaceTeam::Runner(int lNr) const {
    return FindBy(Runners, &TRaceRunner::LNr, lNr);
}

const TRaceRunner* TRaceTeam::RunnerById(int idNr) const {
    return FindBy(Runners, &TRaceRunner::IdNr, idNr);
}

int TRaceTeam::ZielOf(int lNr) const {
    const TRaceRunner* const runner = Runner(lNr);
    return runner ? runner->Ziel : Zeit::Keine;
}

// Returns the start of the leg, or an estimate from the previous runner's finish punch, the mass
// restart and the punches at controls.
int TRaceTeam::EstimatedStart(int lNr) const {
    int begin = LegAfterReadout(lNr).Start;
    if (lNr <= 1 || begin < Zeit::Keine) return begin;
    if (const TRacePunch* const handover = FinishPunch(lNr - 1)) return handover->WKZeit;
    begin = Leg(lNr).NotstartZeit;
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr == lNr && punch.opTyp == OpTyp::Control) {
            begin = std::min(begin, punch.WKZeit);
        }
    }
    return begin;
}

bool TRaceTeam::IsBeforeRun(const TRacePunch& punch) const {
    if (punch.IsAt(ZielCodeNr)) return punch.LNr > 1 && punch.WKZeit <= EstimatedStart(punch.LNr);
    const int own = LegAfterReadout(punch.LNr).Start,
              start = own < Zeit::Keine ? own : LegAfterReadout(1).Start;
    return start < Zeit::Keine && punch.WKZeit <= start;
}

const TRacePunch* TRaceTeam::FinishPunch(int lNr) const {
    // Ignores punches of extra runners who aren't classified: they don't count for the team.
    const TRaceRunner* const own = HasXtra(lNr) ? Runner(lNr) : nullptr;
    const auto isOut = [&](const TRacePunch& punch) {
        if (!own || punch.ChipNr <= 0 || punch.ChipNr == own->ChipNr) return false;
        return std::ranges::any_of(Runners, [&](const TRaceRunner& runner) {
            return runner.Leg() == lNr && runner.ChipNr == punch.ChipNr && runner.Einzel.NCKen != 0;
        });
    };
    const TRacePunch* first = nullptr;
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr != lNr || !punch.IsAt(ZielCodeNr) || punch.WKZeit >= Zeit::Keine) continue;
        if (isOut(punch)) continue;
        if ((!first || punch.WKZeit < first->WKZeit) && !IsBeforeRun(punch)) first = &punch;
    }
    return first;
}

const TRacePunch* TRaceTeam::UnreadFinishPunch(int lNr) const {
    const TRaceLeg& leg = Leg(lNr);
    const bool hasResult = leg.Ziel < Zeit::Keine || leg.Einzel.NCKen != 0;
    if (ExpectedLegs().IsOutBefore(lNr) || (hasResult && !HasXtra(lNr))) return nullptr;
    const TRacePunch* const first = FinishPunch(lNr);
    if (!hasResult || !first) return first;
    if (first->ChipNr <= 0 || first->WKZeit >= leg.Ziel) return nullptr;
    // If the runner has two records on this leg, the result may be in only one of them.
    bool isKnown = false;
    for (const TRaceRunner& runner : Runners) {
        if (runner.Leg() != lNr || runner.ChipNr != first->ChipNr) continue;
        if (runner.Ziel < Zeit::Keine || runner.Einzel.NCKen != 0) return nullptr;
        isKnown = true;
    }
    return isKnown ? first : nullptr;
}

// Updates the legs in order, since each leg starts at the finish of the previous one.
void TRaceTeam::ComputeLegsAfterReadout() {
    for (int lNr = 1; Kat && lNr <= Kat->AnzL; ++lNr) {
        const TRacePunch* const punch = UnreadFinishPunch(lNr);
        if (punch) expectedLegs_ = ExpectedLegs().WithZielAndNCKenOK(*Kat, lNr, punch->WKZeit);
    }
}

// Returns the start of the leg. If the start is unknown, returns the team's last punch time at a
// control of an earlier leg.
int TRaceTeam::StartOrLastPunchBefore(int lNr) const {
    if (lNr <= 1 || LegAfterReadout(lNr).Start < Zeit::Keine) return LegAfterReadout(lNr).Start;
    if (const TRacePunch* const handover = FinishPunch(lNr - 1)) return handover->WKZeit;
    int last = Zeit::Keine;
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr >= lNr || punch.opTyp != OpTyp::Control || punch.WKZeit >= Zeit::Keine) {
            continue;
        }
        last = last >= Zeit::Keine ? punch.WKZeit : std::max(last, punch.WKZeit);
    }
    return last;
}

const TRacePunch* TRaceTeam::CountedPunch(int lNr, int codeNr, int preferredChipNr) const {
    if (codeNr == ZielCodeNr) return FinishPunch(lNr);
    const int begin = StartOrLastPunchBefore(lNr);
    const TRacePunch* first = nullptr;
    const auto isPreferred = [=](const TRacePunch& punch) {
        return preferredChipNr > 0 && punch.ChipNr == preferredChipNr;
    };
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr != lNr || !punch.IsAt(codeNr) || IsBeforeRun(punch)) continue;
        const bool isFirst = !first || (isPreferred(punch) == isPreferred(*first)
                                            ? IsFirstPunch(punch.WKZeit, first->WKZeit, begin)
                                            : isPreferred(punch));
        if (isFirst) first = &punch;
    }
    return first;
}

TRaceStanding TRaceTeam::StandingAfter(int lNr) const {
    const TRaceLeg& leg = LegAfterReadout(lNr);
    if (leg.Gesamt != TRaceZeit()) return {leg.Gesamt, leg.UsedNotstart, leg.Ziel};
    return StandingWithZiel(lNr, leg.Ziel);
}

// If the previous leg has no finish, but ended with a handover, computes the team's total as if the
// previous leg and leg `lNr` were one.
TRaceStanding TRaceTeam::StandingWithZiel(int lNr, int ziel) const {
    if (!Kat || ziel >= Zeit::Keine) return {};
    if (LegAfterReadout(lNr).Gesamt.NCKen != 0) return {LegAfterReadout(lNr).Gesamt, false, ziel};
    int first = lNr;
    while (first > 1 && LegAfterReadout(first - 1).Gesamt == TRaceZeit() &&
           StartedAtHandover(first, ziel)) {
        --first;
    }
    const TRaceLegs legs = ExpectedLegs().WithZielAndNCKenOK(*Kat, first, ziel);
    return {legs[first].Gesamt, legs[first].UsedNotstart, ziel};
}

bool TRaceTeam::HasSlightlyDifferentTotal(const TRaceTeam& other) const {
    if (!Kat || KatNr != other.KatNr || AK || other.AK) return false;
    const TRaceZeit own = Leg(Kat->AnzL).Gesamt, others = other.Leg(Kat->AnzL).Gesamt;
    const int between = std::abs(own.Wert - others.Wert);
    return own.Counts() && others.Counts() && between > 0 && between <= 2 * Zeit::Sekunde;
}

bool TRaceTeam::UsedNotstartUpTo(int lNr) const {
    const TRaceStanding stand = StandingAfter(lNr);
    if (stand.Gesamt.Counts()) return stand.UsedNotstart;
    if (LegAfterReadout(lNr).ImNotstart || LegAfterReadout(lNr - 1).UsedNotstart) return true;
    // If a runner has punched since the mass restart, and had no handover before it, he started in
    // the mass restart.
    return std::ranges::any_of(Punches, [&](const TRacePunch& punch) {
        const int leg = punch.LNr;
        if (leg <= 1 || leg > lNr || !Kat || Kat->IsRestartLeg(leg)) return false;
        const int massRestart = Leg(leg).NotstartZeit;
        return LegAfterReadout(leg).Start >= Zeit::Keine && punch.WKZeit < Zeit::Keine &&
               punch.WKZeit > massRestart && EstimatedStart(leg) >= massRestart;
    });
}

bool TRaceTeam::StartedAtHandover(int lNr, int latestPossibleZiel) const {
    const int massRestart = Leg(lNr).NotstartZeit;
    return !Kat->IsRestartLeg(lNr) &&
           (massRestart >= latestPossibleZiel || EstimatedStart(lNr) < massRestart);
}

// --- Controls ---

QString TRaceControl::Text() const {
    return GetZielstempelText(PNr, CodeNr);
}

std::vector<int> PositionOfEachControl(const std::vector<int>& pNrs) {
    std::vector<int> stages;
    for (std::size_t i = 0; i < pNrs.size(); ++i) {
        const bool isFork = i > 0 && pNrs[i] > 0 && pNrs[i] == pNrs[i - 1];
        stages.push_back(isFork ? stages.back() : static_cast<int>(i) + 1);
    }
    return stages;
}

// --- The race ---

const TRaceKat* TRace::Kat(int katNr) const {
    return FindBy(Kats, &TRaceKat::KatNr, katNr);
}

const TRaceTeam* TRace::Team(int idNr) const {
    const auto found = Teams.find(idNr);
    return found == Teams.end() ? nullptr : &found->second;
}

TRestart TRace::LastRestart(const TRaceKat& kat, int lNr, TLeaderChoice choice,
                            const std::function<bool(const TRaceTeam&)>& counts) const {
    TRestart restart{kat.LastRestartLNr(lNr)};
    if (restart.LNr < 0) return restart;
    TRestartLeader leader(kat.RestartZ[restart.LNr]);
    const auto add = [&](const TRaceTeam& team) {
        const TRaceLeg& leg = team.Leg(restart.LNr);
        const bool hasRestarted =
            leg.StartedAtRestart || (!leg.IsFixedToNotstart && !leg.ImNotstart);
        if (team.KatNr != kat.KatNr || !hasRestarted || !counts(team)) return;
        leader.Add(team.Leg(restart.LNr - 1).Gesamt.Wert, leg.Start);
    };
    const auto teams = Teams | std::views::values;
    if (choice == LastTeam) {
        std::ranges::for_each(teams, add);
    } else {
        std::ranges::for_each(teams | std::views::reverse, add);
    }
    restart.LeaderTotal = leader.Gesamt();
    return restart;
}
