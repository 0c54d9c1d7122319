#include "speaker/race/RaceTables.h"
#include "speaker/standings/SpeakerStandings.h"
#include "support/data/RacePunches.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class SpeakerStandings : public testing::Test {
protected:
    void Build(int lNr, bool notstartAmEnde = true) {
        standings = {Read(), 1, lNr, tables.ReadControlsWithoutZiel(1, lNr), notstartAmEnde};
    }
    void Tick(int minute, int maxHighlight = 999, bool withControls = true) {
        standings.Update(Read(), {minute * Zeit::Minute, maxHighlight}, withControls);
    }
    TRace Read() { return tables.Read({.KatNr = 1, .WithCards = true}); }
    const TSpeakerRow& Row(const QString& team) { return *standings.FindRow(RaceTeam(wk, team)); }

    // Returns the rows in the order of the sort values: "Altdorf 1. 60 +0".
    template <class Field>
    QStringList Ranked(Field field) {
        std::vector<TSpeakerRow> rows = standings.Rows;
        std::ranges::stable_sort(rows, {}, [&](const auto& r) { return field(r).SortWert(); });
        QStringList texts;
        for (const TSpeakerRow& row : rows) {
            const TErgWert zeit = field(row);
            texts += QString("%1 %2. %3 +%4")
                         .arg(row.Team.Staffel.trimmed())
                         .arg(zeit.Pl)
                         .arg(zeit.NCKen ? QString("nc%1").arg(zeit.NCKen) : RaceText(zeit.Wert),
                              RaceText(zeit.Diff));
        }
        return texts;
    }
    QStringList Totals() {
        return Ranked([](const TSpeakerRow& row) { return row.Zeit; });
    }
    QStringList AtChangeover() {
        return Ranked([](const TSpeakerRow& row) { return row.Vor; });
    }
    QStringList AtControl() {
        return Ranked([](const TSpeakerRow& row) { return row.Zw[0]; });
    }

    Competition wk = Competition::With();
    TRaceTables tables{wk.Daten()};
    TSpeakerStandings standings;
};

// A trains at the control while waiting, and passes it again on his way back.
TEST_F(SpeakerStandings, TheFirstPunchOfTheRunCounts) {
    AddRace(wk, "H21 AnzL=2\nA - -");
    AddRadioControls(wk, "H21", 1, {45});
    AddRadioControls(wk, "H21", 2, {31});
    for (const char* time : {"-8", "5", "40", "50"}) AddPunch(wk, "A", 2, 31, time);
    Build(2);
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 5 +0")); // the run may have begun
    AddPunch(wk, "A", 1, 45, "20");
    Tick(60);
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 40 +0"));
    SetRaceTeam(wk, "A", "Ziel1=45 Start2=45");
    Tick(60);
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 50 +0"));
    SetRaceTeam(wk, "A", "Ziel1=55 Start2=55");
    Tick(60);
    EXPECT_THAT(AtControl(), ElementsAre("A 0. - +-"));
}

TEST_F(SpeakerStandings, TiesShareAPlaceAndMassRestartsRankLast) {
    AddRace(wk, R"(
        H21 AnzL=3 NotStartZ12=50
            Out    25 50 - AKKen=True
            Broke  30 61/3 -
            Absent -/1 - -
            A      30 60 -
            B      32 60 -
            Late   52 M59 -
            C      31 65 -
            Slow   33 - -
        D21 AnzL=3
            Other  10 20 30
    )");
    Build(2);
    EXPECT_THAT(Totals(), ElementsAre("A 1. 60 +0", "B 1. 60 +0", "Late 4. 61 +1", "C 3. 65 +5",
                                      "Slow 0. - +-", "Broke 0. nc3 +-", "Out 0. nc10 +-"));
    EXPECT_EQ(Row("Broke").Zeit.SortWert(), 360000004);
    EXPECT_EQ(Row("C").Vor.Pl, 3);
    EXPECT_EQ(Row("B").Str.Pl, 2); // behind Late, without Out
    EXPECT_EQ(Row("A").Name2, "A3");
    EXPECT_EQ(standings.KatVorLeader, RaceTime("30"));
    EXPECT_EQ(standings.KataktLeader, RaceTime("60"));
    EXPECT_EQ(standings.AnzFertig, 6);
    for (const TSpeakerRow& row : standings.Rows) EXPECT_FALSE(row.Marker);

    Build(2, false);
    EXPECT_EQ(Row("Late").Zeit.Pl, 3);
    EXPECT_EQ(Row("C").Zeit.Pl, 4);

    // On leg 3, the team "Late" has a better total time than C. But it started leg 2 in the mass
    // restart, so it is still placed behind C, as in the results.
    SetRaceTeam(wk, "Late", "Start3=59 Ziel3=80");
    SetRaceTeam(wk, "C", "Start3=65 Ziel3=90");
    Build(3);
    EXPECT_EQ(Row("C").Zeit.Pl, 1);
    EXPECT_EQ(Row("Late").Zeit.Pl, 2);
}

