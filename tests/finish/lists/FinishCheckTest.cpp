#include "Lists.h"
#include "data/rules/times/LegResult.h"
#include "finish/lists/QVRptZielReportsNC.h"
#include "finish/lists/QVRptZielReportsProtokoll.h"
#include "finish/lists/QVRptZielReportsPruefen.h"
#include "finish/lists/QVRptZielReportsXtra.h"
#include "finish/timing/log/LogRow.h"
#include "framework/work/ChosenAgain.h"

namespace {

class FinishCheck : public ListsTest {
protected:
    // A1 (team A, leg 1) has finished. A2 has no finish time, and A3 has no start time. B1 has
    // finished, but his card wasn't read. B2 is running, and B3 waits for him. C1 is disqualified,
    // and has no time and no card. C2 and D1 didn't start. It isn't known whether D2 has started. V
    // is a vacant place.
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
        Vacate("V", 2);
    }
};

TEST_F(FinishCheck, ShowsCountsAndSections) {
    AddProblems();
    auto* const window = Open<TQVRptZielReportsPruefenForm>();
    EXPECT_THAT(
        Lines(window),
        ElementsAre(testing::ContainsRegex("^Zusammenfassung nach Kategorien .*: ..:..:..\\)$"),
                    "Kategorie Anzahl Fehlen", "Herren 6 1", "Damen 4 2", "Alte 0 0", "Gesamt 10 3",
                    "Fehlende Teilnehmer: 3 von 10", "B2", "C1", "D2",
                    "Noch nicht gestartet, soweit bekannt: 1 von 10", "B3",
                    "Ausgelesen oder im Ziel, ohne Startzeit: 1 von 10", "A3",
                    "Ausgelesen oder im Ziel, ohne Zielzeit: 1 von 10", "A2",
                    "Teilnehmer im Ziel ohne Chip: 1 von 10", "B1",
                    "Anzahl ausgewaehlte Teilnehmer: 12/12"));

    // The counts include all runners, and the lists use current data.
    Wk.Set("Teiln", A, {RaceField("Ziel2=60"), RaceField("Start3=60"), RaceField("Ziel3=90")});
    Wk.Set("Teiln", B, {{"NCKen3", 1}});
    SelectLeg(window, 3);
    SendMsg(window, TChosenAgainMsg());
    EXPECT_EQ(Listed(window), "");
    EXPECT_THAT(Lines(window), testing::IsSupersetOf(
                                   {"Gesamt 10 3", "Fehlende Teilnehmer: 0 von 2",
                                    "*** Weitere 4 Teilnehmer sind hier nicht ausgewaehlt, haben "
                                    "aber auch nicht abgeschlossen."}));
    PutCard("B1", "31=10:05");
    Wk.Set("Teiln", B, {{"NCKen2", 1}});
    for (const char* team : {"C", "D"}) {
        Wk.Set("Teiln", Wk.Find("Teiln", "StBez", team), {{"NCKen1", 1}, {"NCKen2", 1}});
    }
    Refresh(window);
    EXPECT_THAT(Lines(window),
                Contains("+++ keine Fehler: alle 10 Teilnehmer haben abgeschlossen"));
    // The card of A3 was read, but shows a mispunch and no finish. He may have gone out again for
    // the missing control.
    Wk.Set("Teiln", A, {{"NCKen3", Wertung::Fehlstempel}, {"Ziel3", Zeit::Keine}});
    Refresh(window);
    EXPECT_THAT(Lines(window), Contains("Ausgelesen oder im Ziel, ohne Zielzeit: 1 von 2"));
}

