// Extra runners, the order of runners, vacant places and merged classes.
#include "entries/rules/XtraLaeufer.h"

#include "entries/rules/MoveKat.h"
#include "finish/cards/CardIntake.h"
#include "finish/cards/CardRecheck.h"
#include "support/entries/Answers.h"
#include "support/finish/Relay.h"

namespace {

class ReadRelay : public RelayTest {};

// A team with extra runners on leg 2.
class XtraLaeufer : public testing::Test {
protected:
    XtraLaeufer() {
        wk.Set("Kat", 1, {{"Xtra2", true}});
        wk.AddTeam("H21", "Altdorf", {"Meier", "Huber", "Moser"});
        for (const char* name : {"Anna", "Berta", "Clara"}) AddXtraLaeufer(name);
    }
    // Adds an extra runner on leg 2, with a read card and an address whose town is his name.
    void AddXtraLaeufer(const QString& name) {
        const int runner = wk.Add("TeilnSt", {{"StIdNr", 1},
                                              {"LNr", 201 + xtras_++},
                                              {"Xtra", true},
                                              {"Name", name},
                                              {"TbNr", 2},
                                              {"Var", "B"}});
        const int adresse = wk.Add("Adress", {{"Ort", name}});
        wk.Set("TeilnSt", runner, {{"AdressIdNr", adresse}, {"ChipNr", 100 * runner}});
        wk.Add("Chip", {{"IdNr", runner}, {"TbNr", 1}, {"ChipNr", 100 * runner}, {"ChipCnt", 9}});
    }
    // Returns all runners in the form "201 Anna Anna 400": leg, name, town of the address, read
    // card. The towns have the names of the runners.
    QStringList Runners() const {
        TKarteiTable table = wk.Table("TeilnSt");
        TKarteiTable adressDB = wk.Table("Adress");
        TKarteiTable chipDB = wk.Table("Chip");
        table.SetIndexName("StLNr");
        adressDB.Open();
        chipDB.Open();
        QStringList runners;
        for (table.Open(); !table.Eof(); table.Next()) {
            const auto text = [&](const char* field) {
                return table.FieldByName(field).AsString();
            };
            const QVariant ort =
                adressDB.Lookup("IdNr", table.FieldByName("AdressIdNr").Value(), "Ort");
            const QVariant chip =
                chipDB.Lookup("IdNr", table.FieldByName("IdNr").Value(), "ChipNr");
            runners += QStringList{text("LNr"), text("Name"), ort.toString(), chip.toString()}
                           .join(' ')
                           .trimmed();
        }
        return runners;
    }
    int IdNrOf(int lNr) const { return wk.Find("TeilnSt", "LNr", lNr); }
    template <class Change>
    void Run(const Change& change) {
        TStaffelTables staffeln(*AktWK());
        TTableTransaction transaction = staffeln.Begin();
        change(staffeln);
        transaction.Commit();
    }
    void Delete(int lNr) {
        Run([&](TStaffelTables& staffeln) { DeleteXtra(staffeln, IdNrOf(lNr)); });
    }
    // Filters the table by the team and selects the runner.
    TKarteiTable& At(int lNr) {
        TeilnStDB.SetFilter("StIdNr=1");
        TeilnStDB.SetFiltered(true);
        TeilnStDB.Open();
        TeilnStDB.Refresh();
        TeilnStDB.Locate("LNr", lNr);
        return TeilnStDB;
    }

    Competition wk = Competition::With("H21 3 legs, D21 2 legs");
    TKarteiTable TeilnStDB = wk.Table("TeilnSt");

private:
    int xtras_ = 0;
};

} // namespace

TEST_F(XtraLaeufer, RunnersBehindADeletedOneMoveUpWithAllTheirData) {
    const QStringList before = Runners();
    EXPECT_EQ(before.mid(3).join(", "),
              "201 Anna Anna 400, 202 Berta Berta 500, 203 Clara Clara 600");
    Delete(201);
    EXPECT_EQ(Runners().mid(3).join(", "), "201 Berta Berta 500, 202 Clara Clara 600");
    Delete(202);
    EXPECT_EQ(Runners().mid(3).join(", "), "201 Berta Berta 500");
    EXPECT_EQ(wk.Count("Adress"), 1);
    EXPECT_EQ(wk.Count("Chip"), 1);

    Delete(201); // the place stays vacant with the leg's map
    EXPECT_EQ(Runners().mid(0, 4).join(", "), "1 Meier, 2 Huber, 3 Moser, 201 N.N.");
    const int last = IdNrOf(201);
    EXPECT_EQ(wk.Value("TeilnSt", last, "Var"), "B");
    EXPECT_TRUE(wk.Value("TeilnSt", last, "Xtra").toBool());
    EXPECT_TRUE(wk.Value("TeilnSt", last, "ChipNr").isNull());
    EXPECT_EQ(wk.Count("Adress"), 0);
    EXPECT_EQ(wk.Count("Chip"), 0);
}

