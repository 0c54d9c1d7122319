#include "entries/import/TeamFinder.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "imports/ImportLine.h"
#include "tables/dataset/RecordReader.h"

// --- Signs ---

// How sure it is that they are the same team; 0: they aren't.
static int SurenessOf(const TTeamSigns& line, const TTeamSigns& team) {
    const bool isNumber = line.Number > 0 && line.Number == team.Number;
    const bool isClub = line.ClubNr == team.ClubNr, isKat = line.KatNr == team.KatNr;
    const bool isBez = line.StBez.compare(team.StBez, Qt::CaseInsensitive) == 0;
    const bool isRunner = line.Runners.intersects(team.Runners);
    const bool isName = isClub && isBez && (isKat || isRunner);
    if (!isNumber && !isName) return 0;
    // One that the list had before may have a new name here.
    const bool mayBeClub = isClub || line.ClubNr.isNull() || team.ClubNr.isNull() ||
                           team.ClubNr == VakantClubNr || line.IsKnown;
    // Without a designation a club may have several. A line that names no club has only the number.
    const bool mayBeOthers =
        line.Runners.isEmpty() || team.Runners.isEmpty() || (isNumber && line.ClubNr.isNull()) ||
        (isBez && !line.IsKnown && (!line.StBez.isEmpty() || (isNumber && isKat)));
    if (!isRunner && !(mayBeOthers && (isName || mayBeClub))) return 0;
    return 1 + 8 * isRunner + 4 * isName + 2 * isKat + isNumber;
}

std::vector<int> FindTeams(const TFileTeams& lines, const std::vector<TTeamSigns>& teams) {
    std::vector<std::tuple<int, int, int>> pairs; // the surest first
    for (int line = 0; line < std::ssize(lines); ++line) {
        for (int team = 0; lines[line] && team < std::ssize(teams); ++team) {
            const int sureness = SurenessOf(*lines[line], teams[team]);
            if (sureness > 0) pairs.emplace_back(-sureness, line, team);
        }
    }
    std::ranges::sort(pairs);
    std::vector<int> teamOf(lines.size(), -1);
    std::vector<bool> isTaken(teams.size());
    for (const auto& [sureness, line, team] : pairs) {
        if (teamOf[line] >= 0 || isTaken[team]) continue;
        teamOf[line] = team;
        isTaken[team] = true;
    }
    return teamOf;
}

// --- Finding ---

// Only our own lists know the number of a vacant place.
void TTeamFinder::ReadTeams(bool isOwn) {
    teams_.clear();
    QHash<int, TTeamSigns> runners;
    TRecordReader runner(teilnStDB_, TRunnerSigns::Fields + QStringList(TeilnSt::StIdNr));
    while (runner.Next()) {
        const int team = runner.Value(TRunnerSigns::Fields.size()).toInt();
        runners[team].AddRunner(TRunnerSigns(runner));
    }
    TRecordReader team(teilnDB_, QStringList{Teiln::IdNr, Teiln::ClubNr, Teiln::KatNr, Teiln::StBez,
                                             settings_.ImportIdentField});
    while (team.Next()) {
        if (team.Value(1) == BckClubNr || team.Value(2) == ReserveKatNr) continue;
        const int idNr = team.Value(0).toInt();
        const bool isVakant = team.Value(1) == VakantClubNr;
        teams_.push_back({.ClubNr = team.Value(1),
                          .KatNr = team.Value(2),
                          .StBez = team.Value(3).toString(),
                          .Runners = runners.value(idNr).Runners,
                          .Number = isVakant && !isOwn ? 0 : team.Value(4).toInt(),
                          .IdNr = idNr});
    }
}

void TTeamFinder::Begin(TFileTeams lines, bool isOwn) {
    const int action = settings_.ImportAction;
    lines_ = std::move(lines);
    ReadTeams(isOwn);
    teamOf_ = FindTeams(lines_, action == iaNeu || action == iaAddAlle ? std::vector<TTeamSigns>()
                                                                       : teams_);
}

const TTeamSigns* TTeamFinder::Team(int line) const {
    return teamOf_.at(line) < 0 ? nullptr : &teams_[teamOf_[line]];
}

TTeamFinder::TTarget TTeamFinder::Find(int line) {
    const int action = settings_.ImportAction;
    if (action == iaNeu || action == iaAddAlle) return ttNew;
    if (!lines_.at(line)) Reject("Staffel wurde nicht importiert");
    const TTeamSigns& signs = *lines_[line];
    const auto hasNumber = [&](const TTeamSigns& team) { return team.Number == signs.Number; };
    const auto count = signs.Number > 0 ? std::ranges::count_if(teams_, hasNumber) : 0;
    const bool isByEntry = settings_.ImportIdentField == Teiln::EntryIdNr;
    const QString ident = isByEntry ? "Melde Id" : "Startnummer";
    if (count > 1 && signs.ClubNr.isNull()) Reject(ident + " nicht eindeutig");
    if (Team(line) && teilnDB_.Locate(Teiln::IdNr, Team(line)->IdNr)) {
        return action == iaAdd ? ttUntouched : ttFound;
    }
    // Two sources may give the same ids, but nobody else can start with that number.
    if (count > 0 && (action == iaUpdate || !isByEntry)) {
        Reject("Unter dieser Nummer ist eine andere Staffel");
    }
    const bool hasAny = !signs.ClubNr.isNull() || !signs.StBez.isEmpty() || !signs.Runners.empty();
    if (signs.Number < 1 && (action == iaUpdate || !hasAny)) Reject(ident + " fehlt");
    if (action == iaUpdate) Reject(ident + " unbekannt");
    return ttNew;
}
