#include "entries/import/KnownTeams.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "imports/ImportLine.h"
#include "tables/dataset/RecordReader.h"

#include <QHash>

TKnownTeams::TKnownTeams(TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                         const QString& numberField) {
    QHash<int, std::map<int, QString>> runners;
    TRecordReader runner(
        teilnStDB, QStringList{TeilnSt::StIdNr, TeilnSt::LNr, TeilnSt::Name, TeilnSt::Vorname});
    while (runner.Next()) {
        TTeamSigns one;
        one.AddRunner(runner.Value(1).toInt(), runner.Value(2).toString(),
                      runner.Value(3).toString());
        runners[runner.Value(0).toInt()].merge(one.Runners);
    }
    TRecordReader team(
        teilnDB, QStringList{Teiln::IdNr, Teiln::ClubNr, Teiln::KatNr, Teiln::StBez, numberField});
    while (team.Next()) {
        if (team.Value(1) == BckClubNr || team.Value(2) == ReserveKatNr) continue;
        TTeam& its = teams_.emplace_back();
        its.IdNr = team.Value(0).toInt();
        if (team.Value(1) != VakantClubNr) its.ClubNr = team.Value(1);
        its.KatNr = team.Value(2);
        its.StBez = team.Value(3).toString();
        its.HasNumber = team.Value(4).toInt() > 0;
        its.Runners = runners.value(its.IdNr);
    }
}

// 0 for another team; the higher, the surer. Whoever shares only one runner with a team of another
// club shares a name.
int TKnownTeams::FitOf(const TTeam& team, const TTeamSigns& signs) {
    const bool isSameKat = team.KatNr == signs.KatNr;
    const bool isSameClub = team.ClubNr == signs.ClubNr;
    const bool knowsClubs = !team.ClubNr.isNull() && !signs.ClubNr.isNull();
    const bool isSameBez = team.StBez.compare(signs.StBez, Qt::CaseInsensitive) == 0;
    const auto common = std::ranges::count_if(signs.Runners, [&](const auto& runner) {
        return std::ranges::any_of(team.Runners,
                                   [&](const auto& its) { return its.second == runner.second; });
    });
    if (common > 0) {
        const bool isWholeTeam = common > 1 && common == std::ssize(signs.Runners);
        const bool isOther =
            isSameKat ? knowsClubs && !isSameClub && common == 1 : !isSameClub || !isWholeTeam;
        return isOther ? 0 : 100 * int(common) + 10 * isSameKat + 5 * isSameClub + 2 * isSameBez;
    }
    if (!isSameKat || !isSameClub || !isSameBez) return 0;
    const bool areEmpty = team.Runners.empty() && signs.Runners.empty();
    return areEmpty ? 2 : !team.StBez.isEmpty();
}

int TKnownTeams::Find(const TTeamSigns& signs, bool onlyWithoutNumber) const {
    const TTeam* found = nullptr;
    int best = 0;
    bool isAmbiguous = false;
    for (const TTeam& team : teams_) {
        if (taken_.contains(team.IdNr) || (onlyWithoutNumber && team.HasNumber)) continue;
        const int fit = FitOf(team, signs);
        if (fit < std::max(best, 1)) continue;
        isAmbiguous = fit == best && !(team.Runners.empty() && signs.Runners.empty());
        if (fit > best) found = &team;
        best = fit;
    }
    if (isAmbiguous) Reject("Mehrere Staffeln passen zu dieser Zeile");
    return found ? found->IdNr : 0;
}
