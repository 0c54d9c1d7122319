#include "entries/import/RunnerPlaces.h"

#include "data/schema/FieldNames.h"
#include "entries/import/TeamSigns.h"

const QStringList TRunnerHere::Fields{TeilnSt::LNr,    TeilnSt::Name,    TeilnSt::Vorname,
                                      TeilnSt::DBIdNr, TeilnSt::IOFIdNr, TeilnSt::ChipNr};

TRunnerHere TRunnerHere::Of(const std::function<QVariant(int field)>& value) {
    return {{value(1).toString(), value(2).toString(), value(5).toInt()},
            value(0).toInt(),
            value(3).toString(),
            value(4).toString()};
}

namespace {

bool IsSameText(const QString& a, const QString& b) {
    return !a.isEmpty() && a.compare(b, Qt::CaseInsensitive) == 0;
}

// The signs by which somebody is found, the surest first.
using TSign = bool (*)(const TRunnerFields& runner, const TRunnerHere& here);

bool HasName(const TRunnerFields& runner, const TRunnerHere& here) {
    const QString key = RunnerKey(runner.Name, runner.Vorname);
    return !key.isEmpty() && key == RunnerKey(here.Name, here.Vorname);
}

bool HasCard(const TRunnerFields& runner, const TRunnerHere& here) {
    return here.ChipNr > 0 && runner.ChipNr == here.ChipNr;
}

bool HasId(const TRunnerFields& runner, const TRunnerHere& here) {
    return IsSameText(here.DBIdNr, runner.DBIdNr.value_or(QString())) ||
           IsSameText(here.IOFIdNr, runner.IOFIdNr.value_or(QString()));
}

// Names are corrected, and people marry.
bool HasPartOfName(const TRunnerFields& runner, const TRunnerHere& here) {
    return !here.IsLeer() && !RunnerKey(runner.Name, runner.Vorname).isEmpty() &&
           (IsSameText(here.Name, runner.Name) || IsSameText(here.Vorname, runner.Vorname));
}

// One leg.
class TPlaces {
public:
    explicit TPlaces(std::vector<TRunnerHere> here) : here_(std::move(here)) {
        std::ranges::sort(here_, {}, &TRunnerHere::LNr); // the leg's own comes first
    }

    // Among several who are like that his card tells. With onlySure nobody gets a place then.
    void Find(std::vector<TRunnerFields*>& runners, TSign isHe, bool onlySure = false) {
        std::erase_if(runners, [&](TRunnerFields* runner) {
            const TRunnerHere* found = nullptr;
            for (const TRunnerHere& here : here_) {
                if (taken_.contains(here.LNr) || !isHe(*runner, here)) continue;
                if (onlySure && found && !(here == *found)) return false;
                const bool hasCard = !onlySure && HasCard(*runner, here);
                if (!found || (hasCard && !HasCard(*runner, *found))) found = &here;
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
        for (const TRunnerHere& here : here_) {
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
        const auto his = std::ranges::find(here_, lNr, &TRunnerHere::LNr);
        if (his == here_.end() || his->IsLeer()) return;
        for (const TRunnerHere& here : here_) {
            const bool isOther = (SplitLNr(here.LNr).XtraNr == 0) != (runner.XtraNr == 0);
            if (!isOther || !(here == *his)) continue;
            taken_.insert(here.LNr);
            return;
        }
    }

    std::vector<TRunnerHere> here_;
    std::set<int> taken_;
};

} // namespace

void KeepPlaces(std::span<TRunnerFields> runners, std::vector<TRunnerHere> here) {
    std::map<int, std::vector<TRunnerFields*>> byLeg;
    for (TRunnerFields& runner : runners) byLeg[runner.Leg].push_back(&runner);
    for (auto& [leg, its] : byLeg) {
        std::vector<TRunnerHere> ofLeg;
        std::ranges::copy_if(here, std::back_inserter(ofLeg),
                             [&](const TRunnerHere& one) { return SplitLNr(one.LNr).Leg == leg; });
        if (ofLeg.size() < 2) continue; // nobody has another place there
        TPlaces places(std::move(ofLeg));
        for (const TSign sign : {HasName, HasCard, HasId}) places.Find(its, sign);
        places.Find(its, HasPartOfName, true); // places change as soon as another one counts
        places.PlaceByList(its);
        places.Find(its, HasPartOfName);
        places.PlaceAnywhere(its);
    }
}