// Tests which data remove a runner from the list of the missing. It is race day, three hours after
// the start.
class MissingRunners : public FinishCheck {
protected:
    MissingRunners() {
        Begin = QDateTime::currentDateTime().addSecs(-3 * 3600);
        Wk.Daten().NzDatum = Begin.date().startOfDay();
        Wk.Daten().NullZeit = Begin.time().msecsSinceStartOfDay() / 10;
        Wk.Daten().WriteWKCfg(0);
    }
    QString Missing() {
        if (!Window) Window = Open<TQVRptZielReportsPruefenForm>();
        Refresh(Window);
        QStringList names;
        for (const std::string& line : Lines(Window)) {
            const QString text = QString::fromStdString(line);
            if (text.startsWith("Noch nicht gestartet")) break;
            names =
                text.startsWith("Fehlende Teilnehmer") ? QStringList() : names + QStringList(text);
        }
        return names.join(' ');
    }
    void ReadAt(const char* runner, int minutes) {
        PutCard(runner, "31=10:05");
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        ASSERT_TRUE(chipDB.Locate("IdNr", Runner(runner)));
        chipDB.Edit();
        chipDB.FieldByName("ChipLesezeit").SetValue(Begin.addSecs(60 * minutes));
        chipDB.Post();
    }
    // Reads a card with a finish after `minutes`. The controls before it are `apart` minutes apart.
    void ReadWith(const char* runner, int minutes, const QList<int>& controls, int apart = 1) {
        PutCard(runner, "31=10:05", [&](TChipSatz& chip) {
            const auto punch = [&](int codeNr, int zeit) {
                const QDateTime moment = Begin.addSecs(60 * zeit);
                return TStempelRec{codeNr, WochenTag(moment.date()), zeit * Zeit::Minute};
            };
            chip.ZielStempel = punch(0, minutes);
            chip.Stempel.clear();
            int zeit = minutes - apart * int(controls.size());
            for (const int codeNr : controls) {
                chip.Stempel.push_back({punch(codeNr, zeit)});
                zeit += apart;
            }
        });
        Wk.Set("Chip", Runner(runner), {{"ChipLesezeit", Begin.addSecs(60 * minutes + 30)}});
    }
    QDateTime Begin;
    TQVRptZielReportsPruefenForm* Window = nullptr;
};

TEST_F(MissingRunners, AResultCodeOnAnEarlierLegDoesNotHideTheNextRunner) {
    EXPECT_EQ(Missing(), "A1 B1");
    Wk.Set("Teiln", A, {{"NCKen1", 1}});
    Wk.Set("Teiln", B, {{"NCKen1", 2}});
    EXPECT_EQ(Missing(), "A2 B2"); // without a mass restart nobody has to wait
    Wk.Set("Kat", 1, {{"NotStartZ12", RaceTime("240")}, {"NotStartZ13", RaceTime("250")}});
    EXPECT_EQ(Missing(), "");
    Wk.Set("Kat", 1, {{"NotStartZ12", RaceTime("60")}});
    EXPECT_EQ(Missing(), "A2 B2");
}

// A card without a finish sets no start time for the next runner, but he has started.
TEST_F(MissingRunners, ARunnerBackWithoutATimeHasHandedOver) {
    ReadAt("A1", 50);
    ReadAt("A2", 49); // a test before the handover
    EXPECT_EQ(Missing(), "A2 B1");
    Wk.Set("Kat", 1, {{"NotStartZ12", RaceTime("240")}});
    EXPECT_EQ(Missing(), "A2 B1");
    Wk.Set("Kat", 1, {{"RestartZ2", RaceTime("240")}}); // nobody starts before the restart
    EXPECT_EQ(Missing(), "B1");
    Wk.Set("Kat", 1, {{"RestartZ2", Zeit::Keine}});
    ReadAt("A2", 100);
    EXPECT_EQ(Missing(), "A3 B1");
}

TEST_F(MissingRunners, AFinishPunchBeforeTheStartIsNoHandover) {
    for (const auto& [team, minutes] : {std::pair(0, "-8"), {A, "50"}}) {
        Wk.Add("SpPunch", {{"StIdNr", team},
                           {"LNr", team ? 1 : 0},
                           {"opTyp", OpTyp::Finish},
                           {"CodeNr", 21},
                           {"ChipNr", 8000011},
                           {"WKZeit", RaceTime(minutes)}});
    }
    ReadAt("A2", 49); // a test before A1 finished
    EXPECT_EQ(Missing(), "A2 B1");
}

TEST_F(MissingRunners, InAChasingStartOnlyRunnersWhoHaveStartedAreMissing) {
    for (const char* runner : {"A1", "B1"}) ReadAt(runner, 50);
    Wk.Set("Kat", 1, {{"RestartZ2", RaceTime("170")}});
    EXPECT_EQ(Missing(), "A2 B2"); // before the start times are calculated
    Wk.Set("Teiln", A, {{"Start2", RaceTime("175")}});
    Wk.Set("Teiln", B, {{"Start2", RaceTime("190")}});
    EXPECT_EQ(Missing(), "A2");
}

