#include "entries/import/Replaced.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/import/TeamSigns.h"
#include "tables/dataset/RecordReader.h"

TReplaced::TReplaced(TKarteiTable& teilnDB, TKarteiTable& teilnStDB) {
    TRecordReader team(teilnDB,
                       QStringList{Teiln::IdNr, Teiln::KatNr, Teiln::ClubNr, Teiln::StartNr});
    while (team.Next()) {
        teams_[team.Value(0).toInt()] = {team.Value(1), team.Value(2), team.Value(3).toInt(), {}};
    }
    TRecordReader runner(teilnStDB,
                         QStringList{TeilnSt::StIdNr, TeilnSt::LNr, TeilnSt::Name, TeilnSt::Vorname,
                                     TeilnSt::ChipNr, TeilnSt::MietChip});
    while (runner.Next()) {
        teams_[runner.Value(0).toInt()].Runners[runner.Value(1).toInt()] = {
            runner.Value(2).toString(), runner.Value(3).toString(), runner.Value(4).toInt(),
            runner.Value(5).toBool()};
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
void TReplaced::AddRunners(int team, std::span<const TRunnerFields> runners) {
    const std::map<int, TRunner>& here = teams_[team].Runners;
    for (const TRunnerFields& runner : runners) {
        const auto found = here.find(runner.LNr());
        if (found == here.end()) continue;
        const TRunner& his = found->second;
        TTeamSigns former, now;
        former.AddRunner(0, his.Name, his.Vorname);
        now.AddRunner(0, runner.Name.isEmpty() ? his.Name : runner.Name,
                      runner.Vorname.isEmpty() ? his.Vorname : runner.Vorname);
        counts_[TVerluste::Laeufernamen] +=
            !former.Runners.empty() && former.Runners != now.Runners;
        const bool isKept = his.MietChip && !(runner.MietChip == true && runner.ChipNr > 0);
        counts_[TVerluste::Chipnummern] +=
            his.ChipNr > 0 && !isKept && runner.ChipNr && std::max(*runner.ChipNr, 0) != his.ChipNr;
    }
}
