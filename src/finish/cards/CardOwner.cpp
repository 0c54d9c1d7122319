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

constexpr int ReadAhead = 200; // records; only the chip number has an index

struct TCandidate {
    int IdNr, Team, Leg;
    bool HasChipNr;               // any
    bool IsHolder;                // of this one
    bool IsBckHolder;             // it is his additional one
    TCardHolder Entry;            // without a finish: a card goes by the stored runs
    std::optional<TChipSatz> Run; // none when his card was only tried
};
using TCandidates = std::vector<TCandidate>;

// The values of one field in the runners who have that number in another.
std::set<int> RunnerValuesWhere(TCardTables& db, const char* wanted, const char* field,
                                int number) {
    TTableCursor runners(db.WK.CreateWKTable(TeilnSt::Table));
    runners.SetLocalReadSize(ReadAhead);
    runners.SetFilter(QString("%1=%2").arg(field).arg(number));
    runners.SetFiltered(true);
    std::set<int> values;
    for (TRecordReader runner(runners, QStringList{wanted}); runner.Next();) {
        values.insert(runner.Value(0).toInt());
    }
    return values;
}

// All runners of the teams in which somebody has the number in that field.
TCandidates FindCandidates(TCardTables& db, const char* field, int chipNr) {
    const bool byDazetag = field == QLatin1String(TeilnSt::Num2);
    const auto number = [&](const char* name) { return db.TeilnSt.FieldByName(name).AsInteger(); };
    TCandidates candidates;
    for (const int team : RunnerValuesWhere(db, TeilnSt::StIdNr, field, chipNr)) {
        if (!db.Teiln.Locate(Teiln::IdNr, team) || db.IsReserve()) continue;
        for (const TTeilnStZeile& runner : RunnersOfTeam(db, team)) {
            std::optional<TChipSatz> stored = db.LoadCard(runner.IdNr);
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

// The entered runner who has this run; -1 when there is none. Without clearing a card, a later leg
// has all punches of an earlier one too: the shortest such run is the one.
int FindRunnerOfRun(TCardTables& db, const TChipSatz& card) {
    const TKarteiTable& source = db.Chip;
    TTableCursor chips(source);
    chips.SetIndexName(Chip::ByChipNr);
    chips.SetRange({card.ChipNr}, {card.ChipNr});
    std::set<int> holders;
    for (TRecordReader chip(chips, QStringList{Chip::IdNr}); chip.Next();) {
        holders.insert(chip.Value(0).toInt());
    }
    int found = -1;
    std::size_t punches = 0;
    for (const int idNr : holders) {
        const std::optional<TChipSatz> stored = db.LoadCard(idNr);
        if (!stored || db.IsReserve() || !IsSameRun(*stored, card) || !IsRealRun(db, *stored))
            continue;
        const bool isXtra = db.TeilnSt.FieldByName(TeilnSt::Xtra).AsBoolean();
        if (isXtra && LocateDuplicateRecord(db.TeilnSt)) continue; // he has the leg's record too
        if (found >= 0 && stored->Stempel.size() >= punches) continue;
        found = idNr;
        punches = stored->Stempel.size();
    }
    return found;
}

// The competition times by which somebody must have started to have made that run. The station's
// clock may be wrong, and a memory is read in the evening.
std::array<int, 2> LatestStartsOf(const TQVWKDaten& wk, const TChipSatz& card) {
    const int read = TRaceDay(wk).ZeitAt(card.LeseZeit), last = LastPunchTime(card);
    return {last < Zeit::Keine ? last : read, read};
}

// The first punch of the run if it is that of whoever started then. An uncleared card may begin
// with the run of a mate that was never read: then its last control was also punched before that
// start.
int BeginOfRun(const TChipSatz& card, int end, int start) {
    const auto isFormer = [&](const TTeilnStempel& punch) {
        const TTeilnStempel& last = card.Stempel.back();
        return &punch != &last && punch.CodeNr == last.CodeNr && card.GetZeitWithDay(punch) < start;
    };
    const bool hasTwoRuns = start <= end && std::ranges::any_of(card.Stempel, isFormer);
    return hasTwoRuns ? start : std::min(FirstPunchTime(card), end);
}

TCardOwner ChooseOwner(TCardTables& db, const TCandidates& all, const TChipSatz& card) {
    const std::array<int, 2> times = LatestStartsOf(db.WK, card);
    const auto find = [&](auto isWanted) {
        const auto found = std::ranges::find_if(all, isWanted);
        return found == all.end() ? nullptr : &*found;
    };
    const TCandidate* const first = find([](auto& one) { return one.IsHolder; });
    const auto owner = [&](const TCandidate* one) {
        return TCardOwner{.IdNr = one->IdNr,
                          .IsReusedInTeam =
                              first && one->Team == first->Team && one->Leg > first->Leg};
    };
    const auto hasOtherCard = [&](auto& one) {
        return one.IsBckHolder && one.Run && one.Run->ChipNr != card.ChipNr &&
               CanBeCarriedTogether(*one.Run, card);
    };
    // Unless somebody else who is entered with the card has his start by then.
    const auto goesOn = [&](auto isSame) {
        return find([&, isSame](auto& one) {
            const auto isNext = [&](auto& other) {
                return other.IdNr != one.IdNr && other.IsHolder && !other.Run &&
                       other.Entry.Start <= times.front();
            };
            return one.Run && isSame(*one.Run, card) && !find(isNext);
        });
    };

    if (auto* one = find(hasOtherCard)) return {.IdNr = one->IdNr, .IsSecondCard = true};
    if (auto* one = goesOn(AddsOnlyStrayPunches)) return {.IdNr = one->IdNr, .IsRunStored = true};
    if (auto* one = goesOn(IsContinuedRun)) return owner(one);
    // A rented card may still be entered for somebody of the morning who hasn't run with it.
    for (const int time : {times[0], times[1], INT_MAX}) {
        std::vector<TCardHolder> holders;
        std::vector<const TCandidate*> due;
        for (const TCandidate& one : all) {
            const int katStart = one.Entry.KatStart;
            if (!one.IsHolder || one.Run || (katStart < Zeit::Keine && katStart > time)) continue;
            due.push_back(&one);
            TCardHolder& holder = holders.emplace_back(one.Entry);
            holder.Punch = BeginOfRun(card, times[0], holder.Start);
        }
        if (const auto runner = FindRunningHolder(holders)) return owner(due[*runner]);
    }
    if (auto* one = find([](auto& c) { return c.IsBckHolder && !c.Run; })) return owner(one);
    if (!first) return {};
    const TCandidate* const free = find([&](auto& one) {
        return one.Team == first->Team && one.Leg > first->Leg && !one.HasChipNr && !one.Run;
    });
    if (free && CanBeRunOf(db, free->IdNr, card)) return owner(free);
    return {.OtherRunnerIdNr = first->IdNr};
}

// He has the run, whatever his number is by now.
TCardOwner OwnerOfStoredRun(TCardTables& db, int idNr, int chipNr) {
    db.LocateOrThrow(idNr);
    const int team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger(), leg = GetTeilnStLNr(db.TeilnSt);
    const auto hasItBefore = [&](const TTeilnStZeile& mate) {
        return SplitLNr(mate.LNr).Leg < leg && db.TeilnSt.Locate(TeilnSt::IdNr, mate.IdNr) &&
               db.TeilnSt.FieldByName(TeilnSt::ChipNr).AsInteger() == chipNr;
    };
    return {.IdNr = idNr,
            .IsRunStored = true,
            .IsReusedInTeam = std::ranges::any_of(RunnersOfTeam(db, team), hasItBefore)};
}

} // namespace

TTeilnStListe RunnersOfTeam(TCardTables& db, int team) {
    TTableCursor runners(db.WK.CreateWKTable(TeilnSt::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    return SortTeilnstDB(runners);
}

int PrimaryIdNr(TCardTables& db) {
    const TKarteiTable& source = db.TeilnSt;
    TTableCursor runners(source);
    const bool isXtra =
        runners.Locate(TeilnSt::IdNr, db.IdNr()) && runners.FieldByName(TeilnSt::Xtra).AsBoolean();
    return isXtra && LocateDuplicateRecord(runners) ? runners.FieldByName(TeilnSt::IdNr).AsInteger()
                                                    : db.IdNr();
}

// Where the stations have a wrong date, the run ended shortly before the reading all the same. A
// station's memory that is read in the days after the race still has the cards of earlier events.
bool HasOnlyOldPunches(const TQVWKDaten& wk, const TChipSatz& card) {
    constexpr int KnownWeekdays = 6; // days later they still tell what was before the race
    const TRaceDay race(wk);
    const QDateTime start = race.Nullzeit();
    const bool isRaceTime = race.IsDuringRace(card.LeseZeit);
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
    if (!isRaceTime) return last.isValid() && last < race.FirstValidMoment(start);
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

TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool byDazetag) {
    if (HasOnlyOldPunches(db.WK, card)) return {};
    if (const int idNr = FindRunnerOfRun(db, card); idNr >= 0)
        return OwnerOfStoredRun(db, idNr, card.ChipNr);
    std::vector fields{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
    if (byDazetag) fields.push_back(TeilnSt::Num2);
    TCardOwner nobody;
    for (const char* field : fields) {
        const TCardOwner owner = ChooseOwner(db, FindCandidates(db, field, card.ChipNr), card);
        if (owner.IdNr >= 0) return owner;
        if (nobody.OtherRunnerIdNr < 0) nobody = owner;
    }
    return nobody;
}

int FindReserveHolder(TCardTables& db, const TChipSatz& card) {
    for (const int idNr : RunnerValuesWhere(db, TeilnSt::IdNr, TeilnSt::ChipNr, card.ChipNr)) {
        if (!db.Locate(idNr) || !db.IsReserve()) continue;
        const std::optional<TChipSatz> stored = db.LoadCard(idNr);
        if (stored && (IsSameRun(*stored, card) || HasOnlyOldPunches(db.WK, *stored))) return idNr;
    }
    return -1;
}
