#include "startlists/restart/QVStlRestart.h"

#include "data/rules/times/LegResult.h"
#include "startlists/restart/QVRptStlRestart.h"
#include "startlists/restart/QVRptStlRestartBerechnen.h"
#include "startlists/restart/QVRptStlRestartClubs.h"
#include "startlists/restart/QVRptStlRestartKategorien.h"
#include "startlists/restart/QVRptStlRestartStartzeiten.h"
#include "startlists/restart/QVRptStlRestartTeilnehmer.h"
#include "startlists/rules/Notstart.h"
#include "support/data/Race.h"
#include "support/startlists/Reports.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

void LetRaceBeTomorrow() {
    AktWK()->NzDatum = QDate::currentDate().addDays(1).startOfDay();
    AktWK()->WriteWKCfg(0);
}

// Returns the starts of the leg in minutes; M means mass restart.
QString StartsOf(const Competition& wk, int lNr) {
    QStringList texts;
    for (int idNr = 1; idNr <= wk.Count(Teiln::Table); ++idNr) {
        const int start = wk.Value(Teiln::Table, idNr, Teiln::Start(lNr)).toInt();
        texts += start == Zeit::Notstart ? "M" : RaceText(start);
    }
    return texts.join(' ');
}

// --- The board ---

class Restart : public BoardTest<TQVStlRestartForm, 4210> {
protected:
    QStringList Others() const { return Cells(*window->tvKat, window->tvKat->Columns(0)); }
};

TEST_F(Restart, TimesCanBeTypedDraggedMovedAndRemoved) {
    AddRace(wk, "H21 AnzL=3 NotStartZ13=150 \n D21 AnzL=2 NotStartZ12=140 \n Solo AnzL=1");
    Open();
    EXPECT_THAT(Others(), ElementsAre("D21/2", "H21/2", "H21/3"));
    ClickCell(window->tvKat, 2);
    Type(window->fld_RestartZ, "12:00:00", "Tab", "15:00", "Enter");
    DragAndDrop(*window, CellPlace(*window->tvKat, 0), CellPlace(*window->tvOrg, 0));
    Picture(window, "restart");
    EXPECT_THAT(Columns(), ElementsAre("12:00:00: D21/2 15:00/12:20:00, H21/3 15:00/12:30:00"));

    Click(window->miMoveStartZ1);
    AnswerNextBox("Nein");
    Press(window, "12:05:00", "Enter");
    EXPECT_EQ(KatValue(1, Kat::RestartZ(3)), 125 * Zeit::Minute);
    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_THAT(Columns(), ElementsAre("12:05:00: H21/3 15:00/12:30:00"));
    EXPECT_EQ(KatValue(2, Kat::RestartL(2)), Zeit::Keine);

    Click(window->miStlRsBerechnen);
    EXPECT_THAT(Main.Reports, ElementsAre(4210002));
}

