#include "entries/import/TeamFinder.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "imports/ImportLine.h"
#include "tables/dataset/RecordReader.h"

// --- Signs ---

namespace {

// How many runners both have.
int CommonRunners(const TTeamSigns& line, const TTeamSigns& team, TLikeness least = lkKnown) {
    QSet<QString> names;
    for (const TRunnerSigns& runner : line.Runners) {
        const auto isHe = [&](const TRunnerSigns& its) { return Compare(runner, its) >= least; };
        if (std::ranges::any_of(team.Runners, isHe)) names += runner.Key;
    }
    return static_cast<int>(names.size());
}

// Both have runners, and none of them is the same.
bool HaveOtherRunners(const TTeamSigns& line, const TTeamSigns& team) {
    return !line.Runners.empty() && !team.Runners.empty() && CommonRunners(line, team) == 0;
}

bool HaveOnLeg(const TTeamSigns& line, const TTeamSigns& team, TLikeness least) {
    return std::ranges::any_of(line.Runners, [&](const TRunnerSigns& runner) {
        return std::ranges::any_of(team.Runners, [&](const TRunnerSigns& its) {
            return runner.LNr == its.LNr && Compare(runner, its) >= least;
        });
    });
}

bool AreOthers(const QVariant& a, const QVariant& b) {
    return !a.isNull() && !b.isNull() && a != b;
}

bool AreSameNumbers(int a, int b) {
    return a > 0 && a == b;
}

bool AreOtherNumbers(int a, int b) {
    return a > 0 && b > 0 && a != b;
}

} // namespace

// Its place is vacant since, or another club has it.
static bool IsWithdrawn(const TTeamSigns& here, const TTeamSigns& former) {
    if (here.IsVakant || former.IsVakant) return !former.IsVakant;
    if (!AreOthers(here.ClubNr, former.ClubNr) || CommonRunners(here, former) > 0) return false;
    // The desk has corrected the club of a team without names.
    const bool isClubGone = former.ClubNr == TTeamSigns::NotHere;
    return !(former.Runners.empty() && (here.Runners.empty() || isClubGone));
}

bool IsSameTeam(const TTeamSigns& here, const TTeamSigns& former) {
    if (CommonRunners(here, former) > 0) return true;
    if (AreSameNumbers(here.EntryIdNr, former.EntryIdNr)) return true;
    return here.ClubNr == former.ClubNr && here.KatNr == former.KatNr;
}

// 0 for another team; the higher, the surer.
int TTeamFinder::FitOf(const TTeamSigns& line, const TTeamSigns& team) const {
    const bool hasClub = !line.ClubNr.isNull();
    // An import that makes no teams can only mean one that is here, and fills no vacant place.
    const bool isHere = settings_.ImportAction == iaUpdate && hasClub;
    if (team.IsVakant && isHere && !line.IsOwn) return 0;
    // What one of them doesn't say may be the same.
    const bool isClub = line.ClubNr == team.ClubNr, isKat = line.KatNr == team.KatNr;
    const bool maybeClub = !AreOthers(line.ClubNr, team.ClubNr);
    const bool maybeKat = !AreOthers(line.KatNr, team.KatNr);
    const bool isSameBez = line.StBez.compare(team.StBez, Qt::CaseInsensitive) == 0;
    const bool hasBez = !line.StBez.isEmpty() && !team.StBez.isEmpty();
    const bool isBez = isSameBez && hasBez, maybeBez = isSameBez || !hasBez;
    const bool isId = AreSameNumbers(line.EntryIdNr, team.EntryIdNr);
    const bool maybeId = keptIds_ < 0 || !AreOtherNumbers(line.EntryIdNr, team.EntryIdNr);
    const bool isStartNr = AreSameNumbers(line.StartNr, team.StartNr);
    // An old number that stands alone may be anybody's by now.
    const bool isNumberOnly = !hasClub && line.KatNr.isNull();
    const bool isNumber = isId || (isStartNr && !(isNumberOnly && keptStartNrs_ < 0));
    const bool isConfirmed = isId && keptIds_ > 0 && isClub;
    const auto isMostOf = [&](int runners) {
        return runners > 1 && 2 * runners > std::ssize(line.Runners);
    };
    const int alike = isClub ? CommonRunners(line, team, lkAlike) : 0;
    const int common = isMostOf(alike) ? alike : CommonRunners(line, team);

    std::vector<bool> cases; // in any of them they are the same
    if (common > 0) {
        // Whoever is in both may only share his name, or run for two clubs or classes.
        cases = {isMostOf(common) + isNumber + maybeClub + maybeKat > 1};
    } else if (HaveOnLeg(line, team, lkNone)) {
        cases = {
            isConfirmed,
            isNumber && isClub && isKat && isBez,
            isNumber && isClub && isKat && HaveOnLeg(line, team, lkAlike),
            isNumber && maybeClub && maybeKat && line.IsOwn,
        };
    } else {
        const bool areEmpty = line.Runners.empty() && team.Runners.empty();
        cases = {
            isConfirmed,
            isClub && isKat && isBez,
            isClub && isKat && isSameBez && areEmpty && maybeId,
            isClub && isKat && maybeBez && isHere,
            isNumber && isClub && isBez,
            isNumber && maybeClub && maybeKat && maybeBez,
            isNumber && maybeClub && line.IsOwn,
        };
    }
    if (!std::ranges::count(cases, true)) return 0;
    // Where all the rest agrees that is worth a runner: somebody may have changed teams.
    int fit = common + (isConfirmed || (isNumber && isClub && isKat && isBez));
    for (const bool sign : {isClub && hasClub, isConfirmed, isKat, isSameBez, isId, isStartNr}) {
        fit = 2 * fit + sign;
    }
    return fit + 1;
}

