/*
 * Deletes and adjusts relay teams and checks what becomes of the data that belong to them:
 * addresses, cards, radio punches and the finish log. The changes go through TStaffelTables inside
 * a transaction and last only if it is committed. The fixture then reads the results through
 * separate tables. When a team or leg is deleted, its punches go too, but its log rows stay and
 * lose their bib number and leg, unless the bib number is ambiguous.
 */
#include "data/rules/StaffelTables.h"

#include "support/data/Competition.h"

namespace {

class StaffelTables : public testing::Test {
protected:
    StaffelTables() {
        // The runners get the record numbers 1 to 4 for Altdorf and 5 to 8 for Bern, which the
        // tests use directly.
        for (const char* name : {"Altdorf", "Bern"}) {
            wk.AddTeam("H21", name, {"Meier", "Huber", "Moser", "Vogel"});
        }
    }
    // Returns the runners by team and leg: "1.1 Meier, 1.2 Huber".
    QString Runners() const {
        TKarteiTable table = wk.Table("TeilnSt");
        table.SetIndexName("StLNr");
        QStringList runners;
        for (table.Open(); !table.Eof(); table.Next()) {
            runners += QString("%1.%2 %3")
                           .arg(table.FieldByName("StIdNr").AsInteger())
                           .arg(table.FieldByName("LNr").AsInteger())
                           .arg(table.FieldByName("Name").AsString());
        }
        return runners.join(", ");
    }
    TKarteiTable& Kat(const Competition::TValues& values) {
        // The values are stored before the cursor is created, so that it sees them. kat_ keeps the
        // cursor alive, and the next call of Kat makes the returned reference invalid.
        wk.Set("Kat", 1, values);
        kat_ = std::make_unique<TTableCursor>(wk.Table("Kat"));
        return *kat_;
    }

    // Adds a read card, a radio punch and a finish time for each runner of the team.
    void AddRace(int team) {
        wk.Set("Teiln", team, {{"StartNr", 100 + team}});
        for (int lNr = 1; lNr <= 4; ++lNr) {
            // Team 1 has the cards 11 to 14, team 2 has 21 to 24. IdNr in Chip is the runner's
            // record number: leg 1 of team 2 gives 4 * 1 + 1 = 5.
            const int chipNr = 10 * team + lNr;
            wk.Add("Chip", {{"IdNr", 4 * (team - 1) + lNr}, {"TbNr", 1}, {"ChipNr", chipNr}});
            wk.Add("SpPunch", {{"StIdNr", team}, {"LNr", lNr}, {"CodeNr", 31}, {"ChipNr", chipNr}});
            wk.Add("FinishLog",
                   {{"StartNr", 100 + team}, {"LNr", lNr}, {"Zeit", lNr}, {"ChipNr", chipNr}});
        }
    }
    // Commits after the change. The transaction and its tables are gone when this returns, so the
    // tests look at stored data.
    void Delete(const std::function<void(TStaffelTables&)>& change) {
        TStaffelTables staffeln(*AktWK());
        TTableTransaction transaction = staffeln.Begin();
        change(staffeln);
        transaction.Commit();
    }
    // An empty field gives an empty text, so the rows can still be counted: "1, 2, , " means four
    // rows, the last two without a value.
    QString Left(const char* tableName, const char* field) const {
        TKarteiTable table = wk.Table(tableName);
        QStringList values;
        for (table.Open(); !table.Eof(); table.Next())
            values += table.FieldByName(field).AsString();
        return values.join(", ");
    }

    Competition wk = Competition::With("H21 4 legs");
    std::unique_ptr<TTableCursor> kat_;
};

} // namespace

TEST_F(StaffelTables, RunnersAreMatchedToTheirClass) {
    TStaffelTables staffeln(*AktWK());
    TTableTransaction transaction = staffeln.Begin();
    // Legs 3 and 4 disappear, and each team gets a placeholder, N.N., as the extra runner of leg
    // 2.
    staffeln.AdjustTeamsOfKat(Kat({{"AnzL", 2}, {"Xtra2", true}}));
    transaction.Commit();
    EXPECT_EQ(Runners(), "1.1 Meier, 1.2 Huber, 1.201 N.N., 2.1 Meier, 2.2 Huber, 2.201 N.N.");
}