TEST_F(Restart, ATypedTimeIsCheckedAndCanCorrectAWrongOne) {
    AddRace(wk, "H21 AnzL=3 StartZ1=30 RestartZ2=20 RestartL2=6000 RestartZ3=90");
    Open();
    Type(window->fld_RestartZ, "10:30:00", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Neustart frueher als Startzeit"));
    Type(window->fld_RestartZ, "11:30:00", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Unzulaessige Reihenfolge der Neustarts"));
    AnswerNextBox("Enter");
    Type(window->fld_RestartZ, "11:00:00", "Enter");
    EXPECT_EQ(ShownBoxes().filter("Kein Notstart definiert").size(), 1);
    EXPECT_THAT(Columns(), ElementsAre("11:00:00: H21/2 1:00/---", "11:30:00: H21/3 ---/---"));

    AnswerNextBox("Enter");
    Type(window->fld_RestartL, "0:10", "Enter"); // could be read as ten minutes
    EXPECT_EQ(ShownBoxes().filter("unter einer Minute").size(), 1);
}

TEST_F(Restart, AWrongOrderAfterDraggingIsShownInRed) {
    AddRace(wk, "H21 AnzL=3 RestartZ2=60 RestartZ3=90 \n D21 AnzL=2 RestartZ2=120");
    Open();
    AnswerNextBox("Enter");
    DragAndDrop(*window, CellPlace(*window->tvOrg, 0, 0), CellPlace(*window->tvOrg, 0, 2));
    EXPECT_EQ(ShownBoxes().filter("fehlerhafte Neustartzeiten").size(), 1);
    EXPECT_THAT(Marks(), ElementsAre("Unzulaessige Reihenfolge der Neustarts"));
    QStringList red;
    for (const TBoardCell& cell : window->Board.Cells()) {
        if (cell.Left.Ground == Look::Error) red += cell.Left.Text;
    }
    EXPECT_THAT(red, ElementsAre("H21/2", "H21/3"));
    ClickCell(window->tvOrg, 0, 1);
    EXPECT_THAT(Marks(), IsEmpty());
}

TEST_F(Restart, CalculatedStartsMoveWithTheRestart) {
    AddRace(wk, R"(H21 AnzL=2 NotStartZ12=150 RestartZ2=120
                       A 30 160 Start2=120 ClubNr=1
                       B 33 -   Start2=123 ClubNr=1
                       C 60 -   Start2=-   ClubNr=1
                       D 35 -   Start2=-   ClubNr=1
                   M21 AnzL=2 RestartZ2=120
                       E 40 -   Start2=120 ClubNr=1)");
    for (const int team : {3, 4}) wk.Set(Teiln::Table, team, {{Teiln::Start(2), Zeit::Notstart}});
    Open();
    AnswerNextBox("Ja"); // A has a result
    AnswerNextBox("Nein");
    Type(window->fld_RestartZ, "12:10:00", "Enter");
    EXPECT_EQ(StartsOf(wk, 2), "130 133 M M 120");

    AnswerNextBox("Ja");
    AnswerNextBox("Nein");
    Click(window->miMoveStartZ1);
    Press(window, "12:00:00", "Enter");
    EXPECT_EQ(StartsOf(wk, 2), "120 123 M M 120");
}

TEST_F(Restart, MassRestartsMoveWithTheRestartIfConfirmed) {
    AddRace(wk, R"(H21 AnzL=4 NotStartZ12=135 NotStartZ13=135 NotStartZ14=140 RestartZ3=120
                   D21 AnzL=2 NotStartZ12=150 RestartZ2=120
                   D14 AnzL=2 RestartZ2=110)");
    const auto times = [this] {
        QStringList texts;
        for (const auto& [kat, lNr] : {std::pair(1, 3), {2, 2}}) {
            texts += RaceText(KatValue(kat, Kat::RestartZ(lNr)).toInt());
        }
        for (const auto& [kat, lNr] : {std::pair(1, 2), {1, 3}, {1, 4}, {2, 2}}) {
            texts += RaceText(KatValue(kat, Kat::NotStartZ1(lNr)).toInt());
        }
        return texts.join(' ');
    };
    Open();
    const auto type = [this](const char* answer, const char* zeit) {
        AnswerNextBox(answer);
        ClickCell(window->tvOrg, 1, 1);
        Type(window->fld_RestartZ, zeit, "Enter");
    };
    type("Esc", "12:10:00");
    EXPECT_EQ(times(), "120 120 135 135 140 150");
    // The mass restart of leg 3 would move to 12:25. The mass restart of leg 4 can't be earlier, so
    // it would move, too. Leg 2 isn't affected.
    EXPECT_THAT(ShownBoxes().last().toStdString(),
                testing::HasSubstr(": H21/3 (12:15:00), H21/4 (12:20:00)"));
    Press(window, "Esc");
    type("Ja", "12:10:00");
    EXPECT_EQ(times(), "130 120 135 145 145 150");
    EXPECT_THAT(ShownBoxes(), testing::SizeIs(1)); // no hint about the former mass restart

    // The window also asks about mass restarts if the user moves a whole column or drags a class.
    ClickCell(window->tvOrg, 0, 1);
    Click(window->miMoveStartZ1);
    AnswerNextBox("Ja");
    Press(window, "12:05:00", "Enter");
    EXPECT_EQ(times(), "130 125 135 145 145 155");
    const QPoint from = CellPlace(*window->tvOrg, 0, 2), to = CellPlace(*window->tvOrg, 0, 1);
    AnswerNextBox("Esc");
    DragAndDrop(*window, from, to);
    EXPECT_EQ(times(), "130 125 135 145 145 155");
    AnswerNextBox("Nein");
    DragAndDrop(*window, from, to);
    EXPECT_EQ(times(), "125 125 135 145 145 155");
}

TEST_F(Restart, TypedTimesStayOnTheSecondDay) {
    wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    wk.Daten().WriteWKCfg(0);
    AddRace(wk, "H21 AnzL=2 NotStartZ12=1470");
    Open();
    ClickCell(window->tvKat, 0);
    Type(window->fld_RestartZ, "10:00:00", "Enter");
    const auto restart = [this] { return RaceText(KatValue(1, Kat::RestartZ(2)).toInt()); };
    EXPECT_EQ(restart(), "1440");
    AnswerNextBox("Ja");
    Type(window->fld_RestartZ, "9:45:00", "Enter");
    EXPECT_EQ(restart(), "1425");
    EXPECT_EQ(RaceText(KatValue(1, Kat::NotStartZ1(2)).toInt()), "1455");
    Click(window->miMoveStartZ1);
    AnswerNextBox("Ja");
    Press(window, "10:05:00", "Enter");
    EXPECT_EQ(restart(), "1445");
}

TEST_F(Restart, SettingARestartDuringTheRaceDeletesHandovers) {
    AddRace(wk, R"(H21 AnzL=2 NotStartZ12=150
                       A 30 100 ClubNr=1
                       B 33 -   ClubNr=1
                       C 35 M-  ClubNr=1)");
    Open();
    ClickCell(window->tvKat, 0);
    AnswerNextBox("Ja");
    Type(window->fld_RestartZ, "12:00:00", "Enter");
    EXPECT_EQ(StartsOf(wk, 2), "30 - M"); // A had finished before
    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_EQ(StartsOf(wk, 2), "30 33 M");
}

TEST_F(Restart, RemovingTheRestartRestoresHandovers) {
    AddRace(wk, "H21 AnzL=2 RestartZ2=60 NotStartZ12=70 \n A 30 - \n B 31 - \n C 32 M- \n D - -");
    wk.Set(Teiln::Table, 1, {{Teiln::Start(2), Zeit::Keine}}); // finished after the restart was set
    wk.Set(Teiln::Table, 2, {{Teiln::Start(2), 61 * Zeit::Minute}});
    Open();
    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_EQ(StartsOf(wk, 2), "30 31 32 -");
    ClickCell(window->tvKat, 0);
    Type(window->fld_RestartZ, "11:00:00", "Enter");
    EXPECT_EQ(StartsOf(wk, 2), "- - - -"); // until the restart is calculated
}

TEST_F(Restart, ListShowsTheSelectedLegs) {
    AddRace(wk, "H21 AnzL=3 \n D21 AnzL=4");
    Open();
    const auto toggleLeg3 = [&] {
        window->fld_SelectLNr->setFocus();
        Press(window, "F4", "Home", "Down", "Down", "Down", "Space", "Enter");
    };
    toggleLeg3();
    EXPECT_THAT(Others(), ElementsAre("D21/3", "H21/3"));
    toggleLeg3();
    EXPECT_EQ(Others().size(), 5);
}

// --- The overview and the calculation ---

class RestartReports : public StartReportTest {
protected:
    QString Starts() const { return StartsOf(wk, 3); }
    QStringList Log() const { return Lines({Feld::KatLang, Feld::Text}); }
};

TEST_F(RestartReports, OverviewWarnsAboutFaults) {
    AddRace(wk, R"(H21 AnzL=3 RestartZ2=60 RestartL2=90000 NotStartZ12=80
                   D21 AnzL=3 RestartZ2=90 RestartZ3=60 StartZ1=-
                   H14 AnzL=2 RestartZ2=95 NotStartZ12=80)");
    Open<TQVRptStlRestartForm>();
    const QString order = "*** Unzulaessige Reihenfolge der Neustarts";
    EXPECT_THAT(Lines({Feld::RestartZ, Feld::KatKurz, Feld::LNr, Feld::RestartL, Feld::Notstart,
                       Feld::Startzeit, Feld::Text}),
                ElementsAre("11:00:00|D21|3|---|---|---|*** Keine Startzeit definiert", order,
                            "11:00:00|H21|2|15:00|11:20:00|10:00:00",
                            "11:30:00|D21|2|---|---|---|*** Keine Startzeit definiert", order,
                            "11:35:00|H14|2|---|11:20:00|10:00:00|*** Notstart frueher als "
                            "Neustart"));
}

struct TCase {
    const char* Name;
    const char* Teams; // finish times; the restart is at 120, the largest gap 15
    const char* Answer;
    const char* Starts;
    const char* Log;
};
const TCase Cases[] = {
    {"Gaps", "30 62:30, 30 60, 30 75, 30 80", nullptr, "122:30 120 135 M",
     "OK  3 mit ihrem Rueckstand, 1 im Notstart"},
    {"EqualTotals", "30 60, 25 60", nullptr, "120 120",
     "OK  2 mit ihrem Rueckstand, 0 im Notstart"},
    {"NoLimit", "30 60, 30 119", nullptr, "120 179", "OK  2 mit ihrem Rueckstand, 0 im Notstart"},
    {"NoLimitButTheMassRestart", "30 60, 30 125", nullptr, "120 185",
     "OK  1 mit ihrem Rueckstand, 1 im Notstart"},
    {"NotStarted", "30 60, -/1 50, 30 -/1, 30 55/3", nullptr, "120 - M M",
     "OK  1 mit ihrem Rueckstand, 2 im Notstart"},
    {"NobodyStarted", "-/1 50", nullptr, "-", "Keine Staffel in dieser Kategorie"},
    {"StillOutYes", "30 60, 30 -, - -", "Ja", "120 M M",
     "OK  1 mit ihrem Rueckstand, 2 im Notstart"},
    {"StillOutNo", "-/1 50, 30 60, 30 -", "Nein", "50 60 -",
     "*** Fehler: Einige Staffeln haben noch kein komplettes Ergebnis"},
    {"BackBefore", "30 60 90, 30 70", nullptr, "60 120",
     "OK  1 mit ihrem Rueckstand, 0 im Notstart"},
};
class RestartRun : public RestartReports, public testing::WithParamInterface<TCase> {};

TEST_P(RestartRun, StoresTheStartsAndRepeatingItChangesNothing) {
    const TCase& c = GetParam();
    const QString limit = QString(c.Name).startsWith("NoLimit") ? "" : " RestartL3=90000";
    AddRace(wk, "H21 AnzL=3 KatLang=Herren RestartZ3=120 NotStartZ13=180" + limit + "\nT " +
                    QString(c.Teams).replace(", ", "\nT "));
    LetRaceBeTomorrow();
    const QString before = Starts();
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    EXPECT_EQ(Starts(), before);
    QStringList log;
    for (int i = 0; i < 2; ++i) {
        if (c.Answer) AnswerNextBox(c.Answer);
        Click(run->btn_Start);
        EXPECT_EQ(Starts(), c.Starts);
        EXPECT_EQ(Log(), log += QString("Herren/3|") + c.Log);
    }
}

INSTANTIATE_TEST_SUITE_P(Races, RestartRun, testing::ValuesIn(Cases),
                         [](const auto& info) { return info.param.Name; });

TEST_F(RestartReports, AFinishStoredDuringTheQuestionCounts) {
    AddRace(wk, "H21 AnzL=3 RestartZ3=120 \n A 30 60 \n B 30 - \n D21 AnzL=3 \n C 30 40");
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    InNextDialog([&](TZNForm* box) {
        wk.Set(Teiln::Table, 2, {{Teiln::Ziel(2), 70 * Zeit::Minute}});
        Press(box, "Enter");
    });
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "120 130 40");
}

TEST_F(RestartReports, TeamsWithoutATimeForTheirMassRestartAreNamed) {
    AddRace(wk, R"(H21 AnzL=3 RestartZ3=120 RestartL3=90000
                       A 30 60 - StartNr=1
                       B 30 80 - StartNr=2)");
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "120 M");
    EXPECT_THAT(Remarks().mid(1),
                ElementsAre("*** Ohne Startzeit, denn die Strecke hat keinen Notstart "
                            "(Fenster \"Notstart\"): 1",
                            "     2  B"));
}

