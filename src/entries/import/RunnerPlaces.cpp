#include "entries/import/RunnerPlaces.h"

#include "data/schema/FieldNames.h"
#include "entries/import/TeamSigns.h"

const QStringList TRunnerSigns::Fields{TeilnSt::LNr,    TeilnSt::Name,    TeilnSt::Vorname,
                                       TeilnSt::DBIdNr, TeilnSt::IOFIdNr, TeilnSt::ChipNr};

TRunnerSigns::TRunnerSigns(const std::function<QVariant(int field)>& value)
    : TLaeufer(value(1).toString(), value(2).toString(), value(5).toInt()),
      LNr(value(0).toInt()),
      DBIdNr(value(3).toString()),
      IOFIdNr(value(4).toString()),
      Key(RunnerKey(Name, Vorname)) {}

TRunnerSigns::TRunnerSigns(const TRunnerFields& runner)
    : TLaeufer(runner.Name, runner.Vorname, runner.ChipNr.value_or(0)),
      LNr(runner.LNr()),
      DBIdNr(runner.DBIdNr.value_or(QString())),
      IOFIdNr(runner.IOFIdNr.value_or(QString())),
      Key(RunnerKey(Name, Vorname)) {}

namespace {

using TPeople = std::vector<TRunnerSigns>;

bool IsSameText(const QString& a, const QString& b) {
    return !a.isEmpty() && a.compare(b, Qt::CaseInsensitive) == 0;
}

// The signs by which somebody is found, the surest first.
using TSign = bool (*)(const TRunnerSigns& a, const TRunnerSigns& b);

bool HasName(const TRunnerSigns& a, const TRunnerSigns& b) {
    return !a.IsNobody() && a.Key == b.Key;
}

bool HasCard(const TRunnerSigns& a, const TRunnerSigns& b) {
    return a.ChipNr > 0 && a.ChipNr == b.ChipNr;
}

bool HasId(const TRunnerSigns& a, const TRunnerSigns& b) {
    return IsSameText(a.DBIdNr, b.DBIdNr) || IsSameText(a.IOFIdNr, b.IOFIdNr);
}

// Names are corrected, and people marry.
bool HasPartOfName(const TRunnerSigns& a, const TRunnerSigns& b) {
    return !a.IsNobody() && !b.IsNobody() &&
           (IsSameText(a.Name, b.Name) || IsSameText(a.Vorname, b.Vorname));
}

// One leg.
class TPlaces {
public:
    explicit TPlaces(TPeople here) : here_(std::move(here)) {
        std::ranges::sort(here_, {}, &TRunnerSigns::LNr); // the leg's own comes first
    }

    // Among several who are like that his card tells. With onlySure nobody gets a place then.
    void Find(std::vector<TRunnerFields*>& runners, TSign isHe, bool onlySure = false) {
        std::erase_if(runners, [&](TRunnerFields* runner) {
            const TRunnerSigns signs(*runner);
            const TRunnerSigns* found = nullptr;
            for (const TRunnerSigns& here : here_) {
                if (taken_.contains(here.LNr) || !isHe(signs, here)) continue;
                if (onlySure && found && !(here == *found)) return false;
                const bool hasCard = !onlySure && HasCard(signs, here);
                if (!found || (hasCard && !HasCard(signs, *found))) found = &here;
            }
            if (found) Take(*runner, found->LNr);
            return found != nullptr;
        });
    }

    void PlaceByList(std::vector<TRunnerFields*>& runners) {
        std::erase_if(runners, [&](TRunnerFields* runner) {
            const bool isLeft = !taken_.contains(runner->LNr());
            if (isLeft) Take(*runner, runner->LNr());
            return isLeft;
        });
    }

    // Nobody gets a place with another's run: those that are left may have some.
    void PlaceAnywhere(const std::vector<TRunnerFields*>& runners) {
        for (const TRunnerSigns& here : here_) {
            if (!here.IsLeer()) taken_.insert(here.LNr);
        }
        for (TRunnerFields* runner : runners) {
            int lNr = XtraLNr(runner->Leg, 1);
            while (taken_.contains(lNr)) ++lNr;
            Take(*runner, lNr);
        }
    }

private:
    // With the other record of the same person.
    void Take(TRunnerFields& runner, int lNr) {
        if (lNr != runner.LNr()) runner.XtraNr = SplitLNr(lNr).XtraNr;
        taken_.insert(lNr);
        const auto his = std::ranges::find(here_, lNr, &TRunnerSigns::LNr);
        if (his == here_.end() || his->IsLeer()) return;
        for (const TRunnerSigns& here : here_) {
            const bool isOther = (SplitLNr(here.LNr).XtraNr == 0) != (runner.XtraNr == 0);
            if (!isOther || !(here == *his)) continue;
            taken_.insert(here.LNr);
            return;
        }
    }

    TPeople here_;
    std::set<int> taken_;
};

} // namespace

bool MayBeSame(const TRunnerSigns& a, const TRunnerSigns& b) {
    return HasName(a, b) || HasId(a, b) || HasPartOfName(a, b);
}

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