// --- Weighing ---

bool TTeamFinder::SearchesTeams() const {
    return settings_.ImportAction != iaNeu && settings_.ImportAction != iaAddAlle;
}

void TTeamFinder::ReadTeams() {
    QHash<int, TTeamSigns> runners;
    TRecordReader runner(teilnStDB_, TRunnerSigns::Fields + QStringList(TeilnSt::StIdNr));
    while (runner.Next()) {
        const int team = runner.Value(TRunnerSigns::Fields.size()).toInt();
        runners[team].AddRunner(TRunnerSigns(runner));
    }
    TRecordReader team(teilnDB_, QStringList{Teiln::IdNr, Teiln::ClubNr, Teiln::KatNr, Teiln::StBez,
                                             Teiln::EntryIdNr, Teiln::StartNr});
    while (team.Next()) {
        if (team.Value(1) == BckClubNr || team.Value(2) == ReserveKatNr) continue;
        TTeam& its = teams_.emplace_back();
        its.Key = team.Value(0).toInt();
        TTeamSigns& signs = its.Here.emplace();
        signs.IsVakant = team.Value(1) == VakantClubNr;
        if (!signs.IsVakant) signs.ClubNr = team.Value(1); // waits for any team
        signs.KatNr = team.Value(2);
        signs.StBez = team.Value(3).toString();
        signs.EntryIdNr = team.Value(4).toInt();
        signs.StartNr = team.Value(5).toInt();
        signs.Runners = runners.value(its.Key.IdNr).Runners;
        if (signs.StartNr > 0) ++startNrs_[signs.StartNr];
    }
}

// Of teams that are here, or of those that were deleted. Only those that share something with a
// line are looked at.
std::vector<TTeamFinder::TMatch> TTeamFinder::Matches(bool isHere) const {
    QHash<QString, QList<int>> teams; // by a sign
    const auto signsOf = [](const TTeamSigns& team) {
        QStringList signs;
        for (const TRunnerSigns& runner : team.Runners) signs += runner.Key;
        if (team.EntryIdNr > 0) signs += "I" + QString::number(team.EntryIdNr);
        if (team.StartNr > 0) signs += "S" + QString::number(team.StartNr);
        const bool hasClub = !team.ClubNr.isNull();
        signs += 'K' + team.KatNr.toString() +
                 (hasClub ? '/' + team.ClubNr.toString() : ' ' + team.StBez.toCaseFolded());
        return signs;
    };
    for (int i = 0; i < std::ssize(teams_); ++i) {
        if ((teams_[i].Here || teams_[i].IsWithdrawn) != isHere) continue;
        for (const auto* signs : {&teams_[i].Here, &teams_[i].Former}) {
            if (!*signs) continue;
            for (const QString& sign : signsOf(**signs)) teams[sign] += i;
        }
    }
    std::vector<TMatch> matches;
    for (int line = 0; line < std::ssize(lines_); ++line) {
        if (!lines_[line]) continue;
        QSet<int> candidates;
        for (const QString& sign : signsOf(*lines_[line])) {
            for (const int team : teams.value(sign)) candidates += team;
        }
        for (const int team : candidates) {
            // A new one may have got the number of one that has withdrawn.
            if (teams_[team].IsWithdrawn && HaveOtherRunners(*lines_[line], *teams_[team].Former)) {
                continue;
            }
            int fit = 0;
            for (const auto* signs : {&teams_[team].Here, &teams_[team].Former}) {
                if (*signs) fit = std::max(fit, FitOf(*lines_[line], **signs));
            }
            if (fit > 0) matches.push_back({fit, line, team});
        }
    }
    return matches;
}