TEST_F(SpeakerStandings, AfterARestartControlTimesIncludeTheLeadersTotal) {
    AddRace(wk, R"(
        H21 AnzL=2 RestartZ2=120
            A 30 - Start2=120
            B 33 - Start2=123
            C 35 -/2 Start2=125
    )");
    AddRadioControls(wk, "H21", 2, {31, 999});
    AddPunch(wk, "A", 2, 31, "132");
    AddPunch(wk, "B", 2, 31, "131");
    AddPunch(wk, "C", 2, 31, "135");
    Build(2);
    EXPECT_EQ(standings.ControlsList.size(), 1u);
    EXPECT_THAT(AtControl(), ElementsAre("B 1. 41 +0", "A 2. 42 +1", "C 0. 45 +4"));
}

TEST_F(SpeakerStandings, ARestartCalculatedLaterCounts) {
    AddRace(wk, "H21 AnzL=2 RestartZ2=120\nA 30 -");
    AddRadioControls(wk, "H21", 2, {31});
    Build(2);
    SetRaceTeam(wk, "A", "Start2=120");
    AddPunch(wk, "A", 2, 31, "125");
    Tick(126);
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 35 +0"));
}

TEST_F(SpeakerStandings, TeamsCanBeAddedDeletedAndSwapRunners) {
    AddRace(wk, "H21 AnzL=2\nA 30 60\nB 31 62\nC 32 63\nD21 AnzL=2");
    Build(2);
    AddRace(wk, "H35 AnzL=2\nLate 30 61");
    SetRaceTeam(wk, "Late", "KatNr=1");
    SetRaceTeam(wk, "C", "KatNr=2");
    // The runners of B swap legs.
    const int first = RaceRunner(wk, "B1"), second = RaceRunner(wk, "B2");
    wk.Set("TeilnSt", first, {{"LNr", 3}});
    wk.Set("TeilnSt", second, {{"LNr", 1}});
    wk.Set("TeilnSt", first, {{"LNr", 2}});
    AddCard(wk, "B1");
    Tick(64);
    EXPECT_THAT(Totals(), ElementsAre("A 1. 60 +0", "Late 2. 61 +1", "B 3. 62 +2"));
    EXPECT_EQ(Row("B").Name, "B1");
    EXPECT_TRUE(Row("B").ZeitOffz);
}

TEST_F(SpeakerStandings, AFinishTimeReplacesThePunchAndIsMarkedForAWhile) {
    AddRace(wk, "H21 AnzL=1\nA -\nB -");
    Build(1);
    EXPECT_EQ(standings.KatVorLeader, 0);
    AddPunch(wk, "A", 1, 999, "30");
    const int wrong = AddPunch(wk, "B", 1, 999, "20");
    Tick(30);
    EXPECT_THAT(Totals(), ElementsAre("B 1. 20 +0", "A 2. 30 +10"));
    EXPECT_EQ(standings.AnzFertig, 2);
    EXPECT_FALSE(Row("A").ZeitOffz);
    EXPECT_FALSE(Row("A").Marker);

    wk.Set("SpPunch", wrong, {{"WKZeit", Zeit::Keine}}); // deleted by the timing
    SetRaceTeam(wk, "A", "Ziel1=29:58");
    AddCard(wk, "A1");
    Tick(31);
    EXPECT_THAT(Totals(), ElementsAre("A 1. 29:58 +0", "B 0. - +-"));
    EXPECT_TRUE(Row("A").ZeitOffz);
    EXPECT_EQ(Row("A").Marker.SelTime, TMarker::Finish);
    EXPECT_FALSE(Row("B").Marker);
    Tick(34);
    EXPECT_TRUE(Row("A").Marker);
    Tick(35);
    EXPECT_FALSE(Row("A").Marker);
}

