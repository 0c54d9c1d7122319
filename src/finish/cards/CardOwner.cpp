#include "finish/cards/CardOwner.h"

#include "data/rules/XtraLNr.h"
#include "data/rules/cards/HolderReader.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"
#include "finish/cards/SameCard.h"
#include "tables/dataset/RecordReader.h"

#include <set>

namespace {

constexpr int ReadAhead = 200; // records per read; most searches have no index

struct TCandidate {
    int IdNr, Team, Leg;
    bool HasChipNr;
    bool IsHolder;                // the runner is entered with this card
    bool IsBckHolder;             // this card is the runner's additional one
    TCardHolder Entry;            // its finish isn't set: Run shows whether the runner has run
    std::optional<TChipSatz> Run; // std::nullopt if there is no card, or it was only tried out
};
using TCandidates = std::vector<TCandidate>;

std::set<int> RunnerValuesWhere(TCardTables& db, const char* wanted, const char* field,
                                int number) {
    TTableCursor runners(db.WK.CreateWKTable(TeilnSt::Table));
    runners.SetLocalReadSize(ReadAhead);
    runners.SetFilter(QString("%1=%2").arg(field).arg(number));
    runners.SetFiltered(true);
    std::set<int> values;
    for (TRecordReader runner(runners); runner.Next();) {
        values.insert(runner[wanted].toInt());
    }
    return values;
}

// Returns all runners of each team in which somebody has this card number in `field`.
TCandidates RunnersOfHolderTeams(TCardTables& db, const char* field, int chipNr) {
    const bool byDazetag = field == QLatin1String(TeilnSt::Num2);
    const auto number = [&](const char* name) { return db.TeilnSt.FieldByName(name).AsInteger(); };
    TCandidates candidates;
    for (const int team : RunnerValuesWhere(db, TeilnSt::StIdNr, field, chipNr)) {
        if (!db.Teiln.Locate(Teiln::IdNr, team) || db.IsReserve()) continue;
        for (const TTeilnStZeile& runner : RunnersOfTeam(db, team)) {
            std::optional<TChipSatz> stored = db.LocateAndLoadCard(runner.IdNr);
            if (stored && !IsRealRun(db, *stored)) stored.reset();
            TCardHolder entry = ReadCardHolder(db.TeilnSt, db.Teiln, db.Kat);
            entry.Ziel = Zeit::Keine;
            candidates.push_back({
                .IdNr = runner.IdNr,
                .Team = team,
                .Leg = SplitLNr(runner.LNr).Leg,
                .HasChipNr = number(TeilnSt::ChipNr) > 0,
                .IsHolder = number(byDazetag ? TeilnSt::Num2 : TeilnSt::ChipNr) == chipNr,
                .IsBckHolder = number(TeilnSt::ChipNrBck) == chipNr,
                .Entry = entry,
                .Run = std::move(stored),
            });
        }
    }
    return candidates;
}

// If a card isn't cleared between two legs, the second runner's stored card also contains the first
// runner's punches. So if `card` contains only the first runner's run, it matches both stored
// cards. In this case, returns the runner whose stored card has fewer punches.
int FindRunnerWithStoredRun(TCardTables& db, const TChipSatz& card) {
    const TKarteiTable& source = db.Chip;
    TTableCursor chips(source);
    chips.SetIndexName(Chip::ByChipNr);
    chips.SetRange({card.ChipNr}, {card.ChipNr});
    std::set<int> holders;
    for (TRecordReader chip(chips); chip.Next();) {
        holders.insert(chip[Chip::IdNr].toInt());
    }
    int found = -1;
    std::size_t punches = 0;
    for (const int idNr : holders) {
        const std::optional<TChipSatz> stored = db.LocateAndLoadCard(idNr);
        if (!stored || db.IsReserve() || !IsSameRun(*stored, card) || !IsRealRun(db, *stored))
            continue;
        const bool isXtra = db.TeilnSt.FieldByName(TeilnSt::Xtra).AsBoolean();
        // Skips an extra runner who is also stored as the leg's regular runner.
        if (isXtra && LocateDuplicateRecord(db.TeilnSt)) continue;
        if (found >= 0 && stored->Stempel.size() >= punches) continue;
        found = idNr;
        punches = stored->Stempel.size();
    }
    return found;
}

// Returns the times of the last punch and of the reading. Neither is reliable: a station's clock
// may be wrong, and a reader's memory may be read hours later.
std::array<int, 2> LastPunchAndReadingTimes(const TQVWKDaten& wk, const TChipSatz& card) {
    const int read = TRaceDay(wk).ZeitAt(card.LeseZeit), last = LastPunchTime(card);
    return {last < Zeit::Keine ? last : read, read};
}

// Returns the time of the first punch. If the last control was also punched before `holderStart`,
// another runner has run with the card before. Then the first punch is his, so returns
// `holderStart`.
int BeginOfRun(const TChipSatz& card, int end, int holderStart) {
    const auto isFormer = [&](const TTeilnStempel& punch) {
        const TTeilnStempel& last = card.Stempel.back();
        return &punch != &last && punch.CodeNr == last.CodeNr &&
               card.GetZeitByWeekday(punch) < holderStart;
    };
    const bool hasTwoRuns = holderStart <= end && std::ranges::any_of(card.Stempel, isFormer);
    return hasTwoRuns ? holderStart : std::min(FirstPunchTime(card), end);
}

TCardOwner ChooseOwner(TCardTables& db, const TCandidates& candidates, const TChipSatz& card) {
    const std::array<int, 2> times = LastPunchAndReadingTimes(db.WK, card);
    const auto find = [&](auto isWanted) {
        const auto found = std::ranges::find_if(candidates, isWanted);
        return found == candidates.end() ? nullptr : &*found;
    };
    const TCandidate* const firstHolder = find([](auto& one) { return one.IsHolder; });
    const auto owner = [&](const TCandidate* one) {
        return TCardOwner{.IdNr = one->IdNr,
                          .IsReusedInTeam = firstHolder && one->Team == firstHolder->Team &&
                                            one->Leg > firstHolder->Leg};
    };
    const auto hasOtherCard = [&](auto& one) {
        return one.IsBckHolder && one.Run && one.Run->ChipNr != card.ChipNr &&
               MayHaveBeenCarriedTogether(*one.Run, card);
    };
    // Finds the runner who has punched more controls since his card was read. Returns nullptr if
    // another runner has the same card, has started and has no run yet: the new punches may be his.
    const auto findContinued = [&](auto isSame) {
        return find([&, isSame](auto& one) {
            const auto isNext = [&](auto& other) {
                return other.IdNr != one.IdNr && other.IsHolder && !other.Run &&
                       other.Entry.Start <= times.front();
            };
            return one.Run && isSame(*one.Run, card) && !find(isNext);
        });
    };

    if (auto* one = find(hasOtherCard)) return {.IdNr = one->IdNr, .IsSecondCard = true};
    if (auto* one = findContinued(AddsOnlyStrayPunches))
        return {.IdNr = one->IdNr, .IsRunStored = true};
    if (auto* one = findContinued(IsContinuedRun)) return owner(one);
    // A rented card may be entered for several runners. Prefers those whose class had started by
    // the last punch, then those whose class had started by the reading.
    for (const int time : {times[0], times[1], INT_MAX}) {
        std::vector<TCardHolder> holders;
        std::vector<const TCandidate*> due;
        for (const TCandidate& one : candidates) {
            const int katStart = one.Entry.KatStart;
            if (!one.IsHolder || one.Run || (katStart < Zeit::Keine && katStart > time)) continue;
            due.push_back(&one);
            TCardHolder& holder = holders.emplace_back(one.Entry);
            holder.Punch = BeginOfRun(card, times[0], holder.Start);
        }
        if (const auto runner = FindLikeliestHolder(holders)) return owner(due[*runner]);
    }
    if (auto* one = find([](auto& c) { return c.IsBckHolder && !c.Run; })) return owner(one);
    if (!firstHolder) return {};
    const TCandidate* const free = find([&](auto& one) {
        return one.Team == firstHolder->Team && one.Leg > firstHolder->Leg && !one.HasChipNr &&
               !one.Run;
    });
    if (free && CanBeRunOf(db, free->IdNr, card)) return owner(free);
    return {.OtherRunnerIdNr = firstHolder->IdNr};
}

// `chipNr` is the card of the stored run. The runner may be entered with another card now.
TCardOwner OwnerOfStoredRun(TCardTables& db, int idNr, int chipNr) {
    db.LocateOrThrow(idNr);
    const int team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger(), leg = GetTeilnStLNr(db.TeilnSt);
    const auto hadCardBefore = [&](const TTeilnStZeile& mate) {
        return SplitLNr(mate.LNr).Leg < leg && db.TeilnSt.Locate(TeilnSt::IdNr, mate.IdNr) &&
               db.TeilnSt.FieldByName(TeilnSt::ChipNr).AsInteger() == chipNr;
    };
    return {.IdNr = idNr,
            .IsRunStored = true,
            .IsReusedInTeam = std::ranges::any_of(RunnersOfTeam(db, team), hadCardBefore)};
}

} // namespace

