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

void TLastEntries::KeepTeam(int idNr, const TImportLine& line, const TPlaces& refused,
                            const QString& club) {
    TImportLine team = TImportLine::Of({}, line.Texts(1, firstRunner_ - 1)), itsClub(club);
    if (const auto former = All().find(idNr); former != All().end()) {
        const TImportLine last = Team(idNr);
        // Without its number it is the same club.
        const bool isClub =
            team.Texts(TeamFeld::ClubTexts, 2) == last.Texts(TeamFeld::ClubTexts, 2);
        team = WithFormer(team, last, {{TeamFeld::ClubNr, isClub ? 1 : 3}, {TeamFeld::KatNr, 3}});
        const TImportLine formerClub(former->second.back());
        if (TClubLineImport::KeyOf(team, TeamFeld::ClubNr) == KeyOf(formerClub)) {
            itsClub = WithFormer(itsClub, formerClub, {});
        }
    }
    QStringList lines{team.Joined()};
    if (isXML_) lines += itsClub.Joined();
    Keep(idNr, lines);
    std::vector<TImportLine> runners = RunnerLines(line, firstRunner_);
    for (const int place : refused) runners.erase(runners.begin() + place);
    KeepRunners(idNr, runners, 1);
}

void TLastEntries::KeepRunners(int idNr, const std::vector<TImportLine>& runners, int first) {
    QStringList lines = All().at(idNr);
    const TImportLine team(lines.front());
    std::vector<TImportLine> said;
    for (const TImportLine& line : runners) said.push_back(RunnerLine(line, first));
    said = WithFormer(std::move(said), RunnerLines(team, firstRunner_), 1, idNr, teilnStDB_);
    QStringList fields = team.Texts(1, firstRunner_ - 1);
    for (const TImportLine& runner : said) fields += runner.Texts(1, TRunnerFields::Count);
    lines.front() = JoinFields(fields);
    Keep(idNr, lines);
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
    const QSet<int> known = finder.TeamsWithFormer();
    for (TRecordReader team(teilnDB, QStringList{Teiln::IdNr, Teiln::ClubNr}); team.Next();) {
        const int idNr = team.Value(0).toInt(), clubNr = team.Value(1).toInt();
        if (!known.contains(idNr) || clubNr == VakantClubNr) continue;
        const TImportLine club(All().at(idNr).back());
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
    for (const int team : finder.TeamsWithFormer()) names[keyOf(Team(team))] += keys.value(team);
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