void KeepPlaces(std::span<TRunnerFields> runners, TPeople here) {
    std::map<int, std::vector<TRunnerFields*>> byLeg;
    for (TRunnerFields& runner : runners) byLeg[runner.Leg].push_back(&runner);
    for (auto& [leg, its] : byLeg) {
        TPeople ofLeg;
        std::ranges::copy_if(here, std::back_inserter(ofLeg),
                             [&](const TRunnerSigns& one) { return one.Leg() == leg; });
        if (ofLeg.size() < 2) continue; // nobody has another place there
        TPlaces places(std::move(ofLeg));
        for (const TSign sign : {HasName, HasCard, HasId}) places.Find(its, sign);
        places.Find(its, HasPartOfName, true); // places change as soon as another one counts
        places.PlaceByList(its);
        places.Find(its, HasPartOfName);
        places.PlaceAnywhere(its);
    }
}

// --- The whole team ---

namespace {

constexpr int None = -1;

// People of two sides, each one with at most one of the other.
class TPairs {
public:
    TPairs(const TPeople& people, const TPeople& others)
        : people_(people), others_(others), of_(people.size(), None), taken_(others.size()) {}

    int Of(int person) const { return of_[person]; }
    bool IsTaken(int other) const { return taken_[other]; }
    void Take(int person, int other) {
        of_[person] = other;
        taken_[other] = true;
    }

    // On the same leg first: somebody may run two.
    void Find(const std::function<bool(const TRunnerSigns& a, const TRunnerSigns& b)>& isHe) {
        for (const bool isSameLeg : {true, false}) {
            for (int i = 0; i < std::ssize(people_); ++i) {
                for (int j = 0; of_[i] == None && j < std::ssize(others_); ++j) {
                    const bool mayBe =
                        !taken_[j] && (people_[i].Leg() == others_[j].Leg()) == isSameLeg;
                    if (mayBe && isHe(people_[i], others_[j])) Take(i, j);
                }
            }
        }
    }

private:
    const TPeople &people_, &others_;
    std::vector<int> of_;
    std::vector<bool> taken_;
};

// A name that was corrected where it stands. Another id is another person.
bool IsCorrected(const TRunnerSigns& a, const TRunnerSigns& b) {
    const auto areOthers = [](const QString& id, const QString& other) {
        return !id.isEmpty() && !other.isEmpty() && id != other;
    };
    return a.LNr == b.LNr && HasPartOfName(a, b) && !areOthers(a.DBIdNr, b.DBIdNr) &&
           !areOthers(a.IOFIdNr, b.IOFIdNr);
}

bool HasPartOfNameOnLeg(const TRunnerSigns& a, const TRunnerSigns& b) {
    return a.Leg() == b.Leg() && HasPartOfName(a, b);
}

class TTeam {
public:
    TTeam(std::span<const TRunnerFields> runners, const TPeople& here)
        : list_(runners.begin(), runners.end()),
          here_(WithoutSecondRecords(here)),
          places_(list_, here_) {
        for (const TRunnerSigns& one : here) ++records_[one.Leg()];
        for (const TSign sign : {HasName, HasId}) places_.Find(sign);
    }

    void FindByFormer(const std::vector<TRunnerFields>& runners, const std::map<int, int>& stoodOn,
                      TTeamPlaces& result) {
        const TPeople former(runners.begin(), runners.end());
        TPeople before = here_;
        for (TRunnerSigns& one : before) {
            const auto lNr = stoodOn.find(one.LNr);
            if (lNr != stoodOn.end()) one.LNr = lNr->second;
        }
        TPairs own(list_, former), records(former, before);
        for (const TSign sign : {HasName, HasId, IsCorrected}) own.Find(sign);
        for (const TSign sign : {HasName, HasId, HasPartOfNameOnLeg}) records.Find(sign);
        for (TPairs* const pairs : {&own, &records}) {
            pairs->Find([this](const auto& a, const auto& b) {
                return a.IsNobody() && b.IsNobody() && MayChange(a, b);
            });
        }
        records.Find([](const auto& a, const auto& b) { return a.LNr == b.LNr; });
        records.Find([this](const auto& a, const auto& b) { return MayChange(a, b); });

        result.HasNewOrder = false;
        for (int i = 0; i < std::ssize(list_); ++i) {
            const int its = result.Runners[i].Former = own.Of(i);
            if (its == None) continue;
            const bool isMoved = !list_[i].IsNobody() && list_[i].Leg() != former[its].Leg();
            result.HasNewOrder = result.HasNewOrder || isMoved;
            TakeRecord(i, records.Of(its));
        }
        // The places of those whom the list has no more.
        TPairs gone(list_, former);
        gone.Find([&](const TRunnerSigns& a, const TRunnerSigns& b) {
            const int i = IndexOf(a, list_), its = IndexOf(b, former);
            if (own.IsTaken(its) || !MayChange(a, b) || !TakeRecord(i, records.Of(its)))
                return false;
            // Where the desk has entered another one by now, nobody doesn't replace him.
            const bool isOther = !MayBeSame(b, here_[records.Of(its)]);
            result.Runners[i].Former = a.IsNobody() && isOther ? its : None;
            return true;
        });
    }

