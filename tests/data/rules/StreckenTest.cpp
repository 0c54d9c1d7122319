#include "data/rules/Strecken.h"

#include "data/rules/TableChanges.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBTables.h"
#include "support/data/Race.h"
#include "support/engine/SecondProcess.h"

#include <gmock/gmock.h>

#include <fstream>

namespace {

// Another PC edits a runner's record.
const TPeerAction editRunner("editRunner", [](const TPeerArguments& arguments) {
    static TKarteiEngine engine;
    static TKarteiTable table(QString::fromStdString(arguments[0]), "TeilnSt");
    InitDBEngine();
    table.Open();
    table.Locate("IdNr", std::stoi(arguments[1]));
    table.Edit();
    return "";
});

class Strecken : public testing::Test {
protected:
    void Open() {
        for (TKarteiTable* table : {&Kat, &Teiln, &TeilnSt, &Chip}) table->Open();
    }
    void GoToRunner(int lNr) {
        ASSERT_TRUE(TeilnSt.Locate("StIdNr;LNr", QVariantList{1, lNr})) << lNr;
    }
    // Returns the runners of team 1: "1 Meier, 2 Huber, 201 N.N.".
    QString Runners(const QStringList& fields = {"LNr", "Name"}) {
        TKarteiTable table = Wk.Table("TeilnSt");
        table.SetIndexName("StLNr");
        QStringList runners;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (const QString& field : fields) {
                const QVariant value = table.FieldByName(field).Value();
                values += field == "Ziel" ? RaceText(value.toInt()) : value.toString();
            }
            if (table.FieldByName("StIdNr").AsInteger() == 1) runners += values.join(' ').trimmed();
        }
        return runners.join(", ");
    }
    void AddCard(int runner, int chipNr) {
        for (int tbNr = 1; tbNr <= 2; ++tbNr) { // a long card has two records
            Chip.Append();
            Chip.FieldByName("IdNr").SetValue(runner);
            Chip.FieldByName("TbNr").SetValue(tbNr);
            Chip.FieldByName("ChipNr").SetValue(chipNr);
            Chip.Post();
        }
    }
    // Returns the card numbers stored for a leg's runner: "7002 7002", or "".
    QString Card(int lNr) {
        GoToRunner(lNr);
        QStringList numbers;
        TKarteiTable table = Wk.Table("Chip");
        for (table.Open(); !table.Eof(); table.Next()) {
            if (table.FieldByName("IdNr").Value() != TeilnSt.FieldByName("IdNr").Value()) continue;
            numbers += table.FieldByName("ChipNr").AsString();
        }
        return numbers.join(' ');
    }

    Competition Wk = Competition::With();
    TKarteiTable Kat = Wk.Table("Kat");
    TKarteiTable Teiln = Wk.Table("Teiln");
    TKarteiTable TeilnSt = Wk.Table("TeilnSt");
    TKarteiTable Chip = Wk.Table("Chip");
};

} // namespace

TEST_F(Strecken, AreMatchedToTheClass) {
    AddRace(Wk, R"(
        H21 AnzL=4 Xtra2=True Xtra4=True
            Altdorf
            Bern     30
    )");
    Open();
    AdjustRunnerCountToKat(Kat, Teiln, TeilnSt);
    EXPECT_EQ(Runners(), "1 N.N., 2 N.N., 3 N.N., 4 N.N., 201 N.N., 401 N.N.");

    struct TChange {
        const char* Fields;
        const char* Runners;
    };
    const TChange changes[] = {
        {"AnzL=2", "1 N.N., 2 N.N., 201 N.N."},
        {"AnzL=4", "1 N.N., 2 N.N., 3 N.N., 4 N.N., 201 N.N., 401 N.N."},
        {"Xtra4=False", "1 N.N., 2 N.N., 3 N.N., 4 N.N., 201 N.N."},
    };
    for (const TChange& change : changes) {
        Wk.Set("Kat", 1, {RaceField(change.Fields)});
        Kat.Refresh();
        AdjustRunnerCountToKat(Kat, Teiln, TeilnSt);
        EXPECT_EQ(Runners(), change.Runners) << change.Fields;
    }

    DeleteRunnersOfTeam(Teiln, TeilnSt);
    EXPECT_EQ(Runners(), "");
    EXPECT_EQ(Wk.Count("TeilnSt"), 1);
}