TEST_F(RestartReports, TeamsStillOutAtTheirCalculatedStartAreNamed) {
    AddRace(wk, R"(H21 AnzL=3 RestartZ3=120
                       A 30 60 - StartNr=1
                       B 30 62 - StartNr=2
                       C 30 64 - StartNr=3)");
    wk.Set(Teiln::Table, 1, {{Teiln::StrafZeit, 4 * Zeit::Minute}});
    wk.Set(Teiln::Table, 3, {{Teiln::GutZeit, Zeit::Minute}});
    Click(Open<TQVRptStlRestartBerechnenForm>()->btn_Start);
    EXPECT_EQ(Starts(), "120 122 124");
    EXPECT_THAT(Remarks().mid(1), ElementsAre("*** Zuschlag und Gutschrift zaehlen erst im "
                                              "Endergebnis, und nicht im Rueckstand: 2",
                                              "     1  A", "     3  C"));
}

TEST_F(RestartReports, AFinishedRunnersCardIsCheckedWithTheCalculatedStart) {
    std::set<int> checked;
    const QScopedValueRollback recheck(OnRecheckCards);
    OnRecheckCards = [&](const std::set<int>& teams) { checked = teams; };
    AddRace(wk, "H21 AnzL=3 RestartZ3=70 \n A 30 60 90/3");
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "70");
    EXPECT_THAT(checked, ElementsAre(1));
}

