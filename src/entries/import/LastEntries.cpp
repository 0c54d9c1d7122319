#include "entries/import/LastEntries.h"

#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/import/runners/RunnerPlaces.h"
#include "tables/dataset/RecordReader.h"

TLastEntries::TLastEntries(const QString& wkVerz, int command, bool isXML, TKarteiTable& teilnStDB)
    : TLastLines(wkVerz, isXML ? XMLCommand : command, command),
      isXML_(isXML),
      firstRunner_(isXML ? TeamFeld::FirstRunnerXML : TeamFeld::FirstRunnerCSV),
      teilnStDB_(teilnStDB) {}

// --- What stays said ---

// Of fields that are one statement the first one has their count.
static TImportLine WithFormer(const TImportLine& line, const TImportLine& former,
                              const std::map<int, int>& statements) {
    const int last = std::max(line.Count(), former.Count());
    QStringList fields;
    while (fields.size() < last) {
        const int field = static_cast<int>(fields.size()) + 1;
        const auto statement = statements.find(field);
        const int count = statement == statements.end() ? 1 : statement->second;
        const QStringList said = line.Texts(field, count);
        fields += said.join(QString()).isEmpty() ? former.Texts(field, count) : said;
    }
    return TImportLine::Of({}, fields);
}

std::vector<TImportLine> WithFormer(std::vector<TImportLine> runners,
                                    const std::vector<TImportLine>& former, int first, int team,
                                    TKarteiTable& teilnStDB) {
    const auto signsOf = [&](const std::vector<TImportLine>& lines) {
        std::vector<TRunnerSigns> signs;
        for (const TImportLine& line : lines) {
            signs.push_back(SignsOf(TRunnerFields(line, first), teilnStDB));
        }
        return signs;
    };
    const std::vector<TRunnerSigns> list = signsOf(runners), last = signsOf(former);
    const TTeamPlaces pairs = FindPlaces(list, last, {});
    std::set<int> known;
    for (std::size_t i = 0; i < list.size(); ++i) {
        const int his = pairs.Runners[i].Former;
        if (his < 0) continue;
        known.insert(his);
        runners[i] = WithFormer(runners[i], former[his], {{first + TRunnerFields::Card, 2}});
    }
    const auto isReplaced = [&](int lNr) {
        return std::ranges::find(list, lNr, &TRunnerSigns::LNr) != list.end();
    };
    for (int i = 0; i < std::ssize(last); ++i) {
        if (known.contains(i) || isReplaced(last[i].LNr)) continue;
        // Who has gone with a leg of the team's former class must be told again.
        if (teilnStDB.FindKey({team, last[i].LNr})) runners.push_back(former[i]);
    }
    return runners;
}

// --- Teams ---

static TImportLine RunnerLine(const TImportLine& line, int first) {
    return TImportLine::Of({}, line.Texts(first, TRunnerFields::Count));
}

static std::vector<TImportLine> RunnerLines(const TImportLine& team, int first) {
    std::vector<TImportLine> runners;
    for (; !TRunnerFields(team, first).IsEnd; first += TRunnerFields::Count) {
        runners.push_back(RunnerLine(team, first));
    }
    return runners;
}

// With what the former ones of that line have said.
QString TLastEntries::WithRunners(const TImportLine& team, const std::vector<TImportLine>& runners,
                                  int idNr) const {
    QStringList fields = team.Texts(1, firstRunner_ - 1);
    fields[GoneField - 1].clear(); // it is there again
    for (const TImportLine& runner :
         WithFormer(runners, RunnerLines(team, firstRunner_), 1, idNr, teilnStDB_)) {
        fields += runner.Texts(1, TRunnerFields::Count);
    }
    return JoinFields(fields);
}

void TLastEntries::TellTeam(const TTeamFinder& finder, int place, int idNr, const TImportLine& line,
                            const TPlaces& refused, const QString& club) {
    const TLastTeam last = finder.LastOf(place);
    TImportLine team = TImportLine::Of({}, line.Texts(1, firstRunner_ - 1)), itsClub(club);
    if (finder.FormerOf(place)) { // else it is new here
        const TImportLine former = Team(last), formerClub(All().at(last).back());
        // Without its number it is the same club.
        const bool isClub =
            team.Texts(TeamFeld::ClubTexts, 2) == former.Texts(TeamFeld::ClubTexts, 2);
        team = WithFormer(team, former, {{TeamFeld::ClubNr, isClub ? 1 : 3}, {TeamFeld::KatNr, 3}});
        if (TClubLineImport::KeyOf(team, TeamFeld::ClubNr) == KeyOf(formerClub)) {
            itsClub = WithFormer(itsClub, formerClub, {});
        }
    }
    std::vector<TImportLine> runners = RunnerLines(line, firstRunner_);
    for (const int runner : refused) runners.erase(runners.begin() + runner);
    QStringList lines{WithRunners(team, runners, idNr)};
    if (isXML_) lines += itsClub.Joined();
    told_.insert(last);
    now_[idNr] = lines;
}