TEST_F(XtraLaeufer, NumberOfExtraRunnersIsLimited) {
    TAnswers answers;
    int lNr = 0;
    const auto add = [&](int at) {
        return answers.To([&] { lNr = UnusedXtraLNrOrReject(answers, At(at)); });
    };
    EXPECT_EQ(add(202), "");
    EXPECT_EQ(lNr, 204);
    Run([&](TStaffelTables& staffeln) { AddXtraToTeamOf(staffeln, IdNrOf(202), lNr); });
    EXPECT_EQ(wk.Value("TeilnSt", IdNrOf(204), "Var"), "B");
    EXPECT_EQ(wk.Value("TeilnSt", IdNrOf(204), "TbNr"), 2);

    // If the maps of a leg differ, a new extra runner has none. He gets a spare map when he is
    // entered.
    wk.Set("TeilnSt", 2, {{"Name", "N.N."}, {"Var", "C"}});
    Run([&](TStaffelTables& staffeln) { AddXtraToTeamOf(staffeln, IdNrOf(202), 205); });
    const int late = IdNrOf(205);
    EXPECT_EQ(wk.Value("TeilnSt", late, "Var").toString(), "");
    wk.Set("TeilnSt", late, {{"Name", "Dora"}});
    // The new runner takes a vacant place that has a map. After the leg was run, he can't take the
    // place of the leg's regular runner any more.
    for (const auto& [isLegRun, karte] : {std::pair(true, "B"), {false, "C"}}) {
        wk.Set("TeilnSt", late, {{"Var", ""}, {"TbNr", QVariant()}});
        Run([&](TStaffelTables& staffeln) {
            MoveToPlaceWithMapIfNeeded(staffeln.TeilnSt, late, isLegRun);
        });
        EXPECT_EQ(wk.Value("TeilnSt", late, "Var"), karte);
    }
    wk.Set("TeilnSt", late, {{"Name", "N.N."}});
    for (lNr = 206; lNr <= 209; ++lNr) {
        wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", lNr}, {"Xtra", true}});
    }
    EXPECT_EQ(add(202), "! Fuer eine Strecke sind max. 9 Xtra-Laeufer erlaubt., aborted");
    wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 301}, {"Xtra", true}});
    EXPECT_EQ(add(301), "! Jede Staffel darf insgesamt max. 10 Xtra-Laeufer haben., aborted");
}

TEST_F(XtraLaeufer, ReadCardsStayWithTheirLegWhenRunnersAreSwapped) {
    for (const int runner : {1, 2, 3}) wk.Set("TeilnSt", runner, {{"ChipNr", runner}});
    const auto swap = [&](int lNr1, int lNr2) {
        Run([&](TStaffelTables& staffeln) {
            SwapLaeuferAndUnusedChips(staffeln, IdNrOf(lNr1), lNr2);
        });
        QStringList chips;
        for (const int runner : {1, 2, 3}) {
            chips += wk.Value("TeilnSt", runner, "Name").toString() + ' ' +
                     wk.Value("TeilnSt", runner, "ChipNr").toString();
        }
        return chips.join(", ");
    };
    EXPECT_EQ(swap(1, 2), "Huber 2, Meier 1, Moser 3");
    wk.Add("Chip", {{"IdNr", 3}, {"TbNr", 1}, {"ChipNr", 3}}); // only tested, without a result
    EXPECT_EQ(swap(2, 3), "Huber 2, Moser 3, Meier 1");
    EXPECT_EQ(wk.Find("Chip", "ChipNr", 3), 2);
    wk.Set("Teiln", 1, {{"NCKen2", 3}});
    EXPECT_EQ(swap(2, 3), "Huber 2, Meier 3, Moser 1");
}

// The card was read while the names of the two runners were on the wrong legs.
TEST_F(ReadRelay, ARunReadForTheWrongLegCountsAfterSwappingTheRunners) {
    InstallCardRecheck();
    TBaseControlCard card = Card("12 31 51 52 @30");
    card.LeseZeit = {QDate(2024, 5, 12), QTime(10, 31)};
    TCardTables db(Wk.Daten());
    ProcessReadCard(db, ToChipSatz(Wk.Daten(), card), {});
    EXPECT_EQ(Legs(A, 2), "- -");

    TStaffelTables staffeln(Wk.Daten());
    TTableTransaction transaction = staffeln.Begin();
    EXPECT_EQ(SwapLaeuferAndUnusedChips(staffeln, 1, 2), TSwapped::NamesAndChips);
    transaction.Commit();
    EXPECT_EQ(Legs(A, 2), "30/3 -");
}

