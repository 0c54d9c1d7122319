#include "speaker/prewarning/PrewarnList.h"
#include "speaker/race/RaceTables.h"
#include "support/data/RacePunches.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const TRaceScope AllWithCards{.WithCards = true};

class PrewarnList : public testing::Test {
protected:
    static TPrewarnRules At(const QString& now, int later = 0) {
        return {{RaceTime(now) + later}, 15 * Zeit::Minute, {1}};
    }
    TRace Read() { return tables.Read(AllWithCards); }
    void Load(int codeNr, const QString& now) { list = {Read(), codeNr, At(now)}; }
    bool Tick(const TPrewarnRules& rules) { return list.Update(Read(), rules).has_value(); }
    // Returns the rows: "A1 1. +0". "?" isn't official, "!" is marked.
    QStringList Rows() {
        QList<TPrewarnRow> rows = list.Rows;
        std::ranges::stable_sort(rows, {}, &TPrewarnRow::Ziel);
        QStringList texts;
        for (const TPrewarnRow& r : rows) {
            texts +=
                QString("%1 %2. +%3").arg(r.Runner.Name).arg(r.Zeit.Pl).arg(RaceText(r.Zeit.Diff)) +
                (r.ZeitOffz ? "" : "?") + (r.Marker ? "!" : "");
        }
        return texts;
    }

    Competition wk = Competition::With();
    TRaceTables tables{wk.Daten()};
    TPrewarnList list;
};

TEST_F(PrewarnList, TiesShareAPlaceAndATeamCanBeListedTwice) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -\nC -\nD -\nStranger -\nD21 AnzL=1\nUnchosen -");
    AddPunch(wk, "A", 1, 31, "10");
    AddPunch(wk, "B", 1, 31, "10");
    AddPunch(wk, "Stranger", 1, 31, "11", 4711); // not listed, but counts
    AddPunch(wk, "Unchosen", 1, 31, "11");
    AddPunch(wk, "C", 1, 32, "11");
    Load(31, "25");
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0", "B1 1. +0"));

    AddPunch(wk, "C", 1, 31, "24");
    AddPunch(wk, "C", 1, 31, "25");
    EXPECT_TRUE(Tick(At("25", 1)));
    EXPECT_THAT(Rows(), ElementsAre("C1 4. +14!", "C1 4. +15!"));
    EXPECT_FALSE(Tick(At("29")));
    EXPECT_THAT(Rows(), ElementsAre("C1 4. +14", "C1 4. +15"));

    QStringList quick;
    for (const TQuickRow& row : list.BuildQuickResult(Read(), list.Rows[0], 1)) {
        quick += QString("%1 %2.").arg(row.Name).arg(row.Zeit.Pl) + (row.Sel ? "!" : "");
    }
    EXPECT_THAT(quick, ElementsAre("A1 1.", "B1 1.", "C1 4.!"));

    AddPunch(wk, "D", 1, 31, "30");
    EXPECT_TRUE(Tick(At("30")));
    EXPECT_THAT(Rows(), ElementsAre("C1 4. +14", "C1 4. +15", "D1 5. +20!"));
}

TEST_F(PrewarnList, ALatePunchChangesThePlacesOfOthers) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -\nC -");
    AddPunch(wk, "A", 1, 31, "20");
    AddPunch(wk, "B", 1, 31, "21");
    Load(31, "22");
    AddPunch(wk, "C", 1, 31, "19");
    EXPECT_TRUE(Tick(At("22")));
    EXPECT_THAT(Rows(), ElementsAre("C1 1. +0!", "A1 2. +1", "B1 3. +2"));
}

TEST_F(PrewarnList, ATestPunchBeforeTheRunGetsNoPlace) {
    AddRace(wk, "H21 AnzL=2\nA 30 -\nB 28 -");
    AddPunch(wk, "A", 2, 31, "26");
    AddPunch(wk, "B", 2, 31, "36");
    Load(31, "36");
    EXPECT_THAT(Rows(), ElementsAre("B2 1. +0"));
}

// If a runner's handover isn't known yet, he may be running.
TEST_F(PrewarnList, ARunnerWhoMayStillWaitGetsNoPlace) {
    AddRace(wk, "H21 AnzL=2\nA - -\nB 28 -");
    AddPunch(wk, "A", 2, 31, "26");
    Load(31, "36");
    EXPECT_THAT(Rows(), ElementsAre("A2 -1. +-"));
    AddPunch(wk, "B", 2, 31, "36");
    Load(31, "36");
    EXPECT_THAT(Rows(), ElementsAre("A2 -1. +-10", "B2 1. +0"));
}

TEST_F(PrewarnList, ARunnerWhoHasHandedOverIsNotAnnounced) {
    AddRace(wk, "H21 AnzL=1\nA 35\nB -");
    Load(31, "35");
    AddPunch(wk, "A", 1, 31, "33");
    AddPunch(wk, "B", 1, 31, "34");
    Tick(At("36"));
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0!", "B1 2. +1!"));
    for (const TPrewarnRow& row : list.Rows) EXPECT_EQ(row.Sent, row.Runner.Name == "A1");
}

