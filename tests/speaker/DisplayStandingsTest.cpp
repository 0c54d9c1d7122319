#include "framework/basics/ZNML.h"
#include "speaker/display/DisplayListFile.h"
#include "speaker/race/RaceTables.h"
#include "support/data/RacePunches.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class DisplayStandings : public testing::Test {
protected:
    TDisplayStandings At(int point, int lNr = 2, bool notstartAmEnde = true) {
        return {tables.Read({}), 1, lNr, point, tables.ReadControlsWithoutZiel(1, lNr),
                notstartAmEnde};
    }
    static QStringList Ranked(const TDisplayStandings& standings) {
        QStringList texts;
        for (const TDisplayRow& r : standings.Rows) {
            texts += QString("%1 %2. %3 +%4")
                         .arg(r.Runner.Name)
                         .arg(r.Zeit.Pl)
                         .arg(RaceText(r.Zeit.Wert), RaceText(r.Zeit.Diff));
        }
        return texts;
    }

    Competition wk = Competition::With();
    TRaceTables tables{wk.Daten()};
};

TEST_F(DisplayStandings, TeamsAreRankedByFinishTimeOrFinishPunch) {
    AddRace(wk, R"(
        H21 AnzL=3 NotStartZ12=50
            Broke  30 61/3 -
            Out    25 50 70 AKKen=True
            Absent -/1 - -
            Late   52 M55 70
            A      30 60 90
            B      32 60 90
            Radio  31 62 -
            Slow   33 - -
    )");
    // The finish station has its own code.
    wk.Set("SpPunch", AddPunch(wk, "Radio", 3, 999, "95"), {{"CodeNr", 21}});
    TDisplayStandings standings = At(FinishPoint, 3);
    // The team "Late" started leg 2 in the mass restart. So it gets the last place on leg 3, too,
    // although its total time is the shortest.
    EXPECT_THAT(Ranked(standings),
                ElementsAre("A3 1. 90 +0", "B3 1. 90 +0", "Radio3 3. 95 +5", "Late3 4. 72 +-",
                            "Slow3 0. - +-", "Broke3 0. - +-"));
    EXPECT_EQ(standings.Leader()->Runner.Name, "A3");
    EXPECT_EQ(standings.AnzFertig, 4);
    EXPECT_EQ(standings.KatLegStartZ, RaceTime("55"));
    EXPECT_EQ(At(FinishPoint, 3, false).Leader()->Runner.Name, "Late3");
    EXPECT_EQ(At(StartPoint).Leader(), nullptr);

    SetRaceTeam(wk, "Radio", "Ziel3=95");
    EXPECT_FALSE(standings.Update(tables.Read({})));
    SetRaceTeam(wk, "Slow", "NCKen2=2");
    EXPECT_TRUE(standings.Update(tables.Read({})));
}

TEST_F(DisplayStandings, ALegStartsWithTheFirstPunchedHandover) {
    AddRace(wk, "H21 AnzL=2 NotStartZ12=50\nA - -\nB 31 -");
    AddPunch(wk, "A", 1, 999, "30");
    EXPECT_EQ(At(FinishPoint).KatLegStartZ, RaceTime("30"));
}

TEST_F(DisplayStandings, OfTwoPossibleRestartLeadersTheLastStoredTeamCounts) {
    AddRace(wk, "H21 AnzL=2 RestartZ2=120\nA 30 - Start2=120\nB 33 - Start2=120");
    AddRadioControls(wk, "H21", 2, {31});
    AddPunch(wk, "A", 2, 31, "126");
    AddPunch(wk, "B", 2, 31, "125");
    EXPECT_THAT(Ranked(At(FirstControlPoint)), ElementsAre("B2 1. 38 +0", "A2 2. 39 +1"));
    SetRaceTeam(wk, "B", "NCKen2=3");
    EXPECT_THAT(Ranked(At(FirstControlPoint)), ElementsAre("A2 1. 39 +0", "B2 0. - +-"));
}

TEST_F(DisplayStandings, ARestartCalculatedLaterCounts) {
    AddRace(wk, "H21 AnzL=2 RestartZ2=120\nA 30 -");
    AddRadioControls(wk, "H21", 2, {31});
    TDisplayStandings standings = At(FirstControlPoint);
    SetRaceTeam(wk, "A", "Start2=120");
    AddPunch(wk, "A", 2, 31, "125");
    standings.Update(tables.Read({}));
    EXPECT_THAT(Ranked(standings), ElementsAre("A2 1. 35 +0"));
}

TEST_F(DisplayStandings, TeamsCanBeAddedAndDeleted) {
    AddRace(wk, "H21 AnzL=1\nA 30\nB 31\nD21 AnzL=1\nLate 32");
    TDisplayStandings standings = At(FinishPoint, 1);
    SetRaceTeam(wk, "Late", "KatNr=1");
    SetRaceTeam(wk, "A", "AKKen=True");
    EXPECT_TRUE(standings.Update(tables.Read({})));
    EXPECT_THAT(Ranked(standings), ElementsAre("B1 1. 31 +0", "Late1 2. 32 +1"));
    EXPECT_FALSE(standings.Update(tables.Read({})));
}

TEST_F(DisplayStandings, ListFilesContainTheRunnersAtTheirPoint) {
    const int club = wk.Add("Club", {{"Ort", "Zürich"}, {"Abk", "OLG"}, {"Nat", "SUI"}});
    AddRace(wk, QString(R"(
        H21 AnzL=1
            Bär 31 StartNr=7 ClubNr=%1
            x;y 30 ClubNr=%1
            Z 29/3 StartNr=9 ClubNr=%1
    )")
                    .arg(club));
    AddRadioControls(wk, "H21", 1, {31});
    AddPunch(wk, "Z", 1, 31, "12");
    AddPunch(wk, "Bär", 1, 31, "12:30");
    const std::pair<int, std::string> files[]{
        {FinishPoint, ";x;y1;OLG Z\xFCrich x;y;SUI;1;30:00;0:00;\r\n"
                      "7;B\xE4r1;OLG Z\xFCrich B\xE4r;SUI;2;31:00;1:00;\r\n"},
        {StartPoint, "7;B\xE4r1;OLG Z\xFCrich B\xE4r;SUI;;10:00:00;;\r\n"
                     ";x;y1;OLG Z\xFCrich x;y;SUI;;10:00:00;;\r\n"
                     "9;Z1;OLG Z\xFCrich Z;SUI;;10:00:00;;\r\n"},
        {FirstControlPoint, "7;B\xE4r1;OLG Z\xFCrich B\xE4r;SUI;1;12:30;0:00;\r\n"},
    };
    TMLTranslator translator(nullptr);
    for (const auto& [language, heads] : {std::pair(2, "Startnr;Name;Staffel;Nat.;Pl;Zeit;Diff;"),
                                          {3, "Bib no.;Name;Team;Nat.;Pl;Time;Diff;"}}) {
        translator.SetLanguage(language);
        for (const auto& [point, lines] : files) {
            EXPECT_EQ(
                DisplayListContent(At(point, 1), {SSMMSS, true, 10 * Zeit::Stunde}).toStdString(),
                heads + ("\r\n" + lines));
        }
    }

    TDisplayStandings standings = At(FinishPoint, 1);
    EXPECT_EQ(GetListFileName("/out", standings, "1 (31)", false), "/out/H21_1_1 (31)");
    for (const char* name : {"../H21", "..\\H21", "H/D", "H:21", "H?"}) {
        standings.Kat.KatKurz = name;
        EXPECT_EQ(GetListFileName("/out", standings, "Ziel", true), "") << name;
    }
}

} // namespace
