/*
 * Compares the tables of classes, clubs, teams and runners, and reports or mends references that
 * lead nowhere. Find collects the gaps; FindMissingRecords runs it without a lock first, and
 * repeats it inside a transaction if something seems to be missing.
 * ReportMissingRecordsAndSkipIdNrs warns the user about the result, while CreateMissingRecords
 * takes such a result and appends team and runner records. Missing classes and clubs are only
 * reported, not created.
 */
#include "data/competition/LostRunners.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBKeys.h"
#include "tables/dataset/RecordReader.h"

#include <ranges>

static TMissingRecords Find(TTableCursor& katDB, TTableCursor& clubDB, TTableCursor& teilnDB,
                            TTableCursor& teilnStDB) {
    TMissingRecords lost;
    // Teams may refer to BckClubNr, and to ReserveKatNr below, without a record in the tables, so
    // both count as present from the start.
    std::set<int> clubs{BckClubNr};
    for (TRecordReader club(clubDB); club.Next();) {
        clubs.insert(club[Club::ClubNr].toInt());
    }
    std::map<int, int> legs{{ReserveKatNr, 1}}; // legs by class; 1 if the stored number is damaged
    for (TRecordReader kat(katDB); kat.Next();) {
        const int anzL = kat[Kat::AnzL].toInt();
        legs[kat[Kat::KatNr].toInt()] = anzL <= MaxLegs ? anzL : 1;
    }
    std::map<int, int> open; // legs without a runner, by team
    for (TRecordReader team(teilnDB); team.Next();) {
        const int katNr = VarToInt(team[Teiln::KatNr]), clubNr = VarToInt(team[Teiln::ClubNr]);
        const auto kat = legs.find(katNr);
        // Starts with the number of legs and counts down with each runner. A team of a three-leg
        // class with runners on legs 1 and 2 ends at 1 and is reported. If the class isn't known,
        // a single runner is enough.
        open[team[Teiln::IdNr].toInt()] = kat == legs.end() ? 1 : kat->second;
        if (katNr > 0 && kat == legs.end()) lost.MissingKats.insert(katNr);
        if (clubNr > VakantClubNr && !clubs.contains(clubNr)) lost.MissingClubs.insert(clubNr);
    }
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        const int idNr = VarToInt(runner[TeilnSt::StIdNr]);
        if (const auto team = open.find(idNr); team != open.end()) {
            // A leg above MaxLegs is damaged, so this runner doesn't fill one of the team's legs.
            if (runner[TeilnSt::LNr].toInt() <= MaxLegs) --team->second;
        } else if (idNr > 0) {
            const int chipNr = runner[TeilnSt::ChipNr].toInt();
            const QString name =
                runner[TeilnSt::Name].toString() + ' ' + runner[TeilnSt::Vorname].toString();
            // Gathers the runners of the same missing team in one list. simplified() removes the
            // spaces that an empty name leaves.
            lost.RunnersWithoutTeam[idNr] +=
                (name + (chipNr > 0 ? ' ' + QString::number(chipNr) : "")).simplified();
        }
    }
    // A count is negative if a team has more runner records than its class has legs, which is no
    // gap.
    std::erase_if(open, [](const auto& team) { return team.second <= 0; });
    for (const int idNr : open | std::views::keys) {
        if (teilnDB.Locate(Teiln::IdNr, idNr)) {
            lost.TeamsWithoutRunners[idNr] = GetStartNrAndTeamBez(teilnDB, clubDB).simplified();
        }
    }
    return lost;
}

QStringList TMissingRecords::MissingKatAndClubLines() const {
    QStringList lines;
    for (const auto& [numbers, text] :
         {std::pair(&MissingKats, "Diese Kategorien von Staffeln fehlen"),
          {&MissingClubs, "Diese Vereine von Staffeln fehlen"}}) {
        QStringList texts;
        for (const int number : *numbers) texts += QString::number(number);
        if (!texts.empty()) lines += MLText(text) + ": " + texts.join(", ");
    }
    return lines;
}

QStringList TMissingRecords::IncompleteTeamLines() const {
    QStringList lines;
    for (const auto& [idNr, team] : TeamsWithoutRunners)
        lines += team + ": " + MLText("Laeufer fehlen");
    for (const auto& [idNr, names] : RunnersWithoutTeam) {
        lines += names.join(", ") + ": " + MLText("Die Staffel fehlt");
    }
    return lines;
}

