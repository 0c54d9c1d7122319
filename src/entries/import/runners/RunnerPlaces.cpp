#include "entries/import/runners/RunnerPlaces.h"

#include "data/schema/FieldNames.h"

namespace {

using TPeople = std::vector<TRunnerSigns>;

constexpr int None = -1;

// How sure it is that somebody of one side is, or replaces, one of the other. To Compare's signs
// the last line adds its own.
enum TSign { sgNone, sgPlace, sgNobody, sgAlike, sgGone, sgFormer, sgKnown, sgName };

TSign SignOf(const TRunnerSigns& a, const TRunnerSigns& b) {
    return std::array{sgNone, sgAlike, sgKnown, sgName}[Compare(a, b)];
}

// Each one with at most one of the other side: the surest first, and then those on the same place,
// and on the same leg.
struct TPairs {
    TPairs(const TPeople& people, const TPeople& others,
           const std::function<TSign(int person, int other)>& sign)
        : Of(people.size(), None), With(others.size(), None) {
        std::vector<std::tuple<int, int, int, int>> pairs;
        for (int i = 0; i < std::ssize(people); ++i) {
            for (int j = 0; j < std::ssize(others); ++j) {
                const TRunnerSigns &a = people[i], &b = others[j];
                const int isNear = (a.LNr == b.LNr) + (a.Leg() == b.Leg());
                if (const TSign its = sign(i, j)) pairs.emplace_back(-its, -isNear, i, j);
            }
        }
        std::ranges::sort(pairs);
        for (const auto& [sign, near, i, j] : pairs) {
            if (Of[i] != None || With[j] != None) continue;
            Of[i] = j;
            With[j] = i;
        }
    }
    std::vector<int> Of, With; // whom he has on the other side, by person and by other one
};

// Who counts on a leg with extra runners has two records there.
TPeople WithoutSecondRecords(const TPeople& here) {
    TPeople people;
    for (const TRunnerSigns& one : here) {
        const auto isFirst = [&](const TRunnerSigns& other) {
            return other.LNr == one.Leg() && other == one;
        };
        const bool isSecond =
            one.LNr != one.Leg() && !one.IsLeer() && std::ranges::any_of(here, isFirst);
        if (!isSecond) people.push_back(one);
    }
    return people;
}

} // namespace

TRunnerSigns SignsOf(const TRunnerFields& runner, const TDataSet& teilnStDB) {
    return TRunnerSigns({AsStored(teilnStDB.FieldByName(TeilnSt::Name), runner.Name),
                         AsStored(teilnStDB.FieldByName(TeilnSt::Vorname), runner.Vorname),
                         runner.ChipNr.value_or(0)},
                        runner.LNr(), runner.DBIdNr.value_or(QString()),
                        runner.IOFIdNr.value_or(QString()));
}

TPeople SignsOf(std::span<const TRunnerFields> runners, const TDataSet& teilnStDB) {
    TPeople people;
    for (const TRunnerFields& runner : runners) people.push_back(SignsOf(runner, teilnStDB));
    return people;
}