TEST_F(PrewarnList, AFinishTimeIsUnofficialUntilTheCardIsRead) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -");
    Load(ZielCodeNr, "29");
    SetRaceTeam(wk, "B", "Ziel1=29"); // without a punch
    EXPECT_TRUE(Tick(At("29")));
    AddPunch(wk, "A", 1, 999, "30");
    EXPECT_TRUE(Tick(At("30")));
    EXPECT_THAT(Rows(), ElementsAre("B1 1. +0?!", "A1 2. +1?!"));

    SetRaceTeam(wk, "A", "Ziel1=28");
    AddCard(wk, "A1");
    EXPECT_FALSE(Tick(At("35")));
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0!", "B1 2. +1?"));
    SetRaceTeam(wk, "A", "Ziel1=28:30");
    Tick(At("36"));
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0", "B1 2. +0:30?"));

    // The list shows the last 15 minutes. The finish time of team A (28:30) is older, although its
    // finish punch (30:00) isn't.
    for (int tick = 0; tick < 2; ++tick) EXPECT_FALSE(Tick(At("44")));
    EXPECT_THAT(Rows(), ElementsAre("B1 2. +0:30?"));
}

TEST_F(PrewarnList, AFinishReportedTwiceTakesOnePlace) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -");
    AddPunch(wk, "A", 1, 999, "30");
    AddPunch(wk, "A", 1, 999, "30:02");
    AddPunch(wk, "B", 1, 999, "31");
    Load(ZielCodeNr, "31");
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0?", "A1 1. +0:02?", "B1 2. +1?"));
}

TEST_F(PrewarnList, FinishesBeforeTheWindowOpenedKeepTheirPlaces) {
    AddRace(wk, "H21 AnzL=1\nA 30\nB 31\nC 60");
    Load(ZielCodeNr, "61");
    EXPECT_THAT(Rows(), ElementsAre("C1 3. +30?"));
    EXPECT_EQ(list.BuildQuickResult(Read(), list.Rows.at(0), 10).size(), 3u);
}

TEST_F(PrewarnList, TeamsOutOfCompetitionTakeNoPlace) {
    AddRace(wk, "H21 AnzL=1\nOut 29 AKKen=True\nA 30");
    Load(ZielCodeNr, "30");
    EXPECT_THAT(Rows(), ElementsAre("Out1 0. +-", "A1 1. +0?"));
}

TEST_F(PrewarnList, MassRestartsComeLastIfTheCompetitionSaysSo) {
    // The first runner of Away hasn't finished.
    AddRace(wk, "H21 AnzL=2 NotStartZ12=40\nA 30 -\nLate 50 -\nAway - -");
    AddPunch(wk, "A", 2, 31, "55");
    AddPunch(wk, "Late", 2, 31, "52");
    AddPunch(wk, "Away", 2, 31, "51");
    TPrewarnRules rules = At("56");
    list = {Read(), 31, rules};
    EXPECT_THAT(Rows(), ElementsAre("Away2 1. +0", "Late2 2. +1", "A2 3. +4"));
    rules.NotstartAmEnde = true;
    list = {Read(), 31, rules};
    EXPECT_THAT(Rows(), ElementsAre("Away2 2. +-4", "Late2 3. +-3", "A2 1. +0"));
}

TEST_F(PrewarnList, AStoredFinishIsShownAfterItsPunchWasDeleted) {
    AddRace(wk, "H21 AnzL=1\nA -");
    const int punch = AddPunch(wk, "A", 1, 999, "20");
    Load(ZielCodeNr, "21");
    wk.Set("SpPunch", punch, {{"WKZeit", Zeit::Keine}});
    Tick(At("22"));
    EXPECT_TRUE(list.Rows.empty());
    SetRaceTeam(wk, "A", "Ziel1=30");
    EXPECT_TRUE(Tick(At("30")));
    EXPECT_FALSE(Tick(At("31")));
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0?!"));
}

TEST_F(PrewarnList, AStoredFinishIsShownUntilItIsDeleted) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -");
    Load(ZielCodeNr, "29");
    SetRaceTeam(wk, "A", "Ziel1=30");
    EXPECT_TRUE(Tick(At("30")));
    const int row = list.Rows.at(0).Key();
    AddPunch(wk, "A", 1, 999, "30:02"); // from a station, a moment later
    EXPECT_FALSE(Tick(At("31")));
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0?!"));
    EXPECT_EQ(list.Rows.at(0).Key(), row);

    SetRaceTeam(wk, "B", "Ziel1=31");
    EXPECT_TRUE(Tick(At("32")));
    SetRaceTeam(wk, "B", "Ziel1=-"); // the number was wrong
    EXPECT_FALSE(Tick(At("32")));
    EXPECT_THAT(Rows(), ElementsAre("A1 1. +0?!"));
    EXPECT_EQ(wk.Count("SpPunch"), 1);
}