TEST_F(Strecken, ExtraRunnersWithoutACombinationGetThatOfTheLeg) {
    AddRace(Wk, R"(
        H21 AnzL=2 Xtra2=True
            Altdorf  30 60
    )");
    Wk.Set("TeilnSt", 1, {{"Var", "AB"}});
    Wk.Set("TeilnSt", 2, {{"Var", "BA"}});
    Open();
    AdjustRunnerCountToKat(Kat, Teiln, TeilnSt);
    Wk.Set("TeilnSt", 3, {{"Var", "AA"}});
    CheckXtras(TeilnSt, 2, 203);
    EXPECT_EQ(Runners({"LNr", "Var", "Xtra"}),
              "1 AB false, 2 BA false, 201 AA true, 202 BA true, 203 BA true");
}

TEST_F(Strecken, RunnersCanBeCopiedAndSwapped) {
    struct TCopy {
        int To;
        bool DoSwap;
        bool DoSwapChipNr;
        const char* Runners;
    };
    const TCopy copies[] = {
        {2, false, false, "1 Meier 11 AB, 2 Meier 22 BA"},
        {2, false, true, "1 Meier 11 AB, 2 Meier 11 BA"},
        {2, true, false, "1 Huber 11 AB, 2 Meier 22 BA"},
        {2, true, true, "1 Huber 22 AB, 2 Meier 11 BA"},
        {3, true, true, "1 Meier 11 AB, 2 Huber 22 BA"},
    };
    Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 1}});
    Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 2}});
    Open();
    for (const TCopy& copy : copies) {
        Wk.Set("TeilnSt", 1, {{"Name", "Meier"}, {"ChipNr", 11}, {"Var", "AB"}});
        Wk.Set("TeilnSt", 2, {{"Name", "Huber"}, {"ChipNr", 22}, {"Var", "BA"}});
        CopyTeilnStRec(TeilnSt, 1, copy.To, copy.DoSwap, copy.DoSwapChipNr);
        EXPECT_EQ(Runners({"LNr", "Name", "ChipNr", "Var"}), copy.Runners);
        TeilnSt.Edit(); // the table has read the changed record
        TeilnSt.Cancel();
    }
}

TEST_F(Strecken, ARunnerWithTwoRecordsIsSwappedInBoth) {
    AddRace(Wk, "H21 AnzL=2 Xtra2=True\nAltdorf 30 60");
    for (const auto& [lNr, name] : {std::pair(201, "Huber"), {202, "Altdorf2"}}) {
        Wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", lNr}, {"Xtra", true}, {"Name", name}});
    }
    Open();
    CopyTeilnStRec(TeilnSt, 1, 2, true, true);
    EXPECT_EQ(Runners(), "1 Altdorf2, 2 Altdorf1, 201 Huber, 202 Altdorf1");
}