TEST_F(XtraLaeufer, VacantPlaceKeepsTheTeamsNumberAndName) {
    wk.Set("Teiln", 1, {{"StartNr", 7}, {"ClubNr", 3}, {"IstStartgeld", 20.0}, {"Bezahlt", true}});
    TAnswers answers;
    TKarteiTable teilnDB = wk.Table("Teiln");
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    const auto check = [&] {
        teilnDB.Open();
        teilnDB.Refresh();
        return answers.To([&] { CheckCanBecomeVakant(answers, teilnDB, katDB); });
    };
    const QString refused =
        "! Diese Staffel kann nicht mehr auf einen Vakantplatz zurueckgesetzt werden., aborted";
    wk.Set("Teiln", 1, {{"Ziel3", 1000}});
    EXPECT_EQ(check(), refused);
    wk.Set("Teiln", 1, {{"Ziel3", Zeit::Keine}, {"NCKen1", 1}});
    EXPECT_EQ(check(), refused);
    wk.Set("Teiln", 1, {{"NCKen1", 0}, {"Ziel4", 1000}}); // the class has no leg 4
    EXPECT_EQ(check(), "");

    TKarteiTable clubDB = wk.Table("Club");
    clubDB.Open();
    EnsureVakantClub(clubDB);
    EnsureVakantClub(clubDB);
    EXPECT_EQ(wk.Count("Club"), 1);
    wk.Set("Teiln", 1, {{"Start2", Zeit::Notstart}});
    wk.Set("TeilnSt", 2, {{"Name", "N.N."}}); // vacant and without a map, as in IOF XML
    wk.Set("TeilnSt", IdNrOf(202), {{"Var", "C"}});
    Run([&](TStaffelTables& staffeln) {
        staffeln.Teiln.Locate("IdNr", 1);
        ConvertTeamToVakantPlace(staffeln, katDB);
    });
    EXPECT_EQ(wk.Value("Teiln", 1, "Start2"), Zeit::Keine); // the new runner's start
    EXPECT_EQ(Runners().join(", "), "1 N.N., 2 N.N., 3 N.N., 201 N.N., 202 N.N.");
    EXPECT_EQ(wk.Value("TeilnSt", IdNrOf(2), "Var"), "B");
    EXPECT_EQ(wk.Value("TeilnSt", IdNrOf(201), "Var"), "C");
    EXPECT_EQ(wk.Value("Teiln", 1, "StartNr"), 7);
    EXPECT_EQ(wk.Value("Teiln", 1, "StBez"), "Altdorf");
    EXPECT_EQ(wk.Value("Teiln", 1, "ClubNr"), 0);
    EXPECT_TRUE(wk.Value("Teiln", 1, "IstStartgeld").isNull());
    EXPECT_FALSE(wk.Value("Teiln", 1, "Bezahlt").toBool());
    EXPECT_EQ(wk.Count("Adress"), 0);
}

TEST_F(XtraLaeufer, MergingClassesMovesAllTeamsAndMatchesTheirLegs) {
    wk.AddTeam("H21", "Bern", {"Meier", "Huber", "Moser"});
    wk.AddTeam("D21", "Chur", {"Vogel"}); // leg 2 is missing
    wk.AddTeam("H21", "Davos", {"Meier", "Huber", "Moser"});
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    katDB.Locate("KatNr", 2);
    int moved = 0;
    TStaffelTables staffeln(*AktWK());
    {
        TTableTransaction transaction = staffeln.Begin();
        moved = MoveAndAdjustTeamsToKat(staffeln, 1, katDB);
        transaction.Commit();
    }
    EXPECT_EQ(moved, 3);
    EXPECT_FALSE(staffeln.Teiln.Filtered());
    EXPECT_FALSE(staffeln.TeilnSt.Filtered());
    EXPECT_EQ(wk.Find("Teiln", "KatNr", 1), -1);
    EXPECT_EQ(wk.Count("Kat"), 2);
    EXPECT_EQ(Runners().join(", "),
              "1 Meier, 2 Huber, 1 Meier, 2 Huber, 1 Vogel, 2 N.N., 1 Meier, 2 Huber");
}