const TLastLines& TLastEntries::Finish(const TTeamFinder& finder) {
    for (const TLastTeam team : finder.MissingTeams()) {
        if (!All().contains(team)) continue; // no list has had it
        QStringList lines = All().at(team);
        if (!HasGone(team)) lines.front().prepend('-');
        Keep(team, lines);
    }
    for (const auto& [team, lines] : TTeams(All())) {
        const bool isTold = told_.contains(team);
        if (!isTold && !now_.contains(team)) continue;
        Forget(team);
        // Who has withdrawn from the place that another one has now stays away.
        if (!isTold && finder.HasWithdrawn(team)) Keep({team.IdNr, true}, lines);
    }
    for (const auto& [team, lines] : now_) Keep(team, lines);
    return *this;
}

void TLastEntries::KeepRunners(TLastTeam last, int idNr, const std::vector<TImportLine>& runners,
                               int first) {
    std::vector<TImportLine> lines;
    for (const TImportLine& line : runners) lines.push_back(RunnerLine(line, first));
    QStringList said = All().at(last);
    said.front() = WithRunners(Team(last), lines, idNr);
    Keep(last, said);
}

// --- Clubs ---

QString TLastEntries::KeyOf(const TImportLine& club) const {
    return TClubLineImport::KeyOf(club, isXML_ ? TClubLineImport::NrField : TeamFeld::ClubNr);
}

// A club that the list knows is the one in which all teams are that had come with it.
TLastEntries::TClubs TLastEntries::Clubs(const TTeamFinder& finder,
                                         const std::vector<TImportLine>& lines, TDataSet& teilnDB,
                                         TDataSet& clubDB) const {
    constexpr int Several = -1;
    TClubs clubs;
    const std::map<int, TLastTeam> known = finder.TeamsWithFormer();
    for (TRecordReader team(teilnDB, QStringList{Teiln::IdNr, Teiln::ClubNr}); team.Next();) {
        const auto last = known.find(team.Value(0).toInt());
        const int clubNr = team.Value(1).toInt();
        if (last == known.end() || clubNr == VakantClubNr) continue;
        const TImportLine club(All().at(last->second).back());
        const QString name = ';' + KeyOf(club).section(';', 1); // all that some lists have
        for (const QString& key : {KeyOf(club), name}) {
            const auto former = clubs.constFind(key);
            const bool isAlone = former == clubs.constEnd() || former->ClubNr == clubNr;
            clubs.insert(key, {isAlone ? clubNr : Several, club});
        }
    }
    AddRenamed(clubs, finder, lines, clubDB);
    return clubs;
}

// They have another name in the list, with the same id and all their teams.
void TLastEntries::AddRenamed(TClubs& known, const TTeamFinder& finder,
                              const std::vector<TImportLine>& lines, TDataSet& clubDB) const {
    const auto keyOf = [](const TImportLine& line) {
        return TClubLineImport::KeyOf(line, TeamFeld::ClubNr);
    };
    QHash<int, QString> keys; // of the file, by the team's IdNr
    for (int i = 0; i < std::ssize(lines); ++i) keys[finder.TeamOf(i)] = keyOf(lines[i]);
    QHash<QString, QSet<QString>> names; // those that the teams of a club have now
    for (const auto& [team, last] : finder.TeamsWithFormer()) {
        names[keyOf(Team(last))] += keys.value(team);
    }
    QHash<QString, int> clubs; // of an id: some sources give one to several
    for (auto club = names.cbegin(); club != names.cend(); ++club) {
        ++clubs[club.key().section(';', 0, 0)];
    }
    TClubs renamed;
    QHash<int, int> newNames; // of a club here
    for (auto club = names.cbegin(); club != names.cend(); ++club) {
        const QString &key = club.key(), now = *club->cbegin(), id = key.section(';', 0, 0);
        const bool isSame =
            !id.isEmpty() && clubs[id] == 1 && club->size() == 1 && now.startsWith(id + ';');
        if (!isSame || known.contains(now) || !known.contains(key)) continue;
        TClubLineImport::TFormer former = known[key];
        // The desk may have put its teams into another one.
        former.ClubNr =
            FindNamedClub(clubDB, id.toInt(), key.section(';', 1, 1), key.section(';', 2))
                .value_or(former.ClubNr);
        renamed.insert(now, former);
        ++newNames[former.ClubNr];
    }
    // Where several were one here until now each becomes its own.
    for (auto club = renamed.cbegin(); club != renamed.cend(); ++club) {
        if (newNames[club->ClubNr] == 1) known.insert(club.key(), *club);
    }
}
