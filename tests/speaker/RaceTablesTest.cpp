/*
 * Checks how TRaceTables turns stored records into a TRace. A test changes records through the
 * Competition wk, calls Update or Read and looks at the resulting race. Update fills the race it
 * is given when it has to read, so an empty race that stays empty shows that the read was skipped.
 * One change comes from a second process, through the peer action finishAt.
 */
#include "speaker/race/RaceTables.h"
#include "support/data/RacePunches.h"
#include "support/engine/SecondProcess.h"

#include <filesystem>

namespace {

// Runs in the second process, hence its own engine, which is static and so outlives the call.
// arguments[0] is the folder, arguments[1] the raw number for Ziel1. No record is sought: the edit
// hits the one on which Open leaves the table, which will do because the calling test has a single
// team.
const TPeerAction finishAt("finishAt", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    InitDBEngine();
    TKarteiTable teams(QString::fromStdString(arguments[0]), "Teiln");
    teams.Open();
    teams.Edit();
    teams.FieldByName("Ziel1").SetValue(std::stoi(arguments[1]));
    teams.Post();
    return "";
});

class RaceTables : public testing::Test {
protected:
    RaceTables() { AddRace(wk, "H21 AnzL=1\nA 30"); }

    // Returns whether an update reads the tables again. Otherwise the race stays empty.
    bool ReadsAgain(const TRaceScope& scope = {.WithCards = true}) {
        // Hides the member race, so that each call starts with an empty one.
        TRace race;
        tables.Update(race, scope);
        return !race.Teams.empty();
    }
    // Uses the member race: if Update skips the read, the finish read before is returned.
    int Finish() {
        tables.Update(race, {});
        return race.Teams.at(RaceTeam(wk, "A")).Leg(1).Ziel;
    }

    // Must stay above tables, which is built from wk.Daten().
    Competition wk = Competition::With();
    TRaceTables tables{wk.Daten()};
    TRace race;
};

TEST_F(RaceTables, AnUpdateReadsOnlyAfterAChange) {
    TSecondProcess otherPC;
    // The changes add up, so their order matters: the deleted punch needs the one added before it.
    // The first entry changes nothing, because the first update has to read anyway.
    const std::pair<const char*, std::function<void()>> changes[]{
        {"nothing was read", [] {}},
        {"team", [&] { SetRaceTeam(wk, "A", "Ziel1=31"); }},
        {"runner",
         [&] {
             wk.Set("TeilnSt", RaceRunner(wk, "A1"), {{"Vorname", "Eva"}});
         }},
        {"class",
         [&] {
             wk.Set("Kat", wk.Find("Kat", "KatKurz", "H21"), {{"StartZ1", 1}});
         }},
        {"club",
         [&] {
             wk.Add("Club", {{"Ort", "Bern"}});
         }},
        {"card", [&] { AddCard(wk, "A1"); }},
        {"punch", [&] { AddPunch(wk, "A", 1, 31, "20"); }},
        {"deleted punch",
         [&] {
             TKarteiTable punches = wk.Table("SpPunch");
             punches.Open();
             punches.Delete();
         }},
        {"zero time", [&] { wk.Daten().NullZeit += Zeit::Stunde; }},
        {"other PC",
         [&] {
             otherPC.Call("finishAt", {wk.Verz().toStdString(), "190000"});
         }},
    };
    // The first call must notice the change, the second must find nothing new since then.
    for (const auto& [what, change] : changes) {
        change();
        EXPECT_TRUE(ReadsAgain()) << what;
        EXPECT_FALSE(ReadsAgain()) << what;
    }
    // No record changes from here on; a different scope alone must cause a read.
    EXPECT_TRUE(ReadsAgain({.WithCards = true, .NameLayout = 1}));
    EXPECT_TRUE(ReadsAgain({.KatNr = 1}));
}

TEST_F(RaceTables, ACardReadBeforeTheRunDoesNotCountAsRead) {
    AddCard(wk, "A1");
    const auto isRead = [&](QTime read) {
        wk.Set("Chip", RaceRunner(wk, "A1"),
               {{"ChipLesezeit", QDateTime(wk.Daten().NzDatum.date(), read)}});
        return tables.Read({.WithCards = true}).Teams.begin()->second.Runner(1)->IsChipRead;
    };
    EXPECT_FALSE(isRead(QTime(9, 40))); // he starts at 10:00 and finishes at 10:30
    EXPECT_TRUE(isRead(QTime(10, 32)));
}