TTeilnStListe RunnersOfTeam(TCardTables& db, int team) {
    TTableCursor runners(db.WK.CreateWKTable(TeilnSt::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    return SortTeilnstDB(runners);
}

int IdNrShownInLists(TCardTables& db) {
    const TKarteiTable& source = db.TeilnSt;
    TTableCursor runners(source);
    const bool isXtra =
        runners.Locate(TeilnSt::IdNr, db.IdNr()) && runners.FieldByName(TeilnSt::Xtra).AsBoolean();
    return isXtra && LocateDuplicateRecord(runners) ? runners.FieldByName(TeilnSt::IdNr).AsInteger()
                                                    : db.IdNr();
}

// Returns whether the punches' dates are before the race. But a station's date may be wrong. So if
// the card was read on race day, shortly after the time of day of its last punch, returns false.
bool HasOnlyOldPunches(const TQVWKDaten& wk, const TChipSatz& card) {
    constexpr int KnownWeekdays = 6; // days after which a punch's weekday is ambiguous
    const TRaceDay race(wk);
    const QDateTime start = race.Nullzeit();
    const bool isRaceTime = race.IsInRacePeriod(card.LeseZeit);
    const bool isSoonAfter =
        start.isValid() && card.LeseZeit >= start && card.LeseZeit < start.addDays(KnownWeekdays);
    if (!isRaceTime && !isSoonAfter) return false;
    std::vector<TStempelRec> punches(card.Stempel.begin(), card.Stempel.end());
    punches.push_back(card.ZielStempel);
    QDateTime last;
    for (const TStempelRec& punch : punches) {
        if (punch.CodeZeit >= Zeit::Keine) continue;
        const QDateTime moment = card.GetMoment(punch);
        if (race.IsOfRace(moment, card.LeseZeit)) return false;
        if (!last.isValid() || moment > last) last = moment;
    }
    if (!isRaceTime) return last.isValid() && last < race.EarliestRaceMoment(start);
    constexpr int LongestWait = 3 * Zeit::Stunde;
    const int since = TagesZeit(card.LeseZeit.time()) - TagesZeit(last.time());
    return last.isValid() && (since + Zeit::Tag) % Zeit::Tag > LongestWait;
}

bool IsRealRun(TCardTables& db, const TChipSatz& card) {
    return !IsEmptyCard(card) && !IsTrialReading(db, card);
}

bool CanBeRunOf(TCardTables& db, int idNr, TChipSatz card) {
    db.LocateOrThrow(idNr);
    db.Check(card);
    return IsRealRun(db, card);
}

TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool isDazetag) {
    if (HasOnlyOldPunches(db.WK, card)) return {};
    if (const int idNr = FindRunnerWithStoredRun(db, card); idNr >= 0)
        return OwnerOfStoredRun(db, idNr, card.ChipNr);
    std::vector fields{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
    if (isDazetag) fields.push_back(TeilnSt::Num2);
    TCardOwner nobody;
    for (const char* field : fields) {
        const TCardOwner owner =
            ChooseOwner(db, RunnersOfHolderTeams(db, field, card.ChipNr), card);
        if (owner.IdNr >= 0) return owner;
        if (nobody.OtherRunnerIdNr < 0) nobody = owner;
    }
    return nobody;
}

int FindReserveRunnerForCard(TCardTables& db, const TChipSatz& card) {
    for (const int idNr : RunnerValuesWhere(db, TeilnSt::IdNr, TeilnSt::ChipNr, card.ChipNr)) {
        if (!db.Locate(idNr) || !db.IsReserve()) continue;
        const std::optional<TChipSatz> stored = db.LocateAndLoadCard(idNr);
        if (stored && (IsSameRun(*stored, card) || HasOnlyOldPunches(db.WK, *stored))) return idNr;
    }
    return -1;
}
