#include "Lists.h"
#include "finish/lists/QVRptZielReportsNC.h"
#include "finish/lists/QVRptZielReportsProtokoll.h"
#include "finish/lists/QVRptZielReportsPruefen.h"
#include "finish/lists/QVRptZielReportsXtra.h"

namespace {

class FinishCheck : public ListsTest {
protected:
    // A1 is done, A2 has no finish, A3 no start. B1 has no card, B2 and B3 are out. C1 is
    // disqualified and C2 didn't start; neither did the team D. V is vacant.
    void AddProblems() {
        Wk.Set("Teiln", A, {RaceField("Ziel1=30"), RaceField("Start2=30")});
        Wk.Set("Teiln", B, {RaceField("Ziel1=40"), RaceField("Start2=40")});
        for (const char* runner : {"A1", "A2", "A3"}) PutCard(runner, "31=10:05");
        AddRace(Wk, R"(D21 AnzL=2 KatLang=Damen
                           C -/4 -/1 StartNr=3 ClubNr=7
                           D -/1 - StartNr=4 ClubNr=7
                           V - - StartNr=5 ClubNr=0
                       H70 AnzL=2 KatLang=Alte
                       Reserve AnzL=1 KatNr=11000
                           R - ClubNr=7)");
    }
};

TEST_F(FinishCheck, CountsAndSections) {
    AddProblems();
    auto* const window = Open<TQVRptZielReportsPruefenForm>();
    EXPECT_THAT(Lines(window),
                ElementsAre("Zusammenfassung nach Kategorien", "Kategorie Anzahl Fehlen",
                            "Herren 6 2", "Damen 4 0", "Alte 0 0", "Gesamt 10 2",
                            "Fehlende Teilnehmer", "B2", "B3", "Teilnehmer im Ziel ohne Startzeit",
                            "A3", "Teilnehmer im Ziel ohne Zielzeit", "A2",
                            "Teilnehmer im Ziel ohne Chip", "B1", "C1",
                            "Anzahl ausgewaehlte Teilnehmer: 12/12"));

    // The counts are of everybody, and the lists as things stand now.
    Wk.Set("Teiln", A, {RaceField("Ziel2=60"), RaceField("Start3=60"), RaceField("Ziel3=90")});
    Wk.Set("Teiln", B, {{"NCKen3", 1}});
    SelectLeg(window, 3);
    Refresh(window);
    EXPECT_EQ(Listed(window), "");
    EXPECT_THAT(Lines(window), testing::IsSupersetOf({"Gesamt 10 1", "+++ keine Fehler"}));
}

TEST_F(FinishCheck, StationsAndRadioControlsStandInForStartAndFinish) {
    const auto radio = [&](int team, int leg, int opTyp, int chipNr, const char* minutes) {
        Wk.Add("SpPunch", {{"StIdNr", team},
                           {"LNr", leg},
                           {"opTyp", opTyp},
                           {"CodeNr", opTyp},
                           {"ChipNr", chipNr},
                           {"WKZeit", RaceTime(minutes)}});
    };
    PutStationPunch(8000011, 51, "1"); // a start counts even before the class's
    PutStationPunch(8000011, 4, "30");
    PutStationPunch(8000012, 6, "20"); // check before clear, and the last one
    PutStationPunch(8000012, 10, "22");
    PutStationPunch(8000012, 10, "21");
    PutStationPunch(8000013, 6, "50");
    PutStationPunch(8000013, 4, "45");  // of somebody who had the chip before him
    PutStationPunch(8000021, 10, "-2"); // he has a start
    radio(B, 1, OpTyp::Finish, 8000021, "33");
    radio(B, 2, OpTyp::Check, 8000022, "25");
    radio(B, 2, OpTyp::Start, 4711, "26"); // of an extra runner
    radio(B, 2, OpTyp::Finish, 4711, "55");

    auto* const window = Open<TQVRptZielReportsPruefenForm>();
    Refresh(window);
    EXPECT_THAT(Lines(window, {Feld::Nachname, Feld::Startzeit, Feld::Zielzeit}),
                testing::IsSupersetOf({"A1 1:00# 30:00#", "A2 22:00#", "A3 50:00#",
                                       "B1 0:00 33:00#", "B2 25:00#", "B3"}));
}

TEST_F(FinishCheck, WhoIsOutHasTheTimeSinceHisStart) {
    Wk.Daten().NullZeit = QTime::currentTime().addSecs(-100 * 60).msecsSinceStartOfDay() / 10;
    Wk.Daten().WriteWKCfg(0);
    Wk.Set("Teiln", A, {RaceField("Start2=300")});
    Wk.Set("Teiln", B, {{"NCKen1", 2}});
    auto* const window = Open<TQVRptZielReportsPruefenForm>();
    Refresh(window);
    const auto lines = Lines(window, {Feld::Nachname, Feld::Zeit});
    EXPECT_THAT(lines, Contains(testing::MatchesRegex("A1 (99|1[0-9][0-9]):..")));
    EXPECT_THAT(lines, testing::IsSupersetOf({"A2", "A3", "B1 Aufg"}));
}

TEST_F(FinishCheck, ProtocolAndRunnersWithoutResult) {
    EXPECT_THAT(Lines(Open<TQVRptZielReportsNCForm>()),
                ElementsAre("+++ keine Teilnehmer ohne Wertung gefunden",
                            "Anzahl ausgewaehlte Teilnehmer: 6/6"));
    AddProblems();
    Wk.Set("TeilnSt", AddXtra(A, 201, "X"), {{"Ziel", RaceTime("58")}});
    Wk.Set("TeilnSt", Runner("X"), {{"Jgg", 2005}, {"Var", "B"}});
    EXPECT_EQ(Listed(Open<TQVRptZielReportsNCForm>()), "C1 C2 D1");

    auto* const window = Open<TQVRptZielReportsProtokollForm>();
    EXPECT_EQ(Listed(window), "A1 X B1 C1 C2 D1");
    SelectLeg(window, 2);
    Refresh(window);
    EXPECT_THAT(Lines(window, {Feld::StartNr, Feld::LNr, Feld::Staffel, Feld::Jgg, Feld::Zeit,
                               Feld::BahnBez, Feld::Kombi}),
                ElementsAre("1 *2 Uri A 05 28:00 Lang B", "3 2 Uri C N Ang",
                            "Anzahl ausgewaehlte Teilnehmer: 6/13"));
}

TEST_F(FinishCheck, VerdictsOnLegsWithExtraRunners) {
    AddRace(Wk, R"(Offen AnzL=2
                       Out    30 -    StartNr=11 ClubNr=7
                       Wrong  30 60/3 StartNr=12 ClubNr=7
                       Alone  30 60/3 StartNr=13 ClubNr=7
                       Slow   30 60   StartNr=14 ClubNr=7
                       Fast   30 60   StartNr=15 ClubNr=7
                       Absent -/1 -   StartNr=16 ClubNr=7
                       Vacant - -     StartNr=17 ClubNr=0)");
    Wk.Set("Kat", 2, {{"Xtra1", true}, {"Xtra2", true}});
    for (const auto& [team, ziel] :
         {std::pair("Out", "50"), {"Wrong", "70"}, {"Slow", "59:30"}, {"Fast", "60:30"}}) {
        Wk.Set("TeilnSt", AddXtra(Wk.Find("Teiln", "StBez", team), 201, "X"),
               {{"Ziel", RaceTime(ziel)}});
    }
    auto* const window = Open<TQVRptZielReportsXtraForm>();
    Refresh(window);
    const std::vector<int> fields{Feld::StBez, Feld::Text};
    EXPECT_THAT(Lines(window, fields),
                ElementsAre("Out Xtra-Strecke nicht im Ziel", HasSubstr("2 Out2 ---"),
                            HasSubstr("*2 X 20:00"), "Wrong Xtra-Strecke nicht in Wertung",
                            HasSubstr("Fehlst(30:00)"), HasSubstr("40:00"),
                            "Slow Xtra-Strecke: nicht die schnellste Zeit zugeordnet",
                            HasSubstr("30:00"), HasSubstr("29:30")));
    Click(window->fld_ErrorsOnly);
    Refresh(window);
    EXPECT_THAT(Lines(window, fields), testing::IsSupersetOf({"Alone OK", "Fast OK"}));
    EXPECT_EQ(window->fld_Anz->Caption(), "5/5");
}

} // namespace
