#include "entries/import/Replaced.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/import/TeamSigns.h"
#include "tables/dataset/RecordReader.h"

TReplaced::TReplaced(TKarteiTable& teilnDB, TKarteiTable& teilnStDB) {
    TRecordReader team(teilnDB,
                       QStringList{Teiln::IdNr, Teiln::KatNr, Teiln::ClubNr, Teiln::StartNr});
    while (team.Next()) {
        teams_[team.Value(0).toInt()] = {
            team.Value(1), team.Value(2), team.Value(3).toInt(), {}, {}};
    }
    const int fieldCount = static_cast<int>(TRunnerHere::Fields.size());
    TRecordReader runner(teilnStDB,
                         TRunnerHere::Fields + QStringList{TeilnSt::StIdNr, TeilnSt::MietChip});
    while (runner.Next()) {
        TTeam& its = teams_[runner.Value(fieldCount).toInt()];
        its.Runners.push_back(TRunnerHere::Of([&](int field) { return runner.Value(field); }));
        if (runner.Value(fieldCount + 1).toBool()) its.MietChips.insert(its.Runners.back().LNr);
    }
}

void TReplaced::AddTeam(int team, int startNr, const QVariant& katNr,
                        const std::optional<QVariant>& clubNr) {
    const TTeam& here = teams_[team];
    counts_[TVerluste::Startnummern] += here.StartNr > 0 && startNr > 0 && here.StartNr != startNr;
    counts_[TVerluste::Kategorien] += !here.KatNr.isNull() && here.KatNr != katNr;
    const bool hasClub = here.ClubNr.toInt() != VakantClubNr;
    counts_[TVerluste::Vereine] += hasClub && clubNr && here.ClubNr != *clubNr;
}

// A card that was rented at the desk stays.
void TReplaced::AddRunners(int team, std::vector<TRunnerFields> runners) {
    const TTeam& here = teams_[team];
    KeepPlaces(runners, here.Runners);
    for (const TRunnerFields& runner : runners) {
        const auto found = std::ranges::find(here.Runners, runner.LNr(), &TRunnerHere::LNr);
        if (found == here.Runners.end()) continue;
        const TRunnerHere& his = *found;
        const QString former = RunnerKey(his.Name, his.Vorname);
        const QString now = RunnerKey(runner.Name.isEmpty() ? his.Name : runner.Name,
                                      runner.Vorname.isEmpty() ? his.Vorname : runner.Vorname);
        counts_[TVerluste::Laeufernamen] += !former.isEmpty() && former != now;
        const bool isKept =
            here.MietChips.contains(his.LNr) && !(runner.MietChip == true && runner.ChipNr > 0);
        counts_[TVerluste::Chipnummern] +=
            his.ChipNr > 0 && !isKept && runner.ChipNr && std::max(*runner.ChipNr, 0) != his.ChipNr;
    }
}