TEST_F(StaffelTables, ARunnerIsDeletedWithAddressAndCards) {
    const int own = wk.Add("Adress", {{"Ort", "Altdorf"}});
    const int shared = wk.Add("Adress", {{"Ort", "Bern"}});
    wk.Set("TeilnSt", 4, {{"AdressIdNr", own}});
    wk.Set("TeilnSt", 3, {{"AdressIdNr", shared}});
    wk.Set("TeilnSt", 2, {{"AdressIdNr", shared}});
    for (const int tbNr : {1, 2}) {
        for (const int runner : {1, 4}) {
            wk.Add("Chip", {{"IdNr", runner}, {"TbNr", tbNr}, {"ChipNr", 500000 + runner}});
        }
    }
    TStaffelTables staffeln(*AktWK());
    TTableTransaction transaction = staffeln.Begin();
    // Runners 3 and 4 are among those deleted. The address of runner 4 goes with him, but that of
    // runner 3 stays, because runner 2 still uses it. Of the four cards, the two of runner 1
    // remain.
    staffeln.AdjustTeamsOfKat(Kat({{"AnzL", 2}}));
    transaction.Commit();
    EXPECT_EQ(wk.Count("Adress"), 1);
    EXPECT_EQ(wk.Value("Adress", shared, "Ort"), "Bern");
    EXPECT_EQ(wk.Count("Chip"), 2);
    EXPECT_EQ(wk.Value("Chip", 1, "ChipNr"), 500001);
}

// New teams must not get data of the deleted one, even with the same bib number.
TEST_F(StaffelTables, OfADeletedTeamOnlyTheMeasuredTimesRemain) {
    AddRace(1);
    AddRace(2);
    Delete([](TStaffelTables& staffeln) {
        // DeleteStaffel deletes the team on which Teiln stands.
        ASSERT_TRUE(staffeln.Teiln.Locate("IdNr", 2));
        staffeln.DeleteStaffel();
    });
    EXPECT_EQ(wk.Count("TeilnSt"), 4);
    EXPECT_EQ(Left("Chip", "IdNr"), "1, 2, 3, 4");
    EXPECT_EQ(Left("SpPunch", "StIdNr"), "1, 1, 1, 1");
    EXPECT_EQ(Left("FinishLog", "StartNr"), "101, 101, 101, 101, , , , ");
    EXPECT_EQ(Left("FinishLog", "LNr"), "1, 2, 3, 4, , , , ");
    EXPECT_EQ(Left("FinishLog", "ChipNr"), "11, 12, 13, 14, 21, 22, 23, 24");
    // Team number 2 and the runner numbers 5 to 8 are not used again, so leftover data could not
    // be taken for those of the new team.
    EXPECT_EQ(wk.AddTeam("H21", "Cham", {"Frey"}), 3);
    EXPECT_EQ(wk.Find("TeilnSt", "Name", "Frey"), 9);
}

TEST_F(StaffelTables, ALegIsDeletedWithAllItsData) {
    AddRace(1);
    Delete([&](TStaffelTables& staffeln) { staffeln.AdjustTeamsOfKat(Kat({{"AnzL", 2}})); });
    EXPECT_EQ(Left("SpPunch", "LNr"), "1, 2");
    EXPECT_EQ(Left("FinishLog", "LNr"), "1, 2, , ");
    EXPECT_EQ(Left("FinishLog", "StartNr"), "101, 101, , ");
}

// Leg 2 has two extra runners, Frey and Huber. Huber counts for the team, so he has a second record
// as the leg's regular runner. His data must stay with this record.
TEST_F(StaffelTables, AnExtraRunnerIsDeletedOnlyWithHisOwnData) {
    AddRace(1);
    wk.Set("TeilnSt", 2, {{"ChipNr", 12}});
    for (const auto& [lNr, name, chipNr] :
         {std::tuple(201, "Frey", 31), std::tuple(202, "Huber", 12)}) {
        wk.Add("TeilnSt",
               {{"StIdNr", 1}, {"LNr", lNr}, {"Xtra", true}, {"Name", name}, {"ChipNr", chipNr}});
        wk.Add("FinishLog", {{"StartNr", 101}, {"LNr", lNr}, {"Zeit", 9}});
    }
    // The punch is stored under leg 2 and not under 201, so only the card tells Frey's punch from
    // Huber's.
    wk.Add("SpPunch", {{"StIdNr", 1}, {"LNr", 2}, {"CodeNr", 31}, {"ChipNr", 31}});
    Delete([](TStaffelTables& staffeln) {
        while (staffeln.TeilnSt.Locate("Xtra", true)) staffeln.TeilnSt.Delete();
    });
    EXPECT_EQ(Left("SpPunch", "ChipNr"), "11, 12, 13, 14");
    // Frey's row loses its leg, while Huber's changes from 202 to 2, the leg of his remaining
    // record.
    EXPECT_EQ(Left("FinishLog", "LNr"), "1, 2, 3, 4, , 2");
}

// Both teams have bib number 101, so the log doesn't show whose times they are.
TEST_F(StaffelTables, TimesAreKeptIfAnotherTeamHasTheSameBibNumber) {
    AddRace(1);
    wk.Set("Teiln", 2, {{"StartNr", 101}});
    Delete([](TStaffelTables& staffeln) { staffeln.DeleteStaffel(); });
    EXPECT_EQ(Left("FinishLog", "StartNr"), "101, 101, 101, 101");
}