TEST_F(PrewarnList, OfSeveralNewPunchesTheLatestIsReturned) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -");
    Load(31, "20");
    const int latest = AddPunch(wk, "A", 1, 31, "20:04");
    AddPunch(wk, "B", 1, 31, "20:01");
    EXPECT_EQ(list.Update(Read(), At("21")), latest);
}

TEST_F(PrewarnList, OnlyATeamsFirstRunnerOnALegTakesAPlace) {
    AddRace(wk, "H21 AnzL=2 Xtra2=True\nA 30 60\nB 30 61");
    wk.Set("TeilnSt", RaceRunner(wk, "A2"), {{"ChipNr", 7}});
    const int extra = AddXtraRunner(wk, "A", 201, "Extra", 8);
    AddPunch(wk, "A", 2, 31, "50", 8);
    AddPunch(wk, "A", 2, 31, "51", 7);
    AddPunch(wk, "B", 2, 31, "52");
    Load(31, "60");
    EXPECT_THAT(Rows(), ElementsAre("Extra 1. +0", "A2 -1. +1", "B2 2. +2"));

    AddPunch(wk, "A", 2, 33, "40", 4711);
    AddPunch(wk, "A", 2, 33, "51", 7);
    Load(33, "60");
    EXPECT_THAT(Rows(), ElementsAre("A2 1. +0"));

    Load(ZielCodeNr, "61");
    EXPECT_THAT(Rows(), ElementsAre("A2 1. +0?", "B2 2. +1?"));
    wk.Set("TeilnSt", extra, {{"Ziel", RaceTime("63")}});
    Tick(At("63"));
    EXPECT_THAT(Rows(), ElementsAre("A2 1. +0?", "B2 2. +1?", "Extra -1. +3?"));
}

TEST_F(PrewarnList, AnExtraRunnerWhoCountsIsShownAsNew) {
    AddRace(wk, "H21 AnzL=1 Xtra1=True\nA 31");
    const int own = RaceRunner(wk, "A1");
    wk.Set("TeilnSt", own, {{"ChipNr", 7}});
    const int extra = AddXtraRunner(wk, "A", 101, "Extra", 8);
    AddCard(wk, "A1");
    AddPunch(wk, "A", 1, 999, "30", 8);
    AddPunch(wk, "A", 1, 999, "31", 7);
    Load(ZielCodeNr, "32");
    EXPECT_THAT(Rows(), ElementsAre("Extra 1. +0?", "A1 -1. +1"));
    for (TPrewarnRow& row : list.Rows) row.Sent = true;

    // When the extra runner's card is read, he and the team's own runner swap their records.
    wk.Set("TeilnSt", own, {{"Name", "Extra"}, {"ChipNr", 8}});
    wk.Set("TeilnSt", extra, {{"Name", "A1"}, {"ChipNr", 7}, {"Ziel", RaceTime("31")}});
    SetRaceTeam(wk, "A", "Ziel1=30");
    Tick(At("33"));
    EXPECT_THAT(Rows(), ElementsAre("Extra 1. +0!", "A1 -1. +1?"));
    for (const TPrewarnRow& row : list.Rows) EXPECT_TRUE(row.Sent); // the board has both
}

TEST_F(PrewarnList, AnExtraRunnerWhoIsOutTakesNoPlace) {
    AddRace(wk, "H21 AnzL=1 Xtra1=True\nA -\nB -");
    wk.Set("TeilnSt", RaceRunner(wk, "A1"), {{"ChipNr", 7}});
    const int extra = AddXtraRunner(wk, "A", 101, "Extra", 8);
    AddPunch(wk, "A", 1, 999, "30", 8);
    AddPunch(wk, "B", 1, 999, "31");
    wk.Set("TeilnSt", extra, {{"NCKen", Wertung::Disqu}});
    Load(ZielCodeNr, "31");
    ASSERT_EQ(list.Rows.size(), 2);
    EXPECT_EQ(list.Rows[0].Zeit.NCKen, Wertung::Disqu);
    EXPECT_EQ(list.Rows[1].Zeit.Pl, 1);
}

TEST_F(PrewarnList, OfTwoPossibleRestartLeadersTheFirstStoredTeamCounts) {
    AddRace(wk, R"(
        H21 AnzL=2 RestartZ2=120
            Vacant 10 - Start2=120 ClubNr=0
            A 30 - Start2=120 ClubNr=1
            B 33 - Start2=120 ClubNr=1
    )");
    AddPunch(wk, "B", 2, 31, "125");
    Load(31, "126");
    EXPECT_EQ(RaceText(list.Rows.at(0).Zeit.Wert), "35");
}

TEST_F(PrewarnList, ARestartCalculatedLaterCounts) {
    AddRace(wk, "H21 AnzL=2 RestartZ2=120\nA 30 -");
    Load(31, "60");
    SetRaceTeam(wk, "A", "Start2=120");
    AddPunch(wk, "A", 2, 31, "125");
    Tick(At("126"));
    EXPECT_EQ(RaceText(list.Rows.at(0).Zeit.Wert), "35");
}

} // namespace