// No runner may get lost because another PC edits his record.
TEST_F(Strecken, LockedRecordsAreNotChanged) {
    AddRace(Wk, R"(
        H21 AnzL=2
            Altdorf  30 60
            Bern     31 61
    )");
    Open();
    TSecondProcess peer;
    ASSERT_EQ(peer.Call("editRunner", {Wk.Verz().toStdString(), "1"}), "");
    const QString before = Runners();
    EXPECT_THROW(CopyTeilnStRec(TeilnSt, 1, 2, true, true), EKarteiEngineError);
    EXPECT_THROW(CopyTeilnStRec(TeilnSt, 2, 1, false, true), EKarteiEngineError);
    for (const char* runner : {"1", "2"}) {
        ASSERT_EQ(peer.Call("editRunner", {Wk.Verz().toStdString(), runner}), "");
        EXPECT_THROW(DeleteRunnersOfTeam(Teiln, TeilnSt), EKarteiEngineError) << runner;
        EXPECT_EQ(Runners(), before) << runner;
    }
    ASSERT_EQ(peer.Call("editRunner", {Wk.Verz().toStdString(), "1"}), "");
    EXPECT_FALSE(TeilnSt.Database()->InTransaction());
    TeilnSt.SetFilter("StIdNr=2"); // other teams can still be changed
    TeilnSt.SetFiltered(true);
    CopyTeilnStRec(TeilnSt, 1, 2, true, true);
    EXPECT_EQ(TeilnSt.Lookup("LNr", 1, "Name"), "Bern2");
    TeilnSt.SetFilter("StIdNr=1");
    peer.Kill();
    CopyTeilnStRec(TeilnSt, 1, 2, true, true);
    EXPECT_EQ(Runners(), "1 Altdorf2, 2 Altdorf1");
}

TEST_F(Strecken, ANumberTakenByAnotherPCIsReplaced) {
    TeilnSt.BeforePost = [&](TDataSet&) {
        if (Wk.Count("TeilnSt") < 2) Wk.Add("TeilnSt", {{"StIdNr", 2}, {"LNr", 1}});
    };
    Open();
    AppendUnpostedTeilnSt(TeilnSt, 1, 1);
    PostWithNewIdNr(TeilnSt);
    EXPECT_EQ(Runners({"IdNr"}), "3");
}

// Meier finished after 60 minutes. Now the card of Huber, who ran the same leg, shows 55.
TEST_F(Strecken, AnExtraRunnerReplacesTheOneWhoCounts) {
    AddRace(Wk, R"(
        H21 AnzL=3 Xtra2=True
            Altdorf  30 60/3 95
    )");
    Wk.Set("TeilnSt", 2, {{"Name", "Meier"}, {"ChipNr", 22}});
    const int huber = Wk.Add("TeilnSt", {{"StIdNr", 1},
                                         {"LNr", 201},
                                         {"Xtra", true},
                                         {"Name", "Huber"},
                                         {"ChipNr", 33},
                                         {"Ziel", 55 * Zeit::Minute}});
    Open();
    AddCard(2, 22);
    AddCard(huber, 33);
    const QStringList fields{"LNr", "Name", "Ziel", "NCKen", "Xtra"};

    GoToRunner(201);
    {
        TSecondProcess peer; // edits Meier's record
        peer.Call("editRunner", {Wk.Verz().toStdString(), "2"});
        EXPECT_THROW(InsertXtraLeg(Teiln, TeilnSt, Chip, Kat), EKarteiEngineError);
        EXPECT_EQ(Runners(), "1 Altdorf1, 2 Meier, 3 Altdorf3, 201 Huber");
    }
    InsertXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(Runners(fields), "1 Altdorf1 - 0 false, 2 Huber 55 0 false, 3 Altdorf3 - 0 false, "
                               "201 Huber 55 0 true, 202 Meier 60 3 true");
    const auto team = [&](const char* field) { return Teiln.FieldByName(field).AsInteger(); };
    EXPECT_EQ(team("Ziel2"), 55 * Zeit::Minute);
    EXPECT_EQ(team("NCKen2"), 0);
    EXPECT_EQ(team("Start3"), 55 * Zeit::Minute);
    EXPECT_EQ(Card(2), "33 33");
    EXPECT_EQ(Card(201), "33 33");
    EXPECT_EQ(Card(202), "22 22");

    // Huber's card is read again and corrected. He must keep a single result.
    Wk.Set("TeilnSt", huber, {{"Ziel", 54 * Zeit::Minute}});
    Wk.Set("Teiln", 1, {{"Start3", Zeit::Notstart}});
    Teiln.Refresh();
    GoToRunner(201);
    InsertXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(Runners(fields), "1 Altdorf1 - 0 false, 2 Huber 54 0 false, 3 Altdorf3 - 0 false, "
                               "201 Huber 54 0 true, 202 Meier 60 3 true");
    EXPECT_EQ(team("Ziel2"), 54 * Zeit::Minute);
    EXPECT_EQ(team("Start3"), Zeit::Notstart);

    // Meier counts for the team again, and gets a new read card. Then Huber becomes the one who
    // counts. Meier must keep his new card.
    GoToRunner(202);
    InsertXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(Card(2), "22 22");
    Chip.Refresh();
    while (Chip.Locate("IdNr", 2)) Chip.Delete();
    AddCard(2, 2222);
    GoToRunner(201);
    InsertXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(Card(2), "33 33");
    EXPECT_EQ(Card(202), "2222 2222");
}

