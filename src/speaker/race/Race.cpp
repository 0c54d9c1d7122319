/*
 * Answers questions about the race data in memory: who ran a leg, when it began, which punch
 * counts and how a restart shifts the time of a class. Begin() and FinishPunch() call each other,
 * going back one leg each time until leg 1 ends the chain. Lookups that find nothing return
 * nullptr, and times that are not known are Zeit::Keine or greater, so they must be compared with
 * it before use.
 */
#include "speaker/race/Race.h"

#include "chips/punches/OnlineStempel.h"
#include "data/rules/FirstPunch.h"
#include "data/rules/QVZeiten.h"
#include "data/schema/FieldNames.h"

const std::array<const char*, 6> TeamExtraFields{Teiln::Num1,  Teiln::Num2,  Teiln::Num3,
                                                 Teiln::Text1, Teiln::Text2, Teiln::Text3};

template <class Item>
static const Item* FindBy(const std::vector<Item>& items, int Item::*key, int value) {
    const auto found = std::ranges::find(items, value, key);
    return found == items.end() ? nullptr : &*found;
}

int TRaceZeit::SortWert() const {
    constexpr int behindAllCodes = 100;
    if (NCKen == 0) return Wert;
    // Puts every status behind all real times: code 2 sorts as Zeit::Keine + 2. NichtAngetreten
    // moves another 100 back, to come last.
    return Zeit::Keine + NCKen + (NCKen == Wertung::NichtAngetreten ? behindAllCodes : 0);
}

bool TRacePunch::IsAt(int codeNr) const {
    return codeNr == ZielCodeNr ? opTyp == OpTyp::Finish : CodeNr == codeNr;
}

// --- Teams ---

const TRaceLeg& TRaceTeam::Leg(int lNr) const {
    // The shared empty leg allows callers to ask for leg 0 or one past the end, as Begin() and
    // FinishPunch() do with lNr - 1, and still get a valid reference.
    static const TRaceLeg none;
    return lNr >= 1 && lNr <= std::ssize(Legs) ? Legs[lNr - 1] : none;
}

const TRaceRunner* TRaceTeam::Runner(int lNr) const {
    return FindBy(Runners, &TRaceRunner::LNr, lNr);
}

const TRaceRunner* TRaceTeam::RunnerById(int idNr) const {
    return FindBy(Runners, &TRaceRunner::IdNr, idNr);
}

// When the leg has begun, as far as anything tells: its start, the finish of the runner before, its
// mass start, or a control that its own runner has punched.
int TRaceTeam::Begin(int lNr) const {
    int begin = Leg(lNr).Start;
    if (lNr <= 1 || begin < Zeit::Keine) return begin;
    if (const TRacePunch* const handover = FinishPunch(lNr - 1)) return handover->WKZeit;
    begin = Leg(lNr).MassStart;
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr == lNr && punch.opTyp == OpTyp::Control) {
            // The earliest control wins over a later mass start, since the runner must have been
            // on his way by then.
            begin = std::min(begin, punch.WKZeit);
        }
    }
    return begin;
}

bool TRaceTeam::IsBeforeRun(const TRacePunch& finish) const {
    // A finish at or before the beginning cannot belong to this run. If leg 2 begins at 36000, a
    // finish punch at 35990 is passed over and a later one counts.
    return finish.LNr > 1 && finish.WKZeit <= Begin(finish.LNr);
}

const TRacePunch* TRaceTeam::FinishPunch(int lNr) const {
    const TRacePunch* first = nullptr;
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr != lNr || !punch.IsAt(ZielCodeNr) || punch.WKZeit >= Zeit::Keine) continue;
        if ((!first || punch.WKZeit < first->WKZeit) && !IsBeforeRun(punch)) first = &punch;
    }
    return first;
}

