#include "entries/import/Replaced.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

TReplaced::TReplaced(TKarteiTable& teilnDB, TKarteiTable& teilnStDB) : teilnStDB_(teilnStDB) {
    TRecordReader team(teilnDB, QStringList{Teiln::IdNr, Teiln::KatNr, Teiln::ClubNr,
                                            Teiln::StartNr, Teiln::AKKen});
    while (team.Next()) {
        teams_[team.Value(0).toInt()] = {.KatNr = team.Value(1),
                                         .ClubNr = team.Value(2),
                                         .StartNr = team.Value(3).toInt(),
                                         .IsAK = team.Value(4).toBool()};
    }
    const int fieldCount = static_cast<int>(TRunnerSigns::Fields.size());
    TRecordReader runner(teilnStDB,
                         TRunnerSigns::Fields + QStringList{TeilnSt::StIdNr, TeilnSt::MietChip});
    while (runner.Next()) {
        TTeam& its = teams_[runner.Value(fieldCount).toInt()];
        its.Runners.emplace_back(runner);
        if (runner.Value(fieldCount + 1).toBool()) its.MietChips.insert(its.Runners.back().LNr);
    }
}

void TReplaced::AddTeam(int team, int startNr, const QVariant& katNr,
                        const std::optional<QVariant>& clubNr, std::optional<bool> isAK) {
    const TTeam& here = teams_[team];
    counts_[TVerluste::Startnummern] += here.StartNr > 0 && startNr > 0 && here.StartNr != startNr;
    const bool hasKat = katNr.toInt() > 0; // one that is here
    counts_[TVerluste::Kategorien] += !here.KatNr.isNull() && hasKat && here.KatNr != katNr;
    const bool hasClub = here.ClubNr.toInt() != VakantClubNr;
    counts_[TVerluste::Vereine] += hasClub && clubNr && here.ClubNr != *clubNr;
    counts_[TVerluste::AKAngaben] += isAK && here.IsAK != *isAK;
}

// A leg gets another runner, and a card is lost that nobody of the team has in the list. One that
// was rented at the desk stays.
void TReplaced::AddRunners(int team, const std::vector<TRunnerFields>& runners) {
    const TTeam& here = teams_[team];
    const auto whoHas = [&](int lNr) {
        const auto found = std::ranges::find(here.Runners, lNr, &TRunnerSigns::LNr);
        return found == here.Runners.end() ? nullptr : &*found;
    };
    const std::vector<TRunnerSigns> list = SignsOf(runners, teilnStDB_);
    const TTeamPlaces places = FindPlaces(list, {}, here.Runners);
    TTeamPlaces onLegs = places;
    TakeLegsOfList(list, here.Runners, onLegs);
    for (std::size_t i = 0; i < runners.size(); ++i) {
        const TRunnerFields& runner = runners[i];
        if (const TRunnerSigns* const former = whoHas(onLegs.Runners[i].LNr)) {
            const QString now =
                RunnerKey(runner.Name.isEmpty() ? former->Name : runner.Name,
                          runner.Vorname.isEmpty() ? former->Vorname : runner.Vorname);
            counts_[TVerluste::Laeufernamen] += !former->IsNobody() && former->Key != now;
        }
        const TRunnerSigns* const his = whoHas(places.Runners[i].LNr);
        if (!his || his->ChipNr <= 0 || (!runner.ChipNr && Compare(list[i], *his))) continue;
        const auto hasIt = [&](const TRunnerFields& mate) { return mate.ChipNr == his->ChipNr; };
        const bool isRented = here.MietChips.contains(his->LNr);
        const bool isKept = isRented && !(runner.MietChip == true && runner.ChipNr > 0);
        counts_[TVerluste::Chipnummern] += !isKept && std::ranges::none_of(runners, hasIt);
    }
}