    void FindRest() {
        for (int i = 0; i < std::ssize(list_); ++i) isKnown_.push_back(places_.Of(i) != None);
        places_.Find(HasPartOfNameOnLeg);
        places_.Find([this](const auto& a, const auto& b) { return MayChange(a, b); });
    }

    // With the place that he has now; that of the list for somebody who has none yet.
    TRunnerFields Placed(int runner, TRunnerFields fields) const {
        const int place = places_.Of(runner);
        if (place == None) return fields;
        const auto [leg, xtraNr] = SplitLNr(here_[place].LNr);
        if (isKnown_[runner] || leg != fields.Leg) fields.XtraNr = xtraNr;
        fields.Leg = leg;
        return fields;
    }
    bool HasPlace(int runner) const {
        const int leg = list_[runner].Leg();
        return places_.Of(runner) != None || !records_.contains(leg) || records_.at(leg) > 1;
    }

private:
    static int IndexOf(const TRunnerSigns& one, const TPeople& people) {
        return static_cast<int>(&one - people.data());
    }

    // On legs that several run people get their places there: see KeepPlaces.
    bool MayChange(const TRunnerSigns& a, const TRunnerSigns& b) const {
        const auto isAlone = [this](const TRunnerSigns& one) {
            const auto records = records_.find(one.Leg());
            return one.LNr == one.Leg() && (records == records_.end() || records->second == 1);
        };
        return a.Leg() == b.Leg() || (isAlone(a) && isAlone(b));
    }

    bool TakeRecord(int runner, int record) {
        if (record == None || places_.Of(runner) != None || places_.IsTaken(record)) return false;
        places_.Take(runner, record);
        return true;
    }

    const TPeople list_, here_;
    std::map<int, int> records_; // how many a leg has
    TPairs places_;              // of the list, in here_
    std::vector<bool> isKnown_;  // by name, id or the last line
};

} // namespace

TTeamPlaces FindPlaces(std::span<const TRunnerFields> runners,
                       const std::vector<TRunnerFields>* former, const TPeople& here,
                       const std::map<int, int>& stoodOn) {
    TTeamPlaces result{std::vector<TTeamPlaces::TPlace>(runners.size())};
    TTeam team(runners, here);
    if (former) team.FindByFormer(*former, stoodOn, result);
    team.FindRest();
    std::vector<TRunnerFields> placed;
    for (int i = 0; i < std::ssize(runners); ++i) placed.push_back(team.Placed(i, runners[i]));
    KeepPlaces(placed, here);
    for (int i = 0; i < std::ssize(runners); ++i) {
        if (team.HasPlace(i)) result.Runners[i].LNr = placed[i].LNr();
    }
    return result;
}

std::vector<std::pair<int, int>> TakeLegsOfList(std::span<const TRunnerFields> runners,
                                                const TPeople& here, TTeamPlaces& places) {
    std::map<int, std::set<int>> records; // by leg
    for (const TRunnerSigns& one : here) records[one.Leg()].insert(one.LNr);
    std::map<int, std::set<int>> free;
    for (const TRunnerSigns& one : WithoutSecondRecords(here)) free[one.Leg()].insert(one.LNr);
    std::vector<std::size_t> others; // who have to move
    for (std::size_t i = 0; i < runners.size(); ++i) {
        const int lNr = places.Runners[i].LNr, leg = SplitLNr(lNr).Leg;
        if (leg == runners[i].Leg) {
            free[leg].erase(lNr);
        } else if (records[leg].contains(lNr)) {
            others.push_back(i);
        }
    }
    std::vector<std::pair<int, int>> swaps;
    for (const std::size_t i : others) {
        const int leg = runners[i].Leg, from = places.Runners[i].LNr;
        std::set<int>& its = free[leg];
        if (its.empty() && records[leg].size() > 1) { // one more extra runner
            its.insert(*records[leg].rbegin() + 1);
            records[leg].insert(*its.begin());
        }
        const bool isThere = SplitLNr(from).Leg == leg; // by an exchange before
        if (isThere) its.erase(from);
        if (isThere || its.empty()) continue;
        const int to = its.contains(runners[i].LNr()) ? runners[i].LNr() : *its.begin();
        its.erase(to);
        swaps.emplace_back(from, to);
        for (TTeamPlaces::TPlace& place : places.Runners) {
            if (place.LNr == from || place.LNr == to) place.LNr = from + to - place.LNr;
        }
    }
    // Where the team has no such leg it is for the class to refuse them.
    for (std::size_t i = 0; i < runners.size(); ++i) {
        TTeamPlaces::TPlace& place = places.Runners[i];
        if (SplitLNr(place.LNr).Leg != runners[i].Leg) place.LNr = runners[i].LNr();
    }
    return swaps;
}
