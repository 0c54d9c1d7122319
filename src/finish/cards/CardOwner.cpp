#include "finish/cards/CardOwner.h"

#include "data/rules/RaceDay.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/SameCard.h"
#include "tables/dataset/RecordReader.h"

#include <set>

namespace {

constexpr int ReadAhead = 200; // records; only the chip number has an index

struct TCandidate {
    int IdNr, Team, Leg;
    bool HasChipNr;   // any
    bool IsHolder;    // of this one
    bool IsBckHolder; // it is his additional one
    std::optional<TChipSatz> Stored;
};
using TCandidates = std::vector<TCandidate>;

// The values of one field in the runners who have that number in another.
std::set<int> ValuesWhere(TCardTables& db, const char* wanted, const char* field, int number) {
    TOwnTable runners(db.WK.CreateWKTable(TeilnSt::Table));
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
    for (const int team : ValuesWhere(db, TeilnSt::StIdNr, field, chipNr)) {
        if (!db.Teiln.Locate(Teiln::IdNr, team) || db.IsReserve()) continue;
        for (const TTeilnStZeile& runner : RunnersOfTeam(db, team)) {
            db.TeilnSt.Locate(TeilnSt::IdNr, runner.IdNr);
            TCandidate candidate{
                .IdNr = runner.IdNr,
                .Team = team,
                .Leg = SplitLNr(runner.LNr).Leg,
                .HasChipNr = number(TeilnSt::ChipNr) > 0,
                .IsHolder = number(byDazetag ? TeilnSt::Num2 : TeilnSt::ChipNr) == chipNr,
                .IsBckHolder = number(TeilnSt::ChipNrBck) == chipNr,
                .Stored = {},
            };
            if (IsChipRead(runner.IdNr, db.Chip)) {
                candidate.Stored.emplace(db.WK, runner.IdNr).ReadFromDB(db.Chip);
            }
            candidates.push_back(std::move(candidate));
        }
    }
    return candidates;
}

TCardOwner Choose(const TCandidates& all, const TChipSatz& card) {
    const auto find = [&](auto isWanted) {
        const auto found = std::ranges::find_if(all, isWanted);
        return found == all.end() ? nullptr : &*found;
    };
    const TCandidate* const first = find([](auto& one) { return one.IsHolder; });
    const auto owner = [&](const TCandidate* one) {
        return TCardOwner{one->IdNr, first && one->Team == first->Team && one->Leg > first->Leg};
    };
    const auto hasRun = [&](auto& one) { return one.Stored && IsSameRun(*one.Stored, card); };
    const auto hasOtherCard = [&](auto& one) {
        return one.IsBckHolder && one.Stored && one.Stored->ChipNr != card.ChipNr &&
               MayBeOfOneRun(*one.Stored, card);
    };

    if (auto* one = find(hasRun)) return owner(one);
    if (auto* one = find(hasOtherCard)) return {.IdNr = one->IdNr, .IsSecondCard = true};
    if (auto* one = find([](auto& c) { return c.IsHolder && !c.Stored; })) return owner(one);
    if (auto* one = find([](auto& c) { return c.IsBckHolder && !c.Stored; })) return owner(one);
    if (!first) return {};
    const TCandidate* const free = find([&](auto& one) {
        return one.Team == first->Team && one.Leg > first->Leg && !one.HasChipNr && !one.Stored;
    });
    return owner(free ? free : first);
}

} // namespace

TTeilnStListe RunnersOfTeam(TCardTables& db, int team) {
    TOwnTable runners(db.WK.CreateWKTable(TeilnSt::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    return SortTeilnstDB(runners);
}

// Where the stations have a wrong date, the run ended shortly before the reading all the same. A
// station's memory that is read in the days after the race still has the cards of earlier events.
bool IsOfFormerDays(const TQVWKDaten& wk, const TChipSatz& card) {
    constexpr int KnownWeekdays = 6; // days later they still tell what was before the race
    const TRaceDay race(wk);
    const QDateTime start = race.Nullzeit();
    const bool isRaceTime = race.IsRaceTime(card.LeseZeit);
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
    if (!isRaceTime) return last.isValid() && last < race.Begin(start);
    constexpr int LongestWait = 3 * Zeit::Stunde;
    const int since = TagesZeit(card.LeseZeit.time()) - TagesZeit(last.time());
    return last.isValid() && (since + Zeit::Tag) % Zeit::Tag > LongestWait;
}

TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool byDazetag) {
    if (IsOfFormerDays(db.WK, card)) return {};
    std::vector fields{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
    if (byDazetag) fields.push_back(TeilnSt::Num2);
    for (const char* field : fields) {
        const TCardOwner owner = Choose(FindCandidates(db, field, card.ChipNr), card);
        if (owner.IdNr >= 0) return owner;
    }
    return {};
}

int FindReserveHolder(TCardTables& db, const TChipSatz& card) {
    for (const int idNr : ValuesWhere(db, TeilnSt::IdNr, TeilnSt::ChipNr, card.ChipNr)) {
        if (!db.Locate(idNr) || !db.IsReserve()) continue;
        const std::optional<TChipSatz> stored = db.LoadCard(idNr);
        if (stored && (IsSameRun(*stored, card) || IsOfFormerDays(db.WK, *stored))) return idNr;
    }
    return -1;
}
