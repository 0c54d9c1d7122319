#include "entries/import/TeamFinder.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "imports/ImportLine.h"
#include "tables/dataset/RecordReader.h"

// --- Signs ---

static bool HaveSimilarRunner(const QSet<QString>& runners, const QSet<QString>& others) {
    return std::ranges::any_of(runners, [&](const QString& runner) {
        return std::ranges::any_of(
            others, [&](const QString& other) { return AreNamesSimilar(runner, other); });
    });
}

// Returns how surely the line means this team, or 0 if it means another one.
static int MatchScore(const TTeamIdentity& line, const TTeamIdentity& team) {
    const bool isNumber = line.Number > 0 && line.Number == team.Number;
    const bool isClub = line.ClubNr == team.ClubNr, isKat = line.KatNr == team.KatNr;
    const bool isBez = isClub && line.StBez.compare(team.StBez, Qt::CaseInsensitive) == 0;
    if (!isNumber && !isBez) return 0;
    const bool isName = isBez && isKat;
    const auto isHere = [&](const QString& runner) { return team.RunnerKeys.contains(runner); };
    const auto runners = static_cast<int>(std::ranges::count_if(line.RunnerKeys, isHere));
    // A runner with a similar name counts only if the team's class or number agrees too: relatives
    // may run for the same club in another class.
    bool isSameTeam =
        runners > 0 || ((isKat || isNumber) && HaveSimilarRunner(line.RunnerKeys, team.RunnerKeys));
    if (!isSameTeam && (line.RunnerKeys.isEmpty() || team.RunnerKeys.isEmpty())) {
        // If the last import contained the team, also accepts another club, since users may have
        // renamed the club.
        const bool mayBeClub = isClub || line.ClubNr.isNull() || team.ClubNr.isNull() ||
                               team.ClubNr == VakantClubNr || line.WasListedById;
        isSameTeam = (isNumber && mayBeClub) || isName;
    } else if (!isSameTeam) {
        isSameTeam = (isNumber && (line.ClubNr.isNull() || (isClub && line.WasListedById))) ||
                     (isName && (isNumber || (line.IsFromOwnExport && !line.StBez.isEmpty())));
    }
    if (!isSameTeam) return 0;
    // An entry id raises the score only if club, class and designation agree too. Some portals give
    // teams new ids each day, so the same id may mean another team.
    const bool isEntryId = isNumber && line.IsNumberEntryId && isName;
    return 1 + 4 * (runners + isEntryId) + 2 * (isBez + isKat) + isNumber;
}

std::vector<int> FindTeams(const TFileTeams& lines, const std::vector<TTeamIdentity>& teams) {
    std::vector<std::tuple<int, int, int>> pairs; // best match first
    for (int line = 0; line < std::ssize(lines); ++line) {
        for (int team = 0; lines[line] && team < std::ssize(teams); ++team) {
            const int score = MatchScore(*lines[line], teams[team]);
            if (score > 0) pairs.emplace_back(-score, line, team);
        }
    }
    std::ranges::sort(pairs);
    std::vector<int> teamOf(lines.size(), -1);
    std::vector<bool> isTaken(teams.size());
    for (const auto& [score, line, team] : pairs) {
        if (teamOf[line] >= 0 || isTaken[team]) continue;
        teamOf[line] = team;
        isTaken[team] = true;
    }
    return teamOf;
}

// --- Finding ---

// Reads the numbers of vacant places only if isOwnExport is set: lists of other programs don't
// contain these numbers.
void TTeamFinder::ReadTeams(bool isOwnExport) {
    teams_.clear();
    QHash<int, TTeamIdentity> runners;
    for (TRecordReader runner(teilnStDB_); runner.Next();) {
        runners[runner[TeilnSt::StIdNr].toInt()].AddRunner(TRunnerIdentity(runner));
    }
    const std::string numberField = settings_.ImportIdentField.toStdString();
    for (TRecordReader team(teilnDB_); team.Next();) {
        if (team[Teiln::ClubNr] == BckClubNr || team[Teiln::KatNr] == ReserveKatNr) continue;
        const int idNr = team[Teiln::IdNr].toInt();
        const bool isVakant = team[Teiln::ClubNr] == VakantClubNr;
        teams_.push_back({.ClubNr = team[Teiln::ClubNr],
                          .KatNr = team[Teiln::KatNr],
                          .StBez = team[Teiln::StBez].toString(),
                          .RunnerKeys = runners.value(idNr).RunnerKeys,
                          .Number = isVakant && !isOwnExport ? 0 : team[numberField].toInt(),
                          .IdNr = idNr});
    }
}

void TTeamFinder::MatchTeams(TFileTeams lines, bool isOwnExport) {
    const int action = settings_.ImportAction;
    lines_ = std::move(lines);
    ReadTeams(isOwnExport);
    teamIndexes_ = FindTeams(
        lines_, action == iaNeu || action == iaAddAlle ? std::vector<TTeamIdentity>() : teams_);
}

const TTeamIdentity* TTeamFinder::Team(int line) const {
    return teamIndexes_.at(line) < 0 ? nullptr : &teams_[teamIndexes_[line]];
}

TTeamFinder::TTarget TTeamFinder::Find(int line) {
    const int action = settings_.ImportAction;
    if (action == iaNeu || action == iaAddAlle) return ttNew;
    if (!lines_.at(line)) Reject("Staffel wurde nicht importiert");
    const TTeamIdentity& identity = *lines_[line];
    const auto hasNumber = [&](const TTeamIdentity& team) {
        return team.Number == identity.Number;
    };
    const auto count = identity.Number > 0 ? std::ranges::count_if(teams_, hasNumber) : 0;
    const bool isByEntry = settings_.ImportIdentField == Teiln::EntryIdNr;
    const QString ident = isByEntry ? "Melde Id" : "Startnummer";
    if (count > 1 && identity.ClubNr.isNull()) Reject(ident + " nicht eindeutig");
    if (Team(line) && teilnDB_.Locate(Teiln::IdNr, Team(line)->IdNr)) {
        return action == iaAdd ? ttSkipped : ttFound;
    }
    // Rejects a line with another team's bib number. But a new team may have another team's entry
    // id, since two programs may assign the same id.
    if (count > 0 && (action == iaUpdate || !isByEntry)) {
        Reject("Unter dieser Nummer ist eine andere Staffel");
    }
    const bool hasAny =
        !identity.ClubNr.isNull() || !identity.StBez.isEmpty() || !identity.RunnerKeys.empty();
    if (identity.Number < 1 && (action == iaUpdate || !hasAny)) Reject(ident + " fehlt");
    if (action == iaUpdate) Reject(ident + " unbekannt");
    return ttNew;
}
