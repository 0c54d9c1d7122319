// Changes to teams with their runners.
#include "data/rules/StaffelTables.h"

#include "support/data/Competition.h"

namespace {

class StaffelTables : public testing::Test {
protected:
    StaffelTables() {
        for (const char* name : {"Altdorf", "Bern"}) {
            wk.AddTeam("H21", name, {"Meier", "Huber", "Moser", "Vogel"});
        }
    }
    // The runners by team and leg: "1.1 Meier, 1.2 Huber".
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
        wk.Set("Kat", 1, values);
        kat_ = std::make_unique<TOwnTable>(wk.Table("Kat"));
        return *kat_;
    }

    Competition wk = Competition::With("H21 4 legs");
    std::unique_ptr<TOwnTable> kat_;
};

} // namespace

TEST_F(StaffelTables, RunnersFollowTheirClass) {
    TStaffelTables staffeln(*AktWK());
    TTableTransaction transaction = staffeln.Begin();
    staffeln.AdjustKategorie(Kat({{"AnzL", 2}, {"Xtra2", true}}));
    transaction.Commit();
    EXPECT_EQ(Runners(), "1.1 Meier, 1.2 Huber, 1.201 N.N., 2.1 Meier, 2.2 Huber, 2.201 N.N.");
}

// The number of a deleted runner goes to the next new one, who mustn't get his card.
TEST_F(StaffelTables, DeletedRunnerTakesAddressAndCards) {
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
    staffeln.AdjustKategorie(Kat({{"AnzL", 2}}));
    transaction.Commit();
    EXPECT_EQ(wk.Count("Adress"), 1);
    EXPECT_EQ(wk.Value("Adress", shared, "Ort"), "Bern");
    EXPECT_EQ(wk.Count("Chip"), 2);
    EXPECT_EQ(wk.Value("Chip", 1, "ChipNr"), 500001);
}

TEST_F(StaffelTables, NothingChangesWithoutCommit) {
    const QString before = Runners();
    {
        TStaffelTables staffeln(*AktWK());
        const TTableTransaction transaction = staffeln.Begin();
        staffeln.AdjustKategorie(Kat({{"AnzL", 2}}));
        staffeln.Teiln.First();
        staffeln.DeleteLaeufer();
        staffeln.Teiln.Delete();
    }
    EXPECT_EQ(Runners(), before);
    EXPECT_EQ(wk.Count("Teiln"), 2);
}

// Another PC edits the runner of leg 4.
TEST_F(StaffelTables, FailureIsRaised) {
    const QString before = Runners();
    GetDefaultEngine().OpenSession("PC 2");
    TKarteiTable other = wk.Table("TeilnSt");
    other.SetSessionName("PC 2");
    other.Open();
    ASSERT_TRUE(other.Locate("StIdNr;LNr", QVariantList{2, 4}));
    other.Edit();
    EXPECT_THROW(
        {
            TStaffelTables staffeln(*AktWK());
            TTableTransaction transaction = staffeln.Begin();
            staffeln.AdjustKategorie(Kat({{"AnzL", 3}}));
            transaction.Commit();
        },
        EKarteiEngineError);
    other.Cancel();
    EXPECT_EQ(Runners(), before);
}