// The surest first. Among those that are equally sure a line with one choice comes before the
// others; of several empty places one is as good as another.
void TTeamFinder::Assign(std::vector<TMatch> matches, std::vector<int>& teamOf) {
    std::ranges::sort(matches, [](const TMatch& a, const TMatch& b) {
        return std::tuple(-a.Fit, a.Line, a.Team) < std::tuple(-b.Fit, b.Line, b.Team);
    });
    const auto isEmpty = [&](const TMatch& match) {
        const TTeam& team = teams_[match.Team];
        const TTeamSigns &line = *lines_[match.Line], &its = team.Here ? *team.Here : *team.Former;
        return line.Runners.empty() && its.Runners.empty() && line.StBez == its.StBez;
    };
    const auto take = [&](const TMatch& match) {
        teamOf[match.Line] = match.Team;
        teams_[match.Team].IsTaken = true;
    };
    for (auto first = matches.begin(); first != matches.end();) {
        const auto end = std::find_if(first, matches.end(),
                                      [&](const TMatch& match) { return match.Fit != first->Fit; });
        // The choices that each line has left.
        const auto left = [&] {
            std::map<int, std::vector<TMatch>> choices;
            for (auto match = first; match != end; ++match) {
                if (teamOf[match->Line] == None && !teams_[match->Team].IsTaken) {
                    choices[match->Line].push_back(*match);
                }
            }
            return choices;
        };
        for (auto choices = left(); !choices.empty(); choices = left()) {
            bool isAnyTaken = false;
            for (const bool mayBeEmpty : {false, true}) {
                if (isAnyTaken) break;
                for (const auto& [line, its] : choices) {
                    const auto free = std::ranges::find_if(
                        its, [&](const TMatch& match) { return !teams_[match.Team].IsTaken; });
                    const bool isClear =
                        its.size() == 1 || (mayBeEmpty && std::ranges::all_of(its, isEmpty));
                    if (!isClear || free == its.end()) continue;
                    take(*free);
                    isAnyTaken = true;
                }
            }
            if (isAnyTaken) continue;
            for (const auto& [line, its] : choices) {
                teamOf[line] = Several;
                for (const TMatch& match : its) teams_[match.Team].IsInDoubt = true;
            }
        }
        first = end;
    }
}

// How many more of the teams that are known by a runner have their number still than have another
// one. Where two were regrouped, a line that also has runners of the one with its number says
// nothing.
int TTeamFinder::CountKept(int TTeamSigns::*number) const {
    int kept = 0;
    for (int line = 0; line < std::ssize(lines_); ++line) {
        if (teamOf_[line] < 0) continue;
        const TTeamSigns& signs = *lines_[line];
        const auto isKnown = [&](const TTeam& team) {
            const auto hasAny = [&](const std::optional<TTeamSigns>& its) {
                return its && CommonRunners(signs, *its) > 0;
            };
            return team.Here && (hasAny(team.Here) || hasAny(team.Former));
        };
        const auto hasNumber = [&](const TTeam& team) {
            return team.Here && AreSameNumbers(signs.*number, (*team.Here).*number);
        };
        const TTeam& found = teams_[teamOf_[line]];
        if (!isKnown(found)) continue;
        kept += hasNumber(found);
        kept -= AreOtherNumbers(signs.*number, (*found.Here).*number) &&
                std::ranges::none_of(
                    teams_, [&](const TTeam& team) { return hasNumber(team) && isKnown(team); });
    }
    return kept;
}

// A number that the source had given the team before is no news.
bool TTeamFinder::SetsStartNr(int line) const {
    const TTeamSigns& signs = *lines_[line];
    // The number that tells the teams isn't taken from one that the list has without it.
    const bool mayClear = settings_.ImportIdentField == Teiln::EntryIdNr;
    if (signs.IsOwn) return signs.HasStartNrs && (signs.StartNr > 0 || mayClear);
    const TTeamSigns* const former = FormerOf(line);
    const bool isOld = former && former->StartNr == signs.StartNr;
    return signs.StartNr > 0 && (!isOld || settings_.ImportAction == iaUpdate);
}