TEST_F(SpeakerStandings, AHandoverIsKnownFromItsPunch) {
    AddRace(wk, "H21 AnzL=2\nA - -\nB 31 -");
    AddRadioControls(wk, "H21", 2, {31});
    Build(2);
    wk.Set("SpPunch", AddPunch(wk, "A", 1, 999, "30"), {{"WKZeit", RaceTime("30") + 60}});
    AddPunch(wk, "A", 2, 31, "40");
    Tick(40, 999, false);
    EXPECT_THAT(AtChangeover(), ElementsAre("A 1. 30 +0", "B 2. 31 +1"));
    EXPECT_EQ(Row("A").Marker.SelTime, TMarker::Handover);
    EXPECT_EQ(standings.KatVorLeader, RaceTime("30"));
    Tick(44);
    EXPECT_FALSE(Row("A").VorFehler);

    Tick(48);
    // A's card is read. Its finish time is that of the punch without fractions, so A isn't marked
    // again.
    SetRaceTeam(wk, "A", "Ziel1=30 Start2=30");
    Tick(48);
    EXPECT_FALSE(Row("A").Marker);
}

TEST_F(SpeakerStandings, OfExtraRunnersTheFirstCountsUntilHisCardIsRead) {
    AddRace(wk, "H21 AnzL=2 Xtra1=True\nA 33 -\nB 31 -");
    wk.Set("TeilnSt", RaceRunner(wk, "A1"), {{"ChipNr", 7}});
    const int first = AddXtraRunner(wk, "A", 101, "First", 8);
    AddPunch(wk, "A", 1, 999, "30", 8);
    AddPunch(wk, "A", 1, 999, "33", 7);
    for (const char* slower : {"NCKen1=0", "NCKen1=3"}) { // result code from his card
        SetRaceTeam(wk, "A", slower);
        Build(1);
        EXPECT_THAT(Totals(), ElementsAre("A 1. 30 +0", "B 2. 31 +1")) << slower;
        EXPECT_EQ(Row("A").Name, "First");
        EXPECT_FALSE(Row("A").ZeitOffz);
        EXPECT_FALSE(Row("A").Str.Counts());
        Build(2);
        EXPECT_THAT(AtChangeover(), ElementsAre("A 1. 30 +0", "B 2. 31 +1")) << slower;
    }
    wk.Set("TeilnSt", first, {{"NCKen", Wertung::Fehlstempel}});
    SetRaceTeam(wk, "A", "NCKen1=0");
    Build(1);
    EXPECT_THAT(Totals(), ElementsAre("B 1. 31 +0", "A 2. 33 +2"));
    EXPECT_EQ(Row("A").Name, "A1");
}

TEST_F(SpeakerStandings, ARunnerWaitingForHisHandoverDoesNotLead) {
    AddRace(wk, "H21 AnzL=2\nA - -\nB 30 -\nC 31 -\nD - -");
    AddRadioControls(wk, "H21", 2, {31});
    AddPunch(wk, "A", 2, 999, "20");
    AddPunch(wk, "B", 2, 999, "25");
    AddPunch(wk, "C", 2, 999, "62");
    AddPunch(wk, "D", 2, 31, "40"); // only the handover is missing
    AddPunch(wk, "D", 2, 999, "64");
    Build(2);
    EXPECT_THAT(Totals(), ElementsAre("C 1. 62 +0", "D 2. 64 +2", "A 0. - +-", "B 0. - +-"));
}

TEST_F(SpeakerStandings, RunnersFurtherAheadAreListedFirst) {
    AddRace(wk, "H21 AnzL=2\nA 30 -\nB 31 -\nC 32 -\nD 33 -\nE 34 -\nF - -\nG 35 -");
    AddRadioControls(wk, "H21", 2, {31, 32, 41});
    wk.Set("SpKat", wk.Find("SpKat", "CodeNr", 32), {{"PNr", 1}}); // a fork of the first control
    AddPunch(wk, "G", 2, 31, "45");
    AddPunch(wk, "E", 2, 32, "44");
    AddPunch(wk, "E", 2, 41, "51");
    AddPunch(wk, "D", 2, 32, "43");
    AddPunch(wk, "C", 2, 31, "44");
    AddPunch(wk, "C", 2, 41, "50");
    Build(2);
    const auto order = [this] {
        std::vector<TSpeakerRow> rows = standings.Rows;
        std::ranges::sort(rows, {}, &TSpeakerRow::UnderWayRank);
        QString names;
        for (const TSpeakerRow& row : rows) names += row.Team.Staffel.trimmed();
        return names;
    };
    EXPECT_EQ(order(), "CEDGABF");
    AddPunch(wk, "B", 2, 41, "49");
    Tick(52);
    EXPECT_EQ(order(), "BCEDGAF");
}