// The cards were read before the next runners could start.
TEST_F(MissingRunners, CardsTestedWhileWaitingRemoveNobody) {
    ReadAt("A1", 30);
    ReadAt("A2", 55);
    Wk.Set("Kat", 1, {{"RestartZ2", RaceTime("60")}});
    EXPECT_EQ(Missing(), "A2 B1 B2");
    Wk.Set("Kat", 1, {{"RestartZ2", Zeit::Keine}, {"NotStartZ12", RaceTime("60")}});
    Wk.Set("Teiln", A, {{"NCKen1", 2}}); // the next runner starts in the mass restart
    EXPECT_EQ(Missing(), "A2 B1 B2");

    Wk.Set("Kat", 1, {{"NotStartZ12", Zeit::Keine}});
    Wk.Set("Teiln", A, {{"NCKen1", 0}, {"NCKen2", 1}});
    AddXtra(A, 201, "X"); // runs instead of A2
    ReadAt("X", 70);
    ReadAt("A3", 65);
    EXPECT_EQ(Missing(), "A3 B1");
    ReadAt("A3", 100);
    EXPECT_EQ(Missing(), "B1");
}

// The handover to A2 is unknown. A practice control on his card was taken for his finish, and
// became the start of A3.
TEST_F(MissingRunners, APracticeControlTakenForAFinishRemovesNobody) {
    ReadWith("A2", 20, {31});
    Wk.Set("Teiln", A, {RaceField("Ziel2=20"), RaceField("Start3=20")});
    EXPECT_EQ(Missing(), "A1 A3 B1"); // A3 may have started
    Wk.Set("Teiln", A, {RaceField("Ziel1=50"), RaceField("Start2=50")});
    EXPECT_EQ(Missing(), "A2 B1");

    // B1 has no finish time and no card. The card of B2 contains the whole course of B2. So B2 is
    // back, and B3 may be out.
    ReadWith("B2", 90, {31, 42, 33});
    EXPECT_EQ(Missing(), "A2 B1 B3");
    // B1 ran with the card of B2, who is still out. Both finishes were typed.
    Wk.Set("Teiln", B, {RaceField("Ziel1=90"), RaceField("Start2=90")});
    EXPECT_EQ(Missing(), "A2 B2");
    Wk.Set("Teiln", B, {RaceField("Ziel2=90"), RaceField("Start3=90")});
    Wk.Set("Teiln", B, {RaceField("Ziel1=89:58"), RaceField("Start2=89:58")});
    EXPECT_EQ(Missing(), "A2 B2");
}

// A2 started after 30 minutes, and there is no other trace of him. He or A3 ran with the card of
// A3, long before the mass restart.
TEST_F(MissingRunners, ACardReadBeforeTheMassRestartMayContainATeammatesRun) {
    Wk.Set("Kat", 1, {{"NotStartZ13", RaceTime("150")}});
    Wk.Set("Teiln", A, {RaceField("Ziel1=30"), RaceField("Start2=30")});
    ReadWith("A3", 90, {31, 32, 33}, 8);
    EXPECT_EQ(Missing(), "A2 B1 B3");
    ReadWith("A3", 70, {31, 32, 33}, 11); // 7 minutes after the start of A2
    EXPECT_EQ(Missing(), "A2 A3 B1 B3");
}

TEST_F(MissingRunners, TheNextRunnerWaitsWhileAnExtraRunnerMayHandOver) {
    AddXtra(A, 101, "X");
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("Teiln", A, {{"NCKen1", 1}});
    EXPECT_EQ(Missing(), "X B1");
    Wk.Set("TeilnSt", Runner("X"), {{"NCKen", 1}});
    EXPECT_EQ(Missing(), "A2 B1");
}