// Those who have withdrawn or been deleted are teams of their own, which aren't here.
void TTeamFinder::AddFormer(const std::map<TLastTeam, TTeamSigns>& former) {
    std::map<int, int> places;
    for (int i = 0; i < std::ssize(teams_); ++i) places[teams_[i].Key.IdNr] = i;
    for (const auto& [key, signs] : former) {
        const auto place = places.find(key.IdNr);
        const bool isPlace = place != places.end();
        if (!isPlace && !key.HasLeft) {
            teams_.push_back({key, {}, signs});
            continue;
        }
        TTeamSigns none;
        TTeamSigns& here = isPlace ? *teams_[place->second].Here : none;
        const bool isSame = IsSameTeam(here, signs);
        // Unless the list has the very runners by now whom the desk has entered.
        const auto isThere = [&](const std::optional<TTeamSigns>& line) {
            return line && AreSameNumbers(line->EntryIdNr, signs.EntryIdNr) &&
                   CommonRunners(*line, here) > 0;
        };
        if (key.HasLeft ||
            (isSame && IsWithdrawn(here, signs) && std::ranges::none_of(lines_, isThere))) {
            // It was his, and stays with the place.
            if (AreSameNumbers(here.EntryIdNr, signs.EntryIdNr)) here.EntryIdNr = 0;
            // The desk may have entered him anew in another place.
            const bool isBack = std::ranges::any_of(teams_, [&](const TTeam& team) {
                if (!team.Here || team.Key == key) return false;
                const auto told = former.find(team.Key);
                const TTeamSigns& its = told == former.end() ? *team.Here : told->second;
                return its.ClubNr == signs.ClubNr &&
                       2 * CommonRunners(signs, its) > std::ssize(signs.Runners);
            });
            teams_.push_back({key, {}, signs, !isBack && !signs.HasGone, isBack});
        } else if (isSame) {
            teams_[place->second].Former = signs;
        }
    }
    // A vacant place still has the number of the last team there, which may come back as a new one.
    for (TTeam& team : teams_) {
        if (!former.empty() && team.Here && team.Here->IsVakant) team.Here->EntryIdNr = 0;
    }
}

void TTeamFinder::Begin(std::vector<std::optional<TTeamSigns>> lines,
                        const std::map<TLastTeam, TTeamSigns>& former) {
    lines_ = std::move(lines);
    teams_.clear();
    startNrs_.clear();
    teamOf_.assign(lines_.size(), None);
    deletedOf_.assign(lines_.size(), None);
    if (!SearchesTeams()) return;
    ReadTeams();
    AddFormer(former);
    keptIds_ = keptStartNrs_ = 0;
    Assign(Matches(true), teamOf_);
    keptIds_ = CountKept(&TTeamSigns::EntryIdNr);
    keptStartNrs_ = CountKept(&TTeamSigns::StartNr);
    if (keptIds_ != 0 || keptStartNrs_ < 0) {
        std::ranges::fill(teamOf_, None);
        for (TTeam& team : teams_) team.IsTaken = team.IsInDoubt = false;
        Assign(Matches(true), teamOf_);
    }
    std::vector<TMatch> deleted = Matches(false);
    std::erase_if(deleted, [this](const TMatch& match) {
        return teamOf_[match.Line] != None && (TeamOf(match.Line) <= 0 || FormerOf(match.Line));
    });
    Assign(std::move(deleted), deletedOf_);
    if (settings_.ImportAction == iaAdd) return;
    for (int line = 0; line < std::ssize(lines_); ++line) {
        if (TeamOf(line) <= 0 || !SetsStartNr(line)) continue;
        const int startNr = teams_[teamOf_[line]].Here->StartNr;
        if (startNr > 0 && startNr != lines_[line]->StartNr) --startNrs_[startNr];
    }
}

// --- Finding ---

int TTeamFinder::TeamOf(int line) const {
    const int team = teamOf_.at(line);
    if (team == Several) return Several;
    return team < 0 || teams_[team].IsWithdrawn ? 0 : teams_[team].Key.IdNr;
}

// Where deletedOf_ has one the team here has none of its own.
const TTeamFinder::TTeam* TTeamFinder::LastTeam(int line) const {
    const int team = deletedOf_.at(line) >= 0 ? deletedOf_[line] : teamOf_.at(line);
    return team >= 0 && teams_[team].Former ? &teams_[team] : nullptr;
}

TLastTeam TTeamFinder::LastOf(int line) const {
    const TTeam* const team = LastTeam(line);
    return team ? team->Key : 0;
}

const TTeamSigns* TTeamFinder::FormerOf(int line) const {
    const TTeam* const team = TeamOf(line) > 0 ? LastTeam(line) : nullptr;
    return team && !team->IsBack && !team->Key.HasLeft ? &*team->Former : nullptr;
}