TMissingRecords FindMissingRecords(const QString& wkVerz) {
    TTableCursor katDB(TKarteiTable(wkVerz, Kat::Table)), clubDB(TKarteiTable(wkVerz, Club::Table)),
        teilnDB(TKarteiTable(wkVerz, Teiln::Table)),
        teilnStDB(TKarteiTable(wkVerz, TeilnSt::Table));
    for (TTableCursor* table : {&teilnDB, &teilnStDB}) table->PrefetchAll();
    if (Find(katDB, clubDB, teilnDB, teilnStDB).IsEmpty()) return {};
    // Another PC may just have stored a team, so this checks again while nobody can write.
    const TTableTransaction nobodyWrites({&katDB, &clubDB, &teilnDB, &teilnStDB});
    // The first pass read the tables before the lock, so its data may be outdated. Only the second
    // pass decides what is missing.
    for (TTableCursor* table : {&katDB, &clubDB, &teilnDB, &teilnStDB}) table->Refresh();
    return Find(katDB, clubDB, teilnDB, teilnStDB);
}

void ReportMissingRecordsAndSkipIdNrs(const QString& wkVerz) {
    TMissingRecords lost;
    // A check that fails, for example because the tables stay locked, ends without a message.
    const TOutcome outcome = RunUnattended(LockWait, [&] { lost = FindMissingRecords(wkVerz); });
    if (!outcome || lost.IsEmpty()) return;
    // Skips the numbers of missing teams, since a new team with such a number would get the missing
    // team's runners.
    if (!lost.RunnersWithoutTeam.empty()) {
        // The map is sorted, so its last key is the highest number of a missing team.
        SkipIdNrs(TKarteiTable(wkVerz, Teiln::Table), lost.RunnersWithoutTeam.rbegin()->first);
    }
    constexpr int mostLines = 6;
    QStringList lines = lost.IncompleteTeamLines();
    // With 9 lines, `more` is 3: the first six stay, followed by "und 3 weitere Staffeln".
    if (const auto more = lines.size() - mostLines; more > 0) {
        lines = lines.first(mostLines) << MLText("und %1 weitere Staffeln").arg(more);
    }
    ShowFehler(nullptr,
               MLText("Die Daten passen nicht zusammen: die Tabellen des Wettkampfs sind nicht vom "
                      "selben Stand.") +
                   "\n\n" + (lost.MissingKatAndClubLines() + lines).join('\n') + "\n\n" +
                   MLText("Das kommt vor, wenn der Ordner nur zum Teil kopiert ist oder noch "
                          "abgeglichen wird, und nach einem Stromausfall. Nehmen Sie die andere "
                          "Kopie oder eine Sicherung, bevor Sie etwas eingeben.") +
                   '\n' +
                   MLText("Gibt es keine, dann waehlen Sie im Menue \"Reparieren\". Was das "
                          "Protokoll nennt, geben Sie danach neu ein."));
}

void CreateMissingRecords(const QString& wkVerz, const TMissingRecords& lost) {
    TTableCursor kats(TKarteiTable(wkVerz, Kat::Table)), teams(TKarteiTable(wkVerz, Teiln::Table)),
        runners(TKarteiTable(wkVerz, TeilnSt::Table));
    // Computed before the loop, since appended teams change the next free number. If that is 251,
    // teams up to 100250 are created. The map ascends, so `break` leaves out all higher numbers.
    const int end = GetNewIdNr(teams) + 100'000; // higher numbers are damaged
    for (const int team : lost.RunnersWithoutTeam | std::views::keys) {
        if (team >= end) break;
        teams.Append();
        InitTeilnRec(teams);
        // Takes the missing team's number, so that its runners belong to a team again. This comes
        // after InitTeilnRec, so that the initial values can't replace it.
        teams.FieldByName(Teiln::IdNr).SetValue(team);
        teams.Post();
    }
    for (const int team : lost.TeamsWithoutRunners | std::views::keys) {
        const QVariant katNr = teams.Lookup(Teiln::IdNr, team, Teiln::KatNr);
        // An empty result of the lookup converts to 0, so a team without a known class gets no
        // runners here.
        const int anzL = kats.Lookup(Kat::KatNr, katNr, Kat::AnzL).toInt();
        for (int lNr = 1; lNr <= std::min(anzL, MaxLegs); ++lNr) {
            const QVariantList leg{team, lNr};
            // Runners that exist stay as they are; only legs without a record get one.
            if (runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), leg)) continue;
            AppendUnpostedTeilnSt(runners, team, lNr);
            PostWithNewIdNr(runners);
        }
    }
}