TEST_F(MissingRunners, AnUnassignedCardMayHaveHandedOverToTheNextRunner) {
    AddRace(Wk, "Reserve AnzL=1 KatNr=11000\nR -\nS -\nT -");
    EXPECT_EQ(Missing(), "A1 B1");
    const struct {
        const char* Runner;
        int Minutes, ChipNr;
    } cards[] = {{"R1", 40, 8000777}, {"S1", -20, 8000778}, {"T1", 40, 8000011}};
    for (const auto& [runner, minutes, chipNr] : cards) { // unknown, a test, a second card of A1
        ReadWith(runner, minutes, {31, 32, 33});
        Wk.Set("TeilnSt", Runner(runner), {{"ChipNr", chipNr}});
    }
    const QString time = Begin.addSecs(40 * 60 + 30).toString("HH:mm:ss");
    EXPECT_THAT(Missing().toStdString(),
                testing::AllOf(HasSubstr("zugeordnet: 8000777 (" + time.toStdString() + ") "),
                               testing::EndsWith("A1 A2 B1 B2")));
    for (const int team : {A, B}) {
        Wk.Set("Teiln", team, {{"NCKen1", 1}, {"NCKen2", 1}, {"NCKen3", 1}});
    }
    EXPECT_EQ(Missing(), "");
}

TEST_F(MissingRunners, OnlyDataOfThisRunRemoveARunner) {
    ReadAt("A1", -60); // a test
    ReadAt("B1", -24 * 60);
    EXPECT_EQ(Missing(), "A1 B1");
    ReadAt("B1", 50);
    Wk.Set("Teiln", A, {RaceField("Ziel1=600")});
    EXPECT_EQ(Missing(), "A1 B2");
    Wk.Set("Teiln", A, {RaceField("Ziel1=60")});
    Wk.Set("Teiln", B, {{"NCKen2", 2}, {"NCKen3", 2}});
    EXPECT_EQ(Missing(), "A2");
    Wk.Set("Teiln", A, {{"NCKen2", 2}, {"NCKen3", 2}});
    EXPECT_EQ(Missing(), "");
    const int row = Wk.Add("FinishLog", {{"ZTyp", 9},
                                         {"StartNr", 1},
                                         {"LNr", 1},
                                         {"Zeit", RaceTime("60")},
                                         {"ChipLesezeit", Begin.addDays(-1)}});
    EXPECT_EQ(Missing(), "A1");
    Wk.Set("FinishLog", row, {{"ChipLesezeit", Begin.addSecs(3600)}});
    EXPECT_EQ(Missing(), "");
}

// The competition is a copy of last year's. Radio punches have no date.
TEST_F(MissingRunners, DataOfAnEarlierDayRemoveNobody) {
    const QDateTime former = Begin.addDays(-364).addSecs(3600);
    const int day = WochenTag(former.date()), time = former.time().msecsSinceStartOfDay() / 10;
    ReadAt("A1", -364 * 24 * 60);
    Wk.Add("SpPunch", {{"StIdNr", A},
                       {"LNr", 1},
                       {"ChipNr", 8000011},
                       {"opTyp", OpTyp::Finish},
                       {"WKZeit", RaceTime("60")}});
    const int station = Wk.Add("SIStation", {{"Boardnumber", 5}, {"SILesezeit", former}});
    Wk.Add("SIPunch", {{"ChipNr", 8000021},
                       {"Boardnumber", 5},
                       {"ModeId", SIMode::Ziel},
                       {"ChipStempelTag", day},
                       {"ChipStempel", time}});
    EXPECT_EQ(Missing(), "A1 B1");
    PutCard("A1", "31=10:05", [&](TChipSatz& chip) {
        chip.ZielStempel = {0, day, RaceTime("60")};
    });
    Wk.Set("Chip", Runner("A1"), {{"ChipLesezeit", former}});
    Wk.Set("Teiln", A, {RaceField("Ziel1=60"), RaceField("Start2=60")});
    EXPECT_EQ(Missing(), "A1 A2 B1"); // A2 may have started today
    EXPECT_EQ(Lines(Window)[0], "*** Chips von frueheren Tagen, die mitzaehlen: 1");
    Wk.Set("Teiln", A, {RaceField("Ziel1=-"), RaceField("Start2=-")});
    Wk.Set("SIStation", station, {{"SILesezeit", Begin.addSecs(2 * 3600)}});
    ReadAt("A1", 61);
    EXPECT_EQ(Missing(), "A2 B2");
}