std::map<int, TLastTeam> TTeamFinder::TeamsWithFormer() const {
    std::map<int, TLastTeam> teams;
    for (const TTeam& team : teams_) {
        if (team.Here && team.Former) teams.emplace(team.Key.IdNr, team.Key);
    }
    for (int line = 0; line < std::ssize(lines_); ++line) {
        if (FormerOf(line)) teams.emplace(TeamOf(line), LastOf(line));
    }
    return teams;
}

bool TTeamFinder::HasWithdrawn(TLastTeam team) const {
    return std::ranges::any_of(
        teams_, [team](const TTeam& its) { return its.IsWithdrawn && its.Key == team; });
}

std::vector<TLastTeam> TTeamFinder::MissingTeams() const {
    QSet<int> kats;
    bool isOwn = true;
    for (const std::optional<TTeamSigns>& line : lines_) {
        if (!line) return {};
        kats += line->KatNr.toInt();
        isOwn = isOwn && line->IsOwn;
    }
    // The event may be a copy with last year's teams.
    const bool isFirst =
        !isOwn && std::ranges::none_of(teams_, [](const TTeam& its) { return !!its.Former; });
    std::map<int, std::vector<const TTeam*>> known; // by class
    for (const TTeam& team : teams_) {
        if (!team.Here && !team.IsWithdrawn) continue;
        // Of the program's own lists nothing is remembered. They have all teams that are here.
        const bool isKnown = (isOwn || isFirst) && team.Here && !team.Here->IsVakant;
        const std::optional<TTeamSigns>& its = isKnown ? team.Here : team.Former;
        if (its) known[its->KatNr.toInt()].push_back(&team);
    }
    // A class goes with its only team.
    const bool isOfSomeKats = !isFirst && std::ranges::any_of(known, [&](const auto& kat) {
        return !kats.contains(kat.first) && kat.second.size() > 1;
    });
    std::size_t count = 0;
    std::vector<TLastTeam> missing;
    for (const auto& [katNr, teams] : known) {
        if (isOfSomeKats && !kats.contains(katNr)) continue;
        count += teams.size();
        for (const TTeam* team : teams) {
            if (!team->IsTaken && !team->IsInDoubt) missing.push_back(team->Key);
        }
    }
    return !isFirst && 2 * missing.size() > count ? std::vector<TLastTeam>() : missing;
}

QString TTeamFinder::Ident() const {
    return settings_.ImportIdentField == Teiln::EntryIdNr ? "Melde Id" : "Startnummer";
}

int TTeamFinder::NumberOf(const TTeamSigns& signs) const {
    return settings_.ImportIdentField == Teiln::EntryIdNr ? signs.EntryIdNr : signs.StartNr;
}

QString TTeamFinder::WhySeveral(int line) const {
    const int number = NumberOf(*lines_[line]);
    const auto hasNumber = [&](const TTeam& team) {
        return number > 0 && team.Here && NumberOf(*team.Here) == number;
    };
    return std::ranges::count_if(teams_, hasNumber) > 1 ? Ident() + " nicht eindeutig"
                                                        : "Mehrere Staffeln passen zu dieser Zeile";
}

TTeamFinder::TTarget TTeamFinder::Find(int line) {
    if (!SearchesTeams()) return ttNew;
    if (!lines_.at(line)) Reject("Staffel wurde nicht importiert");
    const int action = settings_.ImportAction, idNr = TeamOf(line);
    if (teamOf_[line] >= 0 && teams_[teamOf_[line]].IsWithdrawn) {
        return ttWithdrawn;
    }
    if (idNr == Several) Reject(WhySeveral(line));
    if (idNr > 0 && teilnDB_.Locate(Teiln::IdNr, idNr)) {
        return action == iaAdd ? ttUntouched : ttFound;
    }
    const TTeamSigns& signs = *lines_[line];
    const int number = NumberOf(signs);
    if (number < 1 && (action == iaUpdate || !signs.HasAny())) Reject(Ident() + " fehlt");
    if (action != iaUpdate) return ttNew;
    const auto hasNumber = [&](const TTeam& team) {
        return team.Here && NumberOf(*team.Here) == number;
    };
    Reject(std::ranges::any_of(teams_, hasNumber) ? "Unter dieser Nummer ist eine andere Staffel"
                                                  : Ident() + " unbekannt");
}

bool TTeamFinder::TakeStartNr(int startNr) {
    if (!SearchesTeams()) return true;
    int& teams = startNrs_[startNr];
    if (teams > 0) return false;
    teams = 1;
    return true;
}