// The race was long ago, so the restart has taken place.
TEST_F(RestartReports, StartsOfRunnersWhoHaveStartedAreKept) {
    AddRace(wk, R"(H21 AnzL=3 KatLang=Herren RestartZ3=120 NotStartZ13=180 RestartL3=90000
                       A 30 60 - StartNr=1
                       B 30 62 - StartNr=2
                       C 30 64 - StartNr=3
                       D 30 90 - StartNr=4
                       E 30 -/1 - StartNr=5)");
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "120 122 124 M M");

    wk.Set(Teiln::Table, 1, {{Teiln::NCKen(1), 4}});
    wk.Set(Teiln::Table, 5, {{Teiln::NCKen(2), 0}, {Teiln::Ziel(2), 66 * Zeit::Minute}});
    wk.Set(Teiln::Table, 5, {{Teiln::Start(3), Zeit::Keine}}); // he had no start on that list
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "120 122 124 M 126");
    EXPECT_THAT(Remarks().join('\n').toStdString(),
                testing::HasSubstr("denn der Neustart hat begonnen: 3\n     1  A: 12:00:00 -> "
                                   "13:00:00\n     2  B: 12:02:00 -> 12:00:00\n"));
}

TEST_F(RestartReports, RunnersNoLongerInTheMassRestartAreNamed) {
    AddRace(wk, R"(H21 AnzL=3 RestartZ3=120 NotStartZ13=180
                       A 30 60 - StartNr=1
                       B 30 -  - StartNr=2
                       C 30 64 - StartNr=3)");
    LetRaceBeTomorrow();
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    AnswerNextBox("Ja"); // B is still out
    Click(run->btn_Start);
    TNotstartFixer(wk.Table(Teiln::Table), wk.Table(Kat::Table)).StoreFixedToNotstart(3, 3, true);
    EXPECT_EQ(Starts(), "120 M M");

    wk.Set(Teiln::Table, 2, {{Teiln::Ziel(2), 62 * Zeit::Minute}});
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "120 122 124");
    EXPECT_THAT(Remarks().join('\n').toStdString(),
                testing::HasSubstr("*** Nicht mehr im Notstart, sondern mit ihrem Rueckstand: 2\n"
                                   "     2  B\n     3  C"));
}