// The light beam has failed. Runners are listed until their cards are read.
TEST_F(MissingRunners, ARunnerWithOnlyAFinishPunchIsListedWithIt) {
    Wk.Add("SpPunch", {{"StIdNr", A}, {"LNr", 1}, {"CodeNr", 47}, {"WKZeit", RaceTime("50")}});
    const auto punch = [&](int chipNr, int minutes) {
        const QDateTime moment = Begin.addSecs(60 * minutes);
        return Wk.Add("FinishLog", {{"ZTyp", 9},
                                    {"ChipNr", chipNr},
                                    {"ChipStempelTag", WochenTag(moment.date())},
                                    {"ChipStempel", moment.time().msecsSinceStartOfDay() / 10},
                                    {"ChipLesezeit", moment}});
    };
    punch(8000012, 30); // a test, as the finish of A1 shows
    EXPECT_EQ(Missing(), "A1 A3 B1");
    punch(8000011, 60);
    EXPECT_EQ(Missing(), "A1 A2 B1");
    const int open = punch(8000012, 100);
    EXPECT_EQ(Missing(), "A1 A2 A3 B1");
    // The leg has extra runners, and the time isn't assigned to any of them yet.
    Wk.Set("FinishLog", open, {{"Zeit", RaceTime("99")}, {"LNr", 200}, {"FCode", 6}});
    EXPECT_EQ(Missing(), "A1 A2 A3 B1");
    EXPECT_THAT(Lines(Window, {Feld::Nachname, Feld::Text}),
                testing::IsSupersetOf({"A1 60:00 op_Finish", "A2 100:00 op_Finish", "A3", "B1"}));
    ReadAt("A1", 61);
    ReadAt("A2", 101);
    EXPECT_EQ(Missing(), "A3 B1");
}

// If the program has only guessed a runner's finish time, he stays in the list until his card is
// read. After that, the guess is only reported if it decides a place.
TEST_F(MissingRunners, AGuessedTimeRemovesNobodyAndIsNamedIfItDecidesAPlace) {
    const auto set = [&](int team, int zeit) {
        Wk.Set("Teiln", team, {{"StartNr", team}, {"Ziel1", zeit}, {"Start2", zeit}});
        return Wk.Add("FinishLog", {{"ZTyp", 9},
                                    {"StartNr", team},
                                    {"LNr", 1},
                                    {"Zeit", zeit},
                                    {"ChipCnt", LogFlag::Device | LogFlag::Guessed},
                                    {"ChipLesezeit", Begin.addSecs(3600)}});
    };
    const std::string named = "Teilnehmer, deren Zielzeit nur vermutet ist: 2 von 6";
    set(A, 60 * Zeit::Minute);
    const int other = set(B, 60 * Zeit::Minute + 200);
    EXPECT_EQ(Missing(), "A1 A2 B1 B2");
    for (const char* runner : {"A1", "B1"}) ReadAt(runner, 61);
    EXPECT_EQ(Missing(), "A2 B2");
    EXPECT_THAT(Lines(Window), Contains(named));
    Wk.Set("Teiln", B, {{"Ziel1", 62 * Zeit::Minute}, {"Start2", 62 * Zeit::Minute}});
    Wk.Set("FinishLog", other, {{"Zeit", 62 * Zeit::Minute}});
    Refresh(Window);
    EXPECT_THAT(Lines(Window), testing::Not(Contains(named)));
}

TEST_F(MissingRunners, ACloseFinishIsNamedIfItDecidesAPlace) {
    const auto finish = [&](int team, int leg, int zeit) {
        const QString number = QString::number(leg);
        const int start = leg > 1 ? zeit - 30 * Zeit::Minute : 0;
        Wk.Set("Teiln", team,
               {{"StartNr", team},
                {"Start" + number, CutZeit(start, SSMMSS)},
                {"Ziel" + number, CutZeit(zeit, SSMMSS)}});
        return Wk.Add("FinishLog", {{"ZTyp", 9},
                                    {"StartNr", team},
                                    {"LNr", leg},
                                    {"Zeit", zeit},
                                    {"ChipCnt", LogFlag::Device | LogFlag::Merged},
                                    {"ChipLesezeit", Begin.addSecs(3600)}});
    };
    const std::string named = "Teilnehmer, deren Zielzeit nur vermutet ist: 2 von 6";
    const auto isNamed = [&] {
        Missing();
        return std::ranges::count(Lines(Window), named) > 0;
    };
    for (const int leg : {1, 2, 3}) {
        finish(A, leg, (leg * 30 * Zeit::Minute) + 50);
        const int other = finish(B, leg, (leg * 30 * Zeit::Minute) + 240);
        for (const char* team : {"A", "B"}) {
            ReadAt((team + std::to_string(leg)).c_str(), leg * 30 + 1);
        }
        EXPECT_EQ(isNamed(), leg == 3);
        Wk.Set("FinishLog", other, {{"ChipCnt", LogFlag::Device | LogFlag::Corrected}});
        EXPECT_FALSE(isNamed());
    }
}