// When the leg has begun or, while nobody knows, when the runners before were last seen.
int TRaceTeam::Handover(int lNr) const {
    if (lNr <= 1 || Leg(lNr).Start < Zeit::Keine) return Leg(lNr).Start;
    if (const TRacePunch* const handover = FinishPunch(lNr - 1)) return handover->WKZeit;
    int last = Zeit::Keine;
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr >= lNr || punch.opTyp != OpTyp::Control || punch.WKZeit >= Zeit::Keine) {
            continue;
        }
        // The first time found replaces Zeit::Keine directly, because a maximum with it would
        // never come down to a real time.
        last = last >= Zeit::Keine ? punch.WKZeit : std::max(last, punch.WKZeit);
    }
    return last;
}

const TRacePunch* TRaceTeam::Punch(int lNr, int codeNr, int preferredChipNr) const {
    if (codeNr == ZielCodeNr) return FinishPunch(lNr);
    const int begin = Handover(lNr);
    const TRacePunch* first = nullptr;
    const auto isHis = [=](const TRacePunch& punch) {
        return preferredChipNr > 0 && punch.ChipNr == preferredChipNr;
    };
    for (const TRacePunch& punch : Punches) {
        if (punch.LNr != lNr || !punch.IsAt(codeNr)) continue;
        // A punch with the preferred card beats one with another card, whatever their times. Only
        // between equals does the order since the handover decide.
        const bool isFirst = !first || (isHis(punch) == isHis(*first)
                                            ? GoesBefore(punch.WKZeit, first->WKZeit, begin)
                                            : isHis(punch));
        if (isFirst) first = &punch;
    }
    return first;
}

TRaceZeit TRaceTeam::GesamtOrAK(int lNr) const {
    const TRaceZeit& gesamt = Leg(lNr).Gesamt;
    return {gesamt.Wert, AK ? Wertung::AK : gesamt.NCKen};
}

// --- Classes ---

bool TRaceKat::HasXtra(int lNr) const {
    return lNr >= 1 && lNr <= std::ssize(Legs) && Legs[lNr - 1].Xtra;
}

int TRaceKat::LastRestartLNr(int lNr) const {
    // Leg 1 is never a restart. A leg number beyond the class is cut to its last leg, and -1 means
    // that there is no restart.
    for (int leg = std::min(lNr, int(Legs.size())); leg >= 2; --leg) {
        if (Legs[leg - 1].IsRestart) return leg;
    }
    return -1;
}

int TRaceKat::KatZeit(int zeit, const TRestart& restart) const {
    // The comparison also proves that LNr lies between 2 and the number of legs, which makes the
    // index below valid.
    const bool isRestarted = restart.Leader < Zeit::Keine && restart.LNr > 0 &&
                             LastRestartLNr(restart.LNr) == restart.LNr;
    if (!isRestarted) return AddWKZeit(zeit, AtZero);
    return AddWKZeit(AddWKZeit(zeit, Legs[restart.LNr - 1].AtZero), restart.Leader);
}

QString TRaceControl::Text() const {
    return GetZielstempelText(PNr, CodeNr);
}

std::vector<int> StagesOf(const std::vector<int>& pNrs) {
    std::vector<int> stages;
    for (std::size_t i = 0; i < pNrs.size(); ++i) {
        // Equal neighbouring numbers are variants of one stage, but zeros are not. Thus 5, 7, 7, 9
        // gives the stages 1, 2, 2, 4.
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

TRestart TRace::Restart(const TRaceKat& kat, int lNr, TLeaderChoice choice,
                        const std::function<bool(const TRaceTeam&)>& counts) const {
    TRestart restart{kat.LastRestartLNr(lNr)};
    for (const auto& [idNr, team] : Teams) {
        if (team.KatNr != kat.KatNr || !team.Leg(restart.LNr).AtRestart || !counts(team)) continue;
        // Takes the total up to the leg before the restart. FirstTeam stops at the first matching
        // team; otherwise later matches overwrite it and the last one in the order of Teams
        // remains.
        restart.Leader = team.Leg(restart.LNr - 1).Gesamt.Wert;
        if (choice == FirstTeam) break;
    }
    return restart;
}