TEST_F(Strecken, RestartIsKeptIfAnExtraRunnerReplacesThePreviousRunner) {
    AddRace(Wk, R"(
        H21 AnzL=2 Xtra1=True RestartZ2=600
            Altdorf  60 630 Start2=600
    )");
    Wk.Add("TeilnSt", {{"StIdNr", 1},
                       {"LNr", 101},
                       {"Xtra", true},
                       {"Name", "Huber"},
                       {"Ziel", 55 * Zeit::Minute}});
    Open();
    GoToRunner(101);
    InsertXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(RaceText(Teiln.FieldByName("Ziel1").AsInteger()), "55");
    EXPECT_EQ(RaceText(Teiln.FieldByName("Start2").AsInteger()), "600");
}

TEST_F(Strecken, CalculatedStartBelongsToTheLegNotTheRunner) {
    AddRace(Wk, R"(
        H21 AnzL=2 Xtra2=True RestartZ2=600
            Altdorf  60 - Start2=600
    )");
    Wk.Set("TeilnSt", 2, {{"Start", 600 * Zeit::Minute}});
    const int huber = Wk.Add("TeilnSt", {{"StIdNr", 1},
                                         {"LNr", 201},
                                         {"Xtra", true},
                                         {"Name", "Huber"},
                                         {"Ziel", 630 * Zeit::Minute}});
    const auto start = [&] { return RaceText(Wk.Value("TeilnSt", 2, "Start").toInt()); };
    Open();
    CopyTeilnStRec(TeilnSt, 1, 2, true, true);
    EXPECT_EQ(Wk.Value("TeilnSt", 2, "Name"), "Altdorf1");
    EXPECT_EQ(start(), "600");
    ASSERT_TRUE(TeilnSt.Locate("IdNr", huber));
    InsertXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(Wk.Value("TeilnSt", 2, "Name"), "Huber");
    EXPECT_EQ(start(), "600");
}

TEST_F(Strecken, ResultOfTheLegIsKept) {
    AddRace(Wk, R"(
        H21 AnzL=2 Xtra2=True
            Altdorf  30 60
    )");
    Open();
    AddCard(2, 22);
    const QStringList fields{"LNr", "Name", "ChipNr", "Ziel"};
    GoToRunner(1);
    CheckXtraLeg(Teiln, TeilnSt, Chip, Kat); // leg 1 has no extra runners
    GoToRunner(2);
    CheckXtraLeg(Teiln, TeilnSt, Chip, Kat);
    EXPECT_EQ(Runners(fields), "1 Altdorf1  -, 2 Altdorf2  -, 201 Altdorf2  60");
    EXPECT_EQ(Card(201), "22 22");

    // The runner Altdorf2 has two records: one as leg 2's regular runner, and record 201 as an
    // extra runner. If his card changes, record 201 must change too.
    struct TChange {
        const char* What;
        QVariant ChipNr;
        bool DeleteChip;
        const char* Runner;
        const char* Card;
    };
    const TChange changes[] = {
        {"a chip", 44, false, "201 Altdorf2 44 61", "22 22"},
        {"another chip", 55, true, "201 Altdorf2 55 61", ""},
        {"the same", 55, false, "201 Altdorf2 55 61", "22 22"},
        {"no chip", {}, false, "201 Altdorf2  61", ""},
    };
    Wk.Set("Teiln", 1, {{"Ziel2", 61 * Zeit::Minute}});
    Teiln.Refresh();
    for (const TChange& change : changes) {
        GoToRunner(2);
        const QVariant former = TeilnSt.FieldByName("ChipNr").Value();
        Wk.Set("TeilnSt", 2, {{"ChipNr", change.ChipNr}});
        TeilnSt.Refresh();
        UpdateXtraChip(former, Teiln, TeilnSt, Kat, &Chip, change.DeleteChip);
        EXPECT_EQ(Runners(fields).section(", ", 2), change.Runner) << change.What;
        EXPECT_EQ(Card(201), change.Card) << change.What;
    }
}