TEST_F(RaceTables, AMissingFinishDisqualifiesNobody) {
    SetRaceTeam(wk, "A", "Ziel1=-");
    wk.Set("Teiln", RaceTeam(wk, "A"), {{"NCKen1", Wertung::Disqu}});
    const auto code = [&] {
        tables.Update(race, {.IsProvisional = true});
        return race.Teams.at(RaceTeam(wk, "A")).Leg(1).Gesamt.NCKen;
    };
    EXPECT_EQ(code(), Wertung::OK); // the finish is from his card
    // The stored NCKen1 and the missing finish stay as they are, so the new code results from this
    // field alone.
    wk.Set("TeilnSt", wk.Find("TeilnSt", "Name", "A1"), {{"Gesagt", "4"}});
    EXPECT_EQ(code(), Wertung::Disqu);
}

TEST_F(RaceTables, APunchBelongsToTheCardsCurrentRunner) {
    AddRace(wk, "H35 AnzL=2\nB 30 - Start2=30");
    const auto punches = [&](const char* team) {
        QStringList texts;
        tables.Update(race, {});
        for (const TRacePunch& punch : race.Teams.at(RaceTeam(wk, team)).Punches) {
            texts +=
                QString("%1:%2@%3").arg(punch.LNr).arg(punch.CodeNr).arg(RaceText(punch.WKZeit));
        }
        return texts.join(' ');
    };
    const auto enter = [&](const char* runner, int chipNr) {
        wk.Set("TeilnSt", RaceRunner(wk, runner), {{"ChipNr", chipNr}});
    };
    // Both punches are at control 31 with card 7 and belong to no team yet. Once A1 has card 7,
    // the earlier one is listed: "1:31@20".
    for (const char* time : {"22", "20"}) {
        wk.Set("SpPunch", AddPunch(wk, "A", 0, 31, time, 7), {{"StIdNr", 0}});
    }
    AddPunch(wk, "A", 1, 32, "40", 8);
    enter("B1", 8); // he had already finished
    EXPECT_EQ(punches("A") + ", " + punches("B"), "1:32@40, ");
    enter("A1", 7);
    enter("B2", 8);
    EXPECT_EQ(punches("A") + ", " + punches("B"), "1:31@20, 2:32@40");
    enter("A1", 8);
    enter("B2", 7); // he hadn't started yet
    EXPECT_EQ(punches("A") + ", " + punches("B"), "1:32@40, ");
    enter("B1", 7);
    // Called for its Update: race must hold B's current punches before the first one is passed on
    // for deletion.
    punches("B");
    EXPECT_TRUE(tables.DeletePunchIfUnchanged(race.Teams.at(RaceTeam(wk, "B")).Punches.at(0)));
    AddPunch(wk, "B", 1, 31, "20", 7); // sent again
    EXPECT_EQ(punches("B"), "1:31@20");
}

TEST_F(RaceTables, APunchAtASpareControlCountsForTheReplacedControl) {
    AddPunch(wk, "A", 1, 51, "20");
    const auto punch = [&] {
        tables.Update(race, {});
        return race.Teams.at(RaceTeam(wk, "A")).CountedPunch(1, 50);
    };
    EXPECT_FALSE(punch());
    wk.Add("PosReserv", {{"CodeNr", 50}, {"ReserveCodeNr", 51}});
    ASSERT_TRUE(punch());
    EXPECT_EQ(RaceText(punch()->WKZeit), "20");
    EXPECT_TRUE(tables.DeletePunchIfUnchanged(*punch()));
    EXPECT_FALSE(punch());
}

TEST_F(RaceTables, ARestoredTableIsReadAgain) {
    namespace fs = std::filesystem;
    const fs::path folder = wk.Verz().toStdString();
    const auto copy = [&](const char* from, const char* to) {
        for (const char* extension : {".dat", ".idx"}) {
            fs::copy_file(folder / (from + std::string(extension)),
                          folder / (to + std::string(extension)),
                          fs::copy_options::overwrite_existing);
        }
    };
    // The finishes 31 and 32 are each one change away from the same backup, so a mere count of
    // changes couldn't tell them apart. Data and index are copied together to keep them matching.
    copy("Teiln", "Backup");
    SetRaceTeam(wk, "A", "Ziel1=31");
    EXPECT_EQ(Finish(), 31 * Zeit::Minute);
    tables.Close();
    copy("Backup", "Teiln");
    SetRaceTeam(wk, "A", "Ziel1=32");
    tables.Open();
    EXPECT_EQ(Finish(), 32 * Zeit::Minute);
}

} // namespace