TEST_F(SpeakerStandings, OfExtraRunnersTheFirstFinishIsShown) {
    AddRace(wk, "H21 AnzL=1 Xtra1=True\nA -");
    wk.Set("TeilnSt", RaceRunner(wk, "A1"), {{"ChipNr", 7}});
    AddPunch(wk, "A", 1, 999, "30", 8);
    Build(1);
    AddPunch(wk, "A", 1, 999, "33", 7);
    Tick(33);
    EXPECT_THAT(Totals(), ElementsAre("A 1. 30 +0"));
}

TEST_F(SpeakerStandings, AnExtraRunnerWhoHasPunchedTheFinishIsNamedUntilHeIsOut) {
    AddRace(wk, "H21 AnzL=1 Xtra1=True\nA -");
    wk.Set("TeilnSt", RaceRunner(wk, "A1"), {{"ChipNr", 7}});
    AddXtraRunner(wk, "A", 101, "Extra", 8);
    AddPunch(wk, "A", 1, 999, "30", 8);
    Build(1);
    EXPECT_EQ(Row("A").Name, "Extra");
    EXPECT_THAT(Totals(), ElementsAre("A 1. 30 +0"));

    wk.Set("TeilnSt", RaceRunner(wk, "Extra"), {{"NCKen", Wertung::Disqu}});
    Tick(31);
    EXPECT_EQ(Row("A").Name, "A1");
    EXPECT_FALSE(Row("A").Zeit.Counts());
    AddPunch(wk, "A", 1, 999, "33", 7);
    Tick(33);
    EXPECT_THAT(Totals(), ElementsAre("A 1. 33 +0"));
}

TEST_F(SpeakerStandings, OnlyNewTimesUpToThePlaceLimitAreMarked) {
    AddRace(wk, "H21 AnzL=2\nA - -\nB - -\nC - -");
    AddRadioControls(wk, "H21", 2, {31});
    Build(2);
    SetRaceTeam(wk, "A", "Ziel1=30 Start2=30");
    AddPunch(wk, "B", 2, 31, "40");
    AddPunch(wk, "C", 2, 31, "41");
    Tick(41, 1, false);
    EXPECT_EQ(Row("A").Marker.SelTime, TMarker::Handover);
    EXPECT_FALSE(Row("B").Zw[0].Counts());
    Tick(41, 1);
    EXPECT_EQ(Row("B").Marker.SelTime, TMarker::FirstControl);
    EXPECT_FALSE(Row("C").Marker);
    EXPECT_TRUE(Row("B").VorFehler);
    EXPECT_FALSE(Row("A").VorFehler);
}

// After 50 minutes, waiting runners start in the mass restart.
TEST_F(SpeakerStandings, RunnersInTheMassRestartNeedNoHandover) {
    AddRace(wk, "H21 AnzL=3 NotStartZ12=50\nWaited - - -\nBack - 90 -\nForgot - - -\nThird - - -");
    AddRadioControls(wk, "H21", 2, {31});
    AddPunch(wk, "Waited", 2, 31, "60");
    AddPunch(wk, "Forgot", 2, 31, "40");
    Build(2);
    EXPECT_FALSE(Row("Waited").VorFehler);
    EXPECT_FALSE(Row("Back").VorFehler);
    EXPECT_TRUE(Row("Forgot").VorFehler);

    SetRaceTeam(wk, "Third", "Ziel3=120");
    Build(3);
    EXPECT_TRUE(Row("Third").VorFehler);
}

TEST_F(SpeakerStandings, WithExtraRunnersThePunchOfTheRunnersOwnCardCounts) {
    AddRace(wk, "H21 AnzL=2 Xtra2=True\nA 30 -");
    AddRadioControls(wk, "H21", 2, {31});
    const int runner = RaceRunner(wk, "A2");
    wk.Set("TeilnSt", runner, {{"ChipNr", 7}});
    AddPunch(wk, "A", 2, 31, "40", 8);
    Build(2);
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 40 +0"));
    AddPunch(wk, "A", 2, 31, "42", 7);
    Tick(42);
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 42 +0"));

    wk.Set("TeilnSt", runner, {{"ChipNr", 8}, {"Name", "Extra"}});
    SetRaceTeam(wk, "A", "Ziel2=60");
    Tick(60, 999, false);
    EXPECT_EQ(Row("A").Name, "Extra");
    EXPECT_THAT(AtControl(), ElementsAre("A 1. 40 +0"));
}

} // namespace