TEST_F(RestartReports, ListsNameRunnersWhoseStartWouldChange) {
    AddRace(wk, R"(H21 AnzL=3 RestartZ3=120 NotStartZ13=180
                       A 30 60 - StartNr=1 ClubNr=1
                       B 30 62 - StartNr=2 ClubNr=1)");
    LetRaceBeTomorrow();
    wk.Add(Club::Table, {{Club::Ort, "OLG"}});
    Click(Open<TQVRptStlRestartBerechnenForm>()->btn_Start);
    wk.Set(Teiln::Table, 2, {{Teiln::Ziel(2), 63 * Zeit::Minute}});
    const auto named =
        ElementsAre("*** Neu berechnet gaebe es eine andere Startzeit (Fenster \"Neustart\"): 1",
                    "     2  OLG B: 12:02:00 -> 12:03:00");
    Open<TQVRptStlRestartKategorienForm>();
    EXPECT_THAT(Remarks(), named);
    Open<TQVRptStlRestartClubsForm>();
    EXPECT_THAT(Remarks(), named);
    Open<TQVRptStlRestartStartzeitenForm>();
    EXPECT_THAT(Remarks(), named);
    Open<TQVRptStlRestartTeilnehmerForm>();
    EXPECT_THAT(Remarks(), named);
}

TEST_F(RestartReports, VacantPlacesAreNotOutOnTheCourse) {
    AddRace(wk, "H21 AnzL=3 RestartZ3=120 \n A 30 60 ClubNr=1 \n V - - ClubNr=0");
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "120 -");
    EXPECT_THAT(ShownBoxes(), IsEmpty());
}

TEST_F(RestartReports, ARestartRemovedMeanwhileKeepsTheHandovers) {
    AddRace(wk, "H21 AnzL=3 RestartZ3=120 \n A 30 60");
    auto* run = Open<TQVRptStlRestartBerechnenForm>();
    wk.Set(Kat::Table, 1, {{Kat::RestartZ(3), Zeit::Keine}});
    Click(run->btn_Start);
    EXPECT_EQ(Starts(), "60");
}

} // namespace