TEST_F(MissingRunners, LateEntriesAreListedWithTheirPunches) {
    EXPECT_EQ(Missing(), "A1 B1");
    const int late = Wk.AddTeam("H21", "X", {"Late", "N.N."});
    Wk.Set("Teiln", late, {{"ClubNr", 0}, {"NCKen1", 4}, {"StartNr", 3}});
    Wk.Add("SpKat", {{"KatNr", 1}, {"LNr", 1}, {"CodeNr", 47}, {"Text", "Steg"}});
    for (const char* time : {"20", "50"}) {
        Wk.Add("SpPunch",
               {{"StIdNr", late}, {"LNr", 1}, {"CodeNr", 47}, {"WKZeit", RaceTime(time)}});
    }
    EXPECT_EQ(Missing(), "A1 B1 Late");
    EXPECT_THAT(Lines(Window, {Feld::Nachname, Feld::Startzeit, Feld::Zeit, Feld::Text}),
                Contains(testing::MatchesRegex("Late 0:00 180:.. Disqu, 50:00 .* 47 .Steg.")));
}

TEST_F(FinishCheck, StationAndRadioPunchesReplaceMissingTimes) {
    const auto radio = [&](int team, int leg, int opTyp, int chipNr, const char* minutes) {
        Wk.Add("SpPunch", {{"StIdNr", team},
                           {"LNr", leg},
                           {"opTyp", opTyp},
                           {"CodeNr", opTyp},
                           {"ChipNr", chipNr},
                           {"WKZeit", RaceTime(minutes)}});
    };
    PutStationPunch(8000011, 51, "1"); // counts even before the class's start
    PutStationPunch(8000011, 4, "30");
    PutStationPunch(8000012, 6, "20"); // the last check counts, not the clear
    PutStationPunch(8000012, 10, "22");
    PutStationPunch(8000012, 10, "21");
    PutStationPunch(8000013, 6, "50");
    PutStationPunch(8000013, 4, "45");  // from the card's former holder
    PutStationPunch(8000021, 10, "-2"); // has a start time
    radio(B, 1, OpTyp::Finish, 8000021, "33");
    radio(B, 2, OpTyp::Check, 8000022, "25");
    radio(B, 2, OpTyp::Start, 4711, "26"); // an extra runner
    radio(B, 2, OpTyp::Finish, 4711, "55");

    auto* const window = Open<TQVRptZielReportsPruefenForm>();
    Refresh(window);
    EXPECT_THAT(Lines(window, {Feld::Nachname, Feld::Startzeit, Feld::Zielzeit}),
                testing::IsSupersetOf({"A1 1:00# 30:00#", "A2 22:00#", "A3 50:00#",
                                       "B1 0:00 33:00#", "B2 25:00#", "B3"}));
}

TEST_F(FinishCheck, ShowsTheTimeSinceTheStart) {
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

TEST_F(FinishCheck, ListsRunnersWithoutAResultAndShowsTheProtocol) {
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

TEST_F(FinishCheck, ChecksLegsWithExtraRunners) {
    AddRace(Wk, R"(Offen AnzL=2
                       Out    30 -    StartNr=11 ClubNr=7
                       Wrong  30 60/3 StartNr=12 ClubNr=7
                       Alone  30 60/3 StartNr=13 ClubNr=7
                       Slow   30 60   StartNr=14 ClubNr=7
                       Fast   30 60   StartNr=15 ClubNr=7
                       Absent -/1 -   StartNr=16 ClubNr=7
                       V - -          StartNr=17 ClubNr=0)");
    Vacate("V", 2);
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