// The competition may have been created in another language.
TEST_F(Strecken, VacantPlacesAreRecognised) {
    const TTempFolder folder;
    const std::string table = folder / "Texts.MLF";
    std::ofstream(table) << "Native\xA6"
                            "English\xA6\nN.N.\xA6TBA\xA6\n";
    TMLTranslator translator(nullptr, {}, QString::fromStdString(table));
    translator.SetLanguage(2);
    Open();
    AppendUnpostedTeilnSt(TeilnSt, 1, 1);
    EXPECT_EQ(TeilnSt.FieldByName("Name").AsString(), "TBA");
    struct TPlace {
        const char* Field;
        QVariant Value;
        bool IsLeer;
    };
    const TPlace steps[] = {
        {"ChipNr", 0, true},   {"Name", "n.n.", true},    {"Name", "Meier", false},
        {"Name", "tba", true}, {"Vorname", "Eva", false}, {"Vorname", "", true},
        {"ChipNr", 11, false},
    };
    for (const TPlace& step : steps) {
        TeilnSt.FieldByName(step.Field).SetValue(step.Value);
        EXPECT_EQ(TeilnStLeer(TeilnSt), step.IsLeer) << step.Value.toString().toStdString();
    }
    TeilnSt.Cancel();
}

TEST_F(Strecken, ListsShowEachRunnerOnce) {
    struct TList {
        std::vector<std::pair<int, const char*>> Runners; // LNr and name, in the order of entry
        std::vector<int> Sorted; // the runners that lists show; 200 is leg 2's regular runner
        std::vector<int> Orders; // their positions on the leg
    };
    const TList lists[] = {
        {{{2, "Huber"}, {1, "Meier"}}, {100, 200}, {1, 1}},
        {{{1, "N.N."}, {2, "N.N."}, {201, "N.N."}}, {100, 200}, {1, 1}},
        {{{2, "N.N."}, {201, "Moser"}, {202, "N.N."}, {203, "Frei"}}, {201, 203}, {2, 3}},
        {{{2, "Huber"}, {201, "Moser"}, {202, "HUBER"}, {301, "Huber"}, {3, "Frei"}},
         {200, 201, 300, 301},
         {1, 2, 1, 2}},
        {{{2, "Huber"}, {201, "Huber"}, {202, "Moser"}}, {200, 202}, {1, 2}},
    };
    Open();
    for (const TList& list : lists) {
        EmptyAndReopenTable(TeilnSt);
        for (const auto& [lNr, name] : list.Runners) {
            AppendUnpostedTeilnSt(TeilnSt, 1, lNr);
            TeilnSt.FieldByName("Name").SetValue(name);
            PostWithNewIdNr(TeilnSt);
        }
        std::vector<int> sorted, orders;
        for (const TTeilnStZeile& runner : SortTeilnstDB(TeilnSt)) {
            sorted.push_back(runner.LNrSort);
            orders.push_back(runner.Order);
        }
        EXPECT_EQ(sorted, list.Sorted);
        EXPECT_EQ(orders, list.Orders);
    }
}