TEST_F(StaffelTables, AllTeamsAreDeletedWithTheirDataExceptTodaysTimes) {
    AddRace(1);
    const QDateTime now = QDateTime::currentDateTime();
    // Row 1 was read a year ago and is deleted, row 2 was read just now and stays.
    wk.Set("FinishLog", 1, {{"ChipLesezeit", now.addYears(-1)}});
    wk.Set("FinishLog", 2, {{"ChipLesezeit", now}});
    // Here the weekday of the punch decides: row 3 is from today and stays, row 4 is three days
    // old and goes. The remainder turns Qt's 7 for Sunday into 0.
    for (const auto& [row, daysAgo] : {std::pair(3, 0), std::pair(4, 3)}) { // rows without a time
        wk.Set("FinishLog", row,
               {{"ChipStempelTag", now.date().addDays(-daysAgo).dayOfWeek() % 7},
                {"ChipStempel", 10 * Zeit::Stunde}});
    }
    const int ofRunner = wk.Add("Adress", {{"Ort", "Altdorf"}});
    // No runner has this address, so it is kept.
    wk.Add("Adress", {{"Ort", "Bern"}});
    wk.Set("TeilnSt", 1, {{"AdressIdNr", ofRunner}});
    wk.Add("SIStation", {});
    wk.Add("SIPunch", {{"ChipNr", 11}});
    DeleteAllStaffelnAndRaceData(*AktWK());
    for (const char* table : {"Teiln", "TeilnSt", "Chip", "SpPunch", "SIStation", "SIPunch"}) {
        EXPECT_EQ(wk.Count(table), 0) << table;
    }
    EXPECT_EQ(Left("Adress", "Ort"), "Bern");
    EXPECT_EQ(Left("FinishLog", "ChipNr"), "12, 13");
    EXPECT_EQ(Left("FinishLog", "StartNr"), ", ");
    // The numbering continues although both tables have been emptied.
    EXPECT_EQ(wk.AddTeam("H21", "Cham", {"Frey"}), 3);
    EXPECT_EQ(wk.Find("TeilnSt", "Name", "Frey"), 9);
}

TEST_F(StaffelTables, AClassIsDeletedWithItsRadioControls) {
    const int d21 = wk.Add("Kat", {{"KatKurz", "D21"}});
    for (const int katNr : {1, d21, d21}) wk.Add("SpKat", {{"KatNr", katNr}, {"CodeNr", 31}});
    TKarteiTable kat = wk.Table("Kat");
    kat.Open();
    ASSERT_TRUE(kat.Locate("KatNr", d21));
    // Deletes the class on which the cursor stands, with both of its radio controls.
    DeleteKatAndFunkposten(kat);
    EXPECT_EQ(Left("Kat", "KatKurz"), "H21");
    EXPECT_EQ(Left("SpKat", "KatNr"), "1");
}

TEST_F(StaffelTables, NothingChangesWithoutCommit) {
    const QString before = Runners();
    {
        TStaffelTables staffeln(*AktWK());
        // Without Commit, the end of the block must undo all the steps. The block is needed so
        // that this happens before the tables are checked.
        const TTableTransaction transaction = staffeln.Begin();
        staffeln.AdjustTeamsOfKat(Kat({{"AnzL", 2}}));
        staffeln.Teiln.First();
        staffeln.DeleteLaeuferOfTeam();
        staffeln.Teiln.Delete();
    }
    EXPECT_EQ(Runners(), before);
    EXPECT_EQ(wk.Count("Teiln"), 2);
}

// Another PC edits the runner of leg 4.
TEST_F(StaffelTables, AFailureThrowsAndChangesNothing) {
    const QString before = Runners();
    GetDefaultEngine().OpenSession("PC 2");
    TKarteiTable other = wk.Table("TeilnSt");
    // With a session of its own, the table behaves like that of another PC, and its edit blocks
    // the deletion.
    other.SetSessionName("PC 2");
    other.Open();
    // This is a runner of the second team. If leg 4 of the first team has already been deleted
    // when the call fails, that runner must come back.
    ASSERT_TRUE(other.Locate("StIdNr;LNr", QVariantList{2, 4}));
    other.Edit();
    EXPECT_THROW(
        {
            TStaffelTables staffeln(*AktWK());
            TTableTransaction transaction = staffeln.Begin();
            staffeln.AdjustTeamsOfKat(Kat({{"AnzL", 3}}));
            transaction.Commit();
        },
        EKarteiEngineError);
    other.Cancel();
    EXPECT_EQ(Runners(), before);
}