TTeamPlaces FindPlaces(const TPeople& list, const std::optional<TPeople>& last, const TPeople& all,
                       const std::map<int, int>& stoodOn) {
    const TPeople former = last.value_or(TPeople()), here = WithoutSecondRecords(all);
    TPeople before = here;
    for (TRunnerSigns& one : before) {
        const auto lNr = stoodOn.find(one.LNr);
        if (lNr != stoodOn.end()) one.LNr = lNr->second;
    }
    std::map<int, int> records; // how many a leg has
    for (const TRunnerSigns& one : all) ++records[one.Leg()];
    const auto isAlone = [&](const TRunnerSigns& one) {
        return one.LNr == one.Leg() && records[one.Leg()] < 2;
    };
    const auto mayReplace = [&](const TRunnerSigns& a, const TRunnerSigns& b) {
        return a.Leg() == b.Leg() || (isAlone(a) && isAlone(b));
    };
    const auto isFree = [&](const TRunnerSigns& a, const TRunnerSigns& b) {
        return a.LNr == b.LNr || (isAlone(a) && isAlone(b));
    };

    const auto signOf = [&](const TRunnerSigns& a, const TRunnerSigns& b) {
        const bool areNobody = a.IsNobody() && b.IsNobody() && mayReplace(a, b);
        return areNobody ? sgNobody : SignOf(a, b);
    };
    const TPairs own(list, former, [&](int i, int j) { return signOf(list[i], former[j]); });
    const TPairs its(former, before, [&](int i, int j) {
        const TSign sign = signOf(former[i], before[j]);
        return sign || !mayReplace(former[i], before[j]) ? sign : sgPlace;
    });
    const TPairs places(list, here, [&](int i, int j) {
        const TSign sign = SignOf(list[i], here[j]);
        const int his = its.With[j]; // whose record it is by the last line
        // The desk has typed him over another one, whose card stays there.
        const auto isSomebodyElse = [&] {
            return own.Of[i] != his && SignOf(former[his], here[j]) > sign;
        };
        if (his != None && (sign < sgKnown || isSomebodyElse())) {
            if (own.Of[i] == his) return sgFormer;
            if (own.With[his] == None && mayReplace(list[i], former[his])) return sgGone;
        }
        return sign || !isFree(list[i], here[j]) ? sign : sgPlace;
    });

    TTeamPlaces result{std::vector<TTeamPlaces::TPlace>(list.size()), !last};
    for (int i = 0; i < std::ssize(list); ++i) {
        const int place = places.Of[i];
        auto& [lNr, his] = result.Runners[i];
        his = own.Of[i];
        const bool isMoved = his != None && list[i].Leg() != former[his].Leg();
        result.HasNewOrder = result.HasNewOrder || (isMoved && !list[i].IsNobody());
        if (place == None) continue;
        lNr = here[place].LNr;
        // Where the desk has entered another one by now, nobody doesn't replace him.
        const int gone = its.With[place];
        const bool isReplaced = his == None && gone != None && list[i].IsNobody();
        if (isReplaced && !Compare(former[gone], here[place])) his = gone;
    }
    // Where several run a leg there is always another place, without anybody's run.
    std::set<int> taken;
    for (const TRunnerSigns& one : all) {
        if (!one.IsLeer()) taken.insert(one.LNr);
    }
    for (const TTeamPlaces::TPlace& place : result.Runners) taken.insert(place.LNr);
    for (int i = 0; i < std::ssize(list); ++i) {
        const int leg = list[i].Leg();
        if (places.Of[i] != None || records[leg] == 1) continue;
        int& lNr = result.Runners[i].LNr = list[i].LNr;
        for (int n = 1; taken.contains(lNr); ++n) lNr = XtraLNr(leg, n);
        taken.insert(lNr);
    }
    return result;
}

std::vector<std::pair<int, int>> TakeLegsOfList(const TPeople& list, const TPeople& here,
                                                TTeamPlaces& places) {
    std::map<int, std::set<int>> records; // by leg
    for (const TRunnerSigns& one : here) records[one.Leg()].insert(one.LNr);
    std::map<int, std::set<int>> free;
    for (const TRunnerSigns& one : WithoutSecondRecords(here)) free[one.Leg()].insert(one.LNr);
    std::vector<std::size_t> others; // who have to move
    for (std::size_t i = 0; i < list.size(); ++i) {
        const int lNr = places.Runners[i].LNr, leg = SplitLNr(lNr).Leg;
        if (leg == list[i].Leg()) {
            free[leg].erase(lNr);
        } else if (records[leg].contains(lNr)) {
            others.push_back(i);
        }
    }
    std::vector<std::pair<int, int>> swaps;
    for (const std::size_t i : others) {
        const int leg = list[i].Leg(), from = places.Runners[i].LNr;
        std::set<int>& its = free[leg];
        if (its.empty() && records[leg].size() > 1) { // one more extra runner
            its.insert(*records[leg].rbegin() + 1);
            records[leg].insert(*its.begin());
        }
        const bool isThere = SplitLNr(from).Leg == leg; // by an exchange before
        if (isThere) its.erase(from);
        if (isThere || its.empty()) continue;
        const int to = its.contains(list[i].LNr) ? list[i].LNr : *its.begin();
        its.erase(to);
        swaps.emplace_back(from, to);
        for (TTeamPlaces::TPlace& place : places.Runners) {
            if (place.LNr == from || place.LNr == to) place.LNr = from + to - place.LNr;
        }
    }
    // Where the team has no such leg it is for the class to refuse them.
    for (std::size_t i = 0; i < list.size(); ++i) {
        TTeamPlaces::TPlace& place = places.Runners[i];
        if (SplitLNr(place.LNr).Leg != list[i].Leg()) place.LNr = list[i].LNr;
    }
    return swaps;
}
