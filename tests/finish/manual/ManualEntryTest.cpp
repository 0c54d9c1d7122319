#include "data/rules/XtraWertung.h"
#include "data/rules/times/LegResult.h"
#include "finish/manual/QVZielZeitnahmeManuell.h"
#include "platform/devices/Printers.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/print/Sheets.h"
#include "support/engine/FileCalls.h"
#include "support/finish/LogWindow.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class ManualEntry : public LogWindowTest {
protected:
    void OpenWith(TTicketMode mode) {
        IniFile ini(GetReportIniDateiName("005210001"));
        ini.WriteInteger("Modes", "Printmode", static_cast<int>(mode));
        ini.Save();
        Window = Open<TQVZielZeitnahmeManuellForm>();
        if (Window->Tickets.Mode() != mode) Choose(mode);
    }
    // Selects the ticket mode. Without a printer, the window doesn't restore the automatic mode.
    void Choose(TTicketMode mode) {
        TZNCombobox* const modes = Window->Tickets.fld_SchnellwModus;
        modes->setCurrentIndex(static_cast<int>(mode));
        modes->OnChange();
    }
    // Types an entry on the numeric keypad. The time is in minutes after the zero time.
    void Enter(int startNr, int leg, const QString& minutes, int status = 0) {
        const QTime time = QTime(10, 0).addSecs(60 * minutes.toInt());
        Press(Window, QString::number(startNr), "Enter", QString::number(leg), "Enter",
              minutes == "-" ? minutes : time.toString("HH,mm,ss"), "+", QString::number(status),
              "Enter");
    }

    QPointer<TQVZielZeitnahmeManuellForm> Window;
};

TEST_F(ManualEntry, ChangesTheTeamAsExpected) {
    const struct {
        const char *Class, *Before;
        int Leg;
        const char* Time;
        int Status;
        const char *Answer, *After, *NextStart;
    } cases[]{
        {"AnzL=2", "- -", 1, "30", 0, nullptr, "30 -", "30"},
        {"AnzL=2", "30 -", 1, "31", 0, nullptr, "31 -", "31"},
        {"AnzL=2", "30 -", 1, "-", 0, "Ja", "- -", "-"},
        {"AnzL=2", "30 -", 1, "-", 0, "Nein", "30 -", "30"},
        {"AnzL=2", "30 -", 1, "-", 4, nullptr, "30/4 -", "30"},
        {"AnzL=2", "-/2 -", 1, "-", 0, nullptr, "- -", "-"},
        {"AnzL=2", "30/4 -", 1, "-", 0, nullptr, "30 -", "30"},
        {"AnzL=4", "30 - - 120", 2, "-", 1, nullptr, "30 -/1 -/1 120", "-"},
        {"AnzL=3", "30 60 -", 2, "-", 1, "Ja", "30 -/1 -/1", "-"},
        {"AnzL=3", "30 60 -", 2, "-", 1, "Nein", "30 60 -", "60"},
        {"AnzL=2", "- M-", 1, "30", 0, nullptr, "30 -", "M"},
        {"AnzL=2 RestartZ2=90", "- - Start2=92", 1, "30", 0, nullptr, "30 -", "92"},
        {"AnzL=2", "30 -", 2, "60", 0, nullptr, "30 60", "-"},
    };
    OpenWith(TTicketMode::None);
    int team = 0;
    for (const auto& c : cases) {
        SCOPED_TRACE(++team);
        AddRace(Wk, QString("K%1 %2\nT %3 StartNr=%1").arg(team).arg(c.Class, c.Before));
        if (c.Answer) AnswerNextBox(c.Answer);
        Enter(team, c.Leg, c.Time, c.Status);
        EXPECT_EQ(Legs(team, static_cast<int>(QString(c.After).count(' ')) + 1), c.After);
        EXPECT_EQ(StartOf(team, c.Leg + 1), c.NextStart);
    }
}

// If users keep typing, their Enter closes the message box. The log still shows the message.
TEST_F(ManualEntry, ARejectedResultCodeIsLogged) {
    AddRace(Wk, "H21 AnzL=1\nA 30 StartNr=11");
    OpenWith(TTicketMode::None);
    AnswerNextBox("Enter");
    Enter(11, 1, "-", Wertung::NichtAngetreten);
    EXPECT_EQ(Legs(1, 1), "30");
    EXPECT_THAT(NewLines(Window),
                ElementsAre("*** 11 A, A1: Nichts geaendert, die Zielzeit bleibt"));
}

// "Code-Kontrolle" replaces results of a card, but not those set by a person.
TEST_F(ManualEntry, ATypedResultCodeIsStoredAsADecision) {
    AddRace(Wk, "H21 AnzL=1\nA 30 StartNr=11\nB 31 StartNr=12");
    for (const int idNr : {1, 2}) {
        Wk.Add("Chip", {{"IdNr", idNr}, {"TbNr", 1}, {"ChipCnt", 1}, {"ChipNr", 4711}});
    }
    OpenWith(TTicketMode::None);
    Enter(11, 1, "30", 3);
    Press(Window, "12", "Enter", "1", "Enter", "10,32,00", "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", 1, "Gesagt"), "3");
    EXPECT_TRUE(Wk.Value("TeilnSt", 2, "Gesagt").isNull());
}

TEST_F(ManualEntry, DeletingAResultCodeKeepsTheTime) {
    AddRace(Wk, "H21 AnzL=1 Xtra1=true\nA 30/3 StartNr=11");
    const int other = AddXtra(1, 101, "Xaver");
    Wk.Set("TeilnSt", other, {{"Ziel", RaceTime("31")}, {"NCKen", 3}});
    Wk.Add("Chip", {{"IdNr", other}, {"TbNr", 1}, {"ChipCnt", 1}, {"ChipNr", 4711}});
    OpenWith(TTicketMode::None);
    Enter(11, 1, "-");
    Press(Window, "Down", "Down", "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", other, "Ziel"), RaceTime("31"));
    EXPECT_EQ(Wk.Value("TeilnSt", other, "NCKen"), 0);

    Enter(11, 1, "-", 3);           // a result code keeps the time, too
    Press(Window, "Down", "Enter"); // Xaver counts now
    EXPECT_EQ(Wk.Value("TeilnSt", other, "Ziel"), RaceTime("31"));
    EXPECT_EQ(Wk.Value("TeilnSt", other, "NCKen"), 3);
}

TEST_F(ManualEntry, ATimeInTheFutureIsReported) {
    const QDateTime begin = QDateTime::currentDateTime().addSecs(-3600);
    Wk.Daten().NzDatum = begin.date().startOfDay();
    Wk.Daten().NullZeit = begin.time().msecsSinceStartOfDay() / 1000 * Zeit::Sekunde;
    Wk.Daten().WriteWKCfg(0);
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1");
    OpenWith(TTicketMode::None);
    const auto enter = [&](int minutes) {
        Press(Window, "1", "Enter", "1", "Enter", begin.addSecs(60 * minutes).toString("HH,mm,ss"),
              "Enter");
        return NewLines(Window).last();
    };
    EXPECT_EQ(enter(78), "Diese Zeit liegt noch in der Zukunft.");
    EXPECT_FALSE(enter(58).contains("Zukunft"));
}

TEST_F(ManualEntry, TabMovesFromTheTimeToTheResultCode) {
    OpenWith(TTicketMode::None);
    Press(Window, "1", "Tab", "1", "Tab", "10,30,00", "Tab");
    EXPECT_TRUE(Window->fld_NcKen->hasFocus()) << Window->focusWidget()->objectName().toStdString();
}

TEST_F(ManualEntry, SettingOnlyAResultCodeChangesNoTime) {
    AddRace(Wk, "H21 AnzL=1\nA 25/4 StartNr=1\nB 26 StartNr=2\nC 27 StartNr=3\nD - StartNr=4\n"
                "E - StartNr=5\nF - StartNr=6");
    OpenWith(TTicketMode::None);
    Enter(5, 1, "30");
    const auto setCode = [&](const char* startNr, const char* code) {
        Press(Window, startNr, "Tab", "1", "Tab", "Tab", code, "Enter");
    };
    setCode("1", "0");
    setCode("2", "4");
    setCode("3", "0");
    setCode("4", "1");
    setCode("6", "0"); // no result code for team 6
    QStringList legs;
    for (int team = 1; team <= 6; ++team) legs += Legs(team, 1);
    EXPECT_EQ(legs.join(' '), "25 26/4 27 -/1 30 -");
}

// Users press Enter once too often, or on the way to the result code.
TEST_F(ManualEntry, EnterWithoutATimeChangesNothing) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1\nB 26 StartNr=2");
    OpenWith(TTicketMode::None);
    Enter(1, 1, "30");
    NewLines(Window);
    Press(Window, "2", "Enter", "1", "Enter", "Enter");
    EXPECT_EQ(Mark(Window), "Eingabe fehlt. <-> loescht die gespeicherte Zeit");
    EXPECT_THAT(NewLines(Window), IsEmpty());
    Press(Window, "+", "4", "Enter");
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "30 26/4");
}

TEST_F(ManualEntry, TheResultCodeIsResetAfterEachEntry) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1\nB - StartNr=2\nC - StartNr=3");
    OpenWith(TTicketMode::None);
    Enter(1, 1, "30", 4);
    EXPECT_EQ(Window->fld_NcKen->currentIndex(), Wertung::OK);
    Press(Window, "2", "Enter", "Enter", "10,31,00", "Enter");
    // The selected code counts wherever Enter is pressed.
    Press(Window, "3", "Enter", "Enter", "+", "3", "Shift+Tab", "10,32,00", "Enter");
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1) + ' ' + Legs(3, 1), "30/4 31 32/3");
}

TEST_F(ManualEntry, RejectedInputDoesNotApplyToTheNextRunner) {
    AddRace(Wk, "H21 AnzL=2\nA - - StartNr=1\nB - - StartNr=2\nC - - StartNr=3");
    OpenWith(TTicketMode::None);
    Press(Window, "1", "Enter", "3", "Enter", "10,40,00", "Enter"); // the team has only two legs
    Click(Window->fld_StartNr);
    NewLines(Window);
    Press(Window, "2", "Enter", "1", "Enter", "+", "4", "Enter");
    EXPECT_EQ(Legs(2, 2), "-/4 -");
    EXPECT_EQ(NewLines(Window).value(0), "*** Nicht gespeichert: Startnummer 1, 10:40:00");

    Press(Window, "1", "Enter", "3", "Enter", "+", "4", "Enter");
    Click(Window->fld_StartNr);
    Press(Window, "2", "Enter", "2", "Enter", "10,50,00", "Enter");
    EXPECT_EQ(Legs(2, 2), "-/4 50");

    Press(Window, "9", "Enter", "1", "Enter", "10,30,00", "+", "3", "Enter"); // unknown
    Press(Window, "3", "Enter", "Enter", "Enter");
    EXPECT_EQ(Legs(3, 2), "30/3 -");
}

TEST_F(ManualEntry, ClosingNamesUnsavedInput) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1");
    OpenWith(TTicketMode::None);
    const auto type = [this](const char* time) {
        Press(Window, "Ctrl+A", "1", "Tab", "1", "Tab", time);
    };
    type("10:30:00");
    for (const char* startNr : {"", "2"}) {
        if (*startNr) Click(Window->fld_StartNr);
        Press(Window, startNr); // replaces the bib number
        AnswerNextBox("Enter"); // Enter means No
        Window->close();
        EXPECT_TRUE(ShownBoxes().value(0).endsWith("verloren: Startnummer 1, 10:30:00"));
        ASSERT_TRUE(Window->isVisible());
    }
    Press(Window, "Ctrl+A", "1", "Enter", "Enter", "Enter");
    EXPECT_EQ(Legs(1, 1), "30");

    type("");
    Press(Window, "+", "4");
    AnswerNextBox("Ja");
    Window->close();
    Settle();
    EXPECT_TRUE(ShownBoxes().value(0).endsWith("verloren: Startnummer 1, Disqu"));
    EXPECT_FALSE(Window);

    OpenWith(TTicketMode::None);
    type("10,31,00");
    Press(Window, "Enter");
    Window->close(); // without a question, as the time is stored
    Settle();
    EXPECT_FALSE(Window);
}

TEST_F(ManualEntry, TypingAnotherNumberAsksAboutAnUnsavedTime) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1\nB - StartNr=2");
    OpenWith(TTicketMode::None);
    const auto type = [this](QWidget* edit, const char* text) {
        Click(edit);
        Press(Window, "Ctrl+A", text);
    };
    type(Window->fld_StartNr, "1");
    type(Window->fld_Ziel, "10,30,00");
    type(Window->fld_StartNr, "2");
    AnswerNextBox("Nein");
    Click(Window->fld_Ziel);
    EXPECT_TRUE(ShownBoxes().value(0).startsWith("Noch nicht gespeichert: Startnummer 1, 10:30"));
    Press(Window, "Enter", "Enter", "Enter");
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "30 -");

    type(Window->fld_StartNr, "1"); // a typing error
    type(Window->fld_Ziel, "10,31,00");
    type(Window->fld_StartNr, "2");
    AnswerNextBox("Ja");
    Click(Window->fld_Ziel);
    Press(Window, "Enter");
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "30 31");
}

TEST_F(ManualEntry, ALetterSelectsTheSameResultCodeEachTime) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1\nB - StartNr=2");
    OpenWith(TTicketMode::None);
    Enter(1, 1, "-", Wertung::NichtAngetreten);
    Press(Window, "2", "Tab", "1", "Tab", "Tab", "N", "Enter"); // other codes begin with N, too
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "-/1 -/1");
}

TEST_F(ManualEntry, AClickOnTheNumberSelectsItForReplacement) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1\nB - StartNr=2\nC - StartNr=21");
    OpenWith(TTicketMode::None);
    Enter(2, 1, "30");
    Click(Window->fld_StartNr);
    Enter(1, 1, "31");
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1) + ' ' + Legs(3, 1), "31 30 -");
}

TEST_F(ManualEntry, AnIncompleteTimeIsRejected) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1");
    OpenWith(TTicketMode::None);
    for (const char* time : {"10,2,13", "10,22,1"}) {
        Press(Window, "1", "Enter", "1", "Enter", time, "Enter");
        EXPECT_EQ(Legs(1, 1), "-") << time;
        EXPECT_TRUE(Window->fld_Ziel->hasFocus());
        Press(Window, "-");
        Window->fld_StartNr->setFocus();
        Window->fld_StartNr->selectAll();
    }
}

TEST_F(ManualEntry, TheLegIsKeptAndReplacedTimesAreLogged) {
    AddRace(Wk, "H21 AnzL=3\nA - - - StartNr=11\nB 29/3 M- - StartNr=12");
    OpenWith(TTicketMode::None);
    Press(Window, "11", "Enter", "1", "Enter", "10,30,00", "Enter");
    EXPECT_TRUE(Window->fld_StartNr->hasFocus());
    EXPECT_EQ(Window->fld_StartNr->selectedText(), "11");
    EXPECT_THAT(NewLines(Window), ElementsAre("11 1 A1 A H21 10:00:00 10:30:00 30:00"));

    Press(Window, "12", "Enter", "Enter", "10,30,00", "Enter");
    EXPECT_THAT(NewLines(Window),
                ElementsAre("12 1 B1 B H21 10:00:00 10:30:00 Fehlst",
                            "*** alte Zielzeit: 10:29:00 Fehlst", "Die Wertung bleibt: Fehlst",
                            "Der nachfolgende Laeufer wurde manuell in den Notstart gesetzt."));

    Enter(11, 3, "90");
    EXPECT_THAT(NewLines(Window).join('|').toStdString(), HasSubstr("|Vorlaeufer hat keine"));
    AnswerNextBox("Ja"); // deletes his time
    Enter(11, 3, "-");
    EXPECT_THAT(NewLines(Window), ElementsAre("11 3 A3 A H21", "*** alte Zielzeit: 11:30:00"));
    Enter(11, 2, "60");
    EXPECT_EQ(NewLines(Window).size(), 1);
    Enter(11, 3, "90");
    Enter(11, 2, "95"); // a typing error, later than the next finish
    EXPECT_EQ(NewLines(Window).last(),
              "Der nachfolgende Laeufer hat jetzt eine Zielzeit vor seinem Start.");
    Press(Window, "F5");
    EXPECT_GT(Window->ReportWriter.ZeilenListe.size(), 6u);
}

TEST_F(ManualEntry, AMissingStartTimeIsReportedWithItsWindow) {
    AddRace(Wk, "H21 AnzL=2\nA - - StartNr=11");
    Wk.Set("Kat", 1, {{Kat::StartZ1, Zeit::Keine}});
    OpenWith(TTicketMode::None);
    Enter(11, 1, "30");
    EXPECT_EQ(NewLines(Window).last(), "Keine Startzeit definiert (Startlisten-Organisation)");
}

// "N Ang" means "not started". Teammates who can start in the mass restart don't get it.
TEST_F(ManualEntry, NAngIsAlsoSetForTeammatesWhoNeedTheRunnersHandover) {
    AddRace(Wk, "H21 AnzL=4 NotStartZ14=90\nA - - - - StartNr=11");
    OpenWith(TTicketMode::None);
    Enter(11, 1, "-", 1); // without a question, as he has no time
    EXPECT_EQ(Legs(1, 4), "-/1 -/1 -/1 -");
    const QStringList lines = NewLines(Window);
    EXPECT_THAT(lines.last(2), ElementsAre("Ohne ihn koennen auch nicht starten: 2 A2, 3 A3",
                                           "Im Notstart koennen noch starten: 4 A4"));
    Press(Window, "11", "Enter", "1", "Enter", "10,30,00", "Enter");
    EXPECT_EQ(Legs(1, 4), "30 - - -");
    EXPECT_EQ(NewLines(Window).last(), "Mit ihm sind auch nicht mehr N Ang: 2 A2, 3 A3");

    Wk.Set("Kat", 1, {{"Xtra3", true}}); // one of several runners may still start
    AddXtra(1, 301, "Xaver");
    AnswerNextBox("Ja"); // deletes his time
    Enter(11, 1, "-", 1);
    EXPECT_EQ(Legs(1, 4), "-/1 -/1 - -");
    NewLines(Window);
    Enter(11, 4, "-", 1);
    EXPECT_EQ(NewLines(Window).size(), 1) << "who doesn't start misses no runner before him";
}

// The user typed a stopwatch time of 3:10, which means ten past three at night.
TEST_F(ManualEntry, ALegOfMoreThanHalfADayNeedsAnAnswer) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=11");
    OpenWith(TTicketMode::None);
    AnswerNextBox("Enter");
    Press(Window, "11", "Enter", "1", "Enter", "3,10", "Enter");
    EXPECT_EQ(Legs(1, 1), "-");
    EXPECT_TRUE(Window->fld_Ziel->hasFocus());
    AnswerNextBox("Ja");
    Press(Window, "Enter");
    EXPECT_EQ(Legs(1, 1), "1030");
}

TEST_F(ManualEntry, ALongRaceNeedsNoAnswerWithoutAHandover) {
    AddRace(Wk, "H21 AnzL=2\nA - - StartNr=11");
    Wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    Wk.Daten().WriteWKCfg(0);
    OpenWith(TTicketMode::None);
    Press(Window, "11", "Enter", "2", "Enter", "23,00,00", "Enter");
    EXPECT_EQ(Legs(1, 2), "- 780");
}

TEST_F(ManualEntry, AClassWithOneLegNeedsNoLegNumber) {
    AddRace(Wk, "H21 AnzL=1\nA - StartNr=1");
    OpenWith(TTicketMode::None);
    Press(Window, "1", "Enter", "Enter", "10,30,00", "Enter");
    EXPECT_EQ(Legs(1, 1), "30");
}

TEST_F(ManualEntry, InvalidInputIsMarkedAndNotStored) {
    AddRace(Wk, "H21 AnzL=2\nA - - StartNr=1\nB - - StartNr=2 KatNr=77");
    OpenWith(TTicketMode::None);
    const auto tried = [&](const char* startNr, const char* leg, const char* time) {
        Click(Window->fld_StartNr);
        Press(Window, "Ctrl+A", startNr, "Enter", leg, "Enter", time, "Enter");
        return Window->focusWidget()->objectName() + ": " + Mark(Window);
    };
    EXPECT_EQ(tried("1", "Del", "10,30,00"), "fld_LNr: Eingabe fehlt");
    EXPECT_EQ(tried("9", "1", "10,30,00"), "fld_StartNr: Startnummer unbekannt");
    EXPECT_EQ(tried("2", "1", "10,30,00"), "fld_StartNr: Kategorie unbekannt");
    EXPECT_EQ(tried("1", "3", "10,30,00"), "fld_LNr: Anzahl Strecken dieser Kategorie: 2");
    EXPECT_TRUE(tried("1", "1", "10,99,00").startsWith("fld_Ziel"));
    Press(Window, "+", "Enter");
    EXPECT_EQ(Legs(1, 2), "- -");
    EXPECT_THAT(NewLines(Window), ElementsAre("*** Nicht gespeichert: Startnummer 1, 10:30:00",
                                              "*** Nicht gespeichert: Startnummer 2, 10:30:00"));
}

TEST_F(ManualEntry, AnUnsavedEntryIsNotLogged) {
    AddRace(Wk, "H21 AnzL=2\nA - - StartNr=1");
    OpenWith(TTicketMode::Queue);
    int errors = 0;
    SetErrorHandler([&](std::exception_ptr) { ++errors; });
    const auto reset = qScopeGuard([] { SetErrorHandler({}); });
    {
        const TFileCalls disk([](const TFileCall&) { return TFileCalls::Fail; });
        Enter(1, 1, "30", 1);
    }
    EXPECT_EQ(errors, 1);
    EXPECT_EQ(Legs(1, 2), "- -");
    EXPECT_THAT(NewLines(Window), IsEmpty());
    EXPECT_EQ(Window->Tickets.Count(), 0);
    Enter(1, 1, "30");
    EXPECT_EQ(Legs(1, 2), "30 -");
}

TEST_F(ManualEntry, ATeamLockedByAnotherPCIsNamed) {
    AddRace(Wk, "H21 AnzL=2\nAltdorf - - StartNr=1");
    OpenWith(TTicketMode::None);
    {
        TKarteiTable other(Wk.Verz(), Teiln::Table);
        other.Open();
        other.Edit();
        AnswerNextBox("Enter");
        Enter(1, 1, "30");
    }
    EXPECT_THAT(ShownBoxes().join('|').toStdString(),
                testing::AllOf(HasSubstr("Zugriffskonflikt"), HasSubstr("1  Altdorf")));
    EXPECT_EQ(Legs(1, 2), "- -");
    Press(Window, "Enter", "Enter", "Enter"); // the input is kept
    EXPECT_EQ(Legs(1, 2), "30 -");
}

TEST_F(ManualEntry, OnALegWithExtraRunnersTheUserSelectsTheRunner) {
    AddRace(Wk, "H21 AnzL=2 Xtra1=true\nA - - StartNr=1\nB - - StartNr=2");
    const int namesake = AddXtra(1, 101, "a1"), xaver = AddXtra(1, 102, "Xaver");
    AddXtra(2, 101, "N.N.");
    OpenWith(TTicketMode::None);
    TZNGridView& runners = *Window->XtraChoice.tvTeilnAusw;

    Enter(1, 1, "25");
    ASSERT_EQ(runners.RowCount(), 2);
    EXPECT_EQ(runners.DisplayText(runners.RecordAt(1), runners.Column("LNr")), "*1");
    Picture(Window, "ManualEntryChoice");
    AnswerNextBox("OK");
    Press(Window, "Enter"); // no runner is selected yet
    EXPECT_EQ(Legs(1, 1), "-");
    Press(Window, "Down", "Down", "Enter");
    EXPECT_EQ(Wk.Value("TeilnSt", xaver, "Ziel"), RaceTime("25"));
    EXPECT_EQ(Legs(1, 1) + ' ' + StartOf(1, 2), "25 25"); // the runner with the best result counts
    EXPECT_FALSE(runners.isVisible());
    EXPECT_THAT(NewLines(Window), ElementsAre("1 *1 Xaver A H21 10:00:00 10:25:00 25:00",
                                              "Fuer die Staffel zaehlt jetzt: Xaver"));

    Enter(1, 1, "30", 3);
    Press(Window, "Down", "Down", "Enter");
    EXPECT_EQ(Legs(1, 1), "25");
    EXPECT_EQ(Wk.Value("TeilnSt", namesake, "Ziel"), RaceTime("30"));
    EXPECT_EQ(Wk.Value("TeilnSt", namesake, "NCKen"), 3);

    Enter(1, 1, "40");
    Click(Window->fld_StartNr); // returns without selecting a runner
    EXPECT_FALSE(runners.isVisible());
    Press(Window, "Ctrl+A");
    Enter(2, 1, "35"); // has no extra runner
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "25 35");

    Enter(1, 1, "50");
    TKarteiTable elsewhere = Wk.Table("TeilnSt");
    elsewhere.Open();
    elsewhere.Locate("IdNr", namesake);
    elsewhere.Delete();
    AnswerNextBox("Enter");
    Press(Window, "Down", "Down", "Enter");
    EXPECT_TRUE(ShownBoxes().join("").contains("geloescht.\na1"));
    EXPECT_FALSE(runners.isVisible());
}

// While the official selects a runner or answers a question, the card of another extra runner is
// read. This runner now counts for the team.
TEST_F(ManualEntry, AnEntryAppliesToTheSelectedRunnerEvenIfAnotherCounts) {
    AddRace(Wk, "H21 AnzL=2 Xtra1=true\nA - - StartNr=1");
    const int xaver = AddXtra(1, 101, "Xaver"), yvo = AddXtra(1, 102, "Yvo");
    OpenWith(TTicketMode::None);
    struct TTables {
        explicit TTables(const Competition& wk)
            : Teiln(wk.Table("Teiln")),
              TeilnSt(wk.Table("TeilnSt")),
              Chip(wk.Table("Chip")),
              Kat(wk.Table("Kat")) {
            for (TKarteiTable* table : {&Teiln, &TeilnSt, &Chip, &Kat}) table->Open();
        }
        void GoTo(int runner) {
            TeilnSt.Locate("IdNr", runner);
            Teiln.Locate("IdNr", 1);
            Kat.Locate("KatNr", Teiln.FieldByName("KatNr").Value());
        }
        TKarteiTable Teiln, TeilnSt, Chip, Kat;
    };
    const auto comesIn = [&](int runner, const char* minutes) {
        TTables elsewhere(Wk);
        elsewhere.GoTo(runner);
        StoreResultAndPromoteBest(elsewhere.Teiln, elsewhere.TeilnSt, elsewhere.Chip, elsewhere.Kat,
                                  {.Ziel = RaceTime(minutes), .IsHandover = true});
    };
    const auto a1 = [&] {
        TTables tables(Wk);
        EXPECT_TRUE(tables.TeilnSt.Locate("Name;Xtra", QVariantList{"A1", true}));
        return tables.TeilnSt.FieldByName("NCKen").AsInteger();
    };

    Enter(1, 1, "-", 1);
    Press(Window, "Down");
    comesIn(xaver, "30");
    Press(Window, "Enter");
    EXPECT_EQ(Legs(1, 1), "30");
    EXPECT_EQ(a1(), 1);

    TTables tables(Wk);
    tables.TeilnSt.Locate("StIdNr;LNr", QVariantList{1, 1}); // Xaver counts now
    tables.Teiln.Locate("IdNr", 1);
    tables.Kat.Locate("KatNr", tables.Teiln.FieldByName("KatNr").Value());
    comesIn(yvo, "25");
    StoreManualResult(tables.Teiln, tables.TeilnSt, tables.Kat, {.NCKen = Wertung::Disqu},
                      [] { return true; });
    EXPECT_EQ(Legs(1, 1), "25");
    EXPECT_EQ(Wk.Value("TeilnSt", xaver, "NCKen"), Wertung::Disqu);
    EXPECT_EQ(Wk.Value("TeilnSt", yvo, "NCKen"), 0);
}

// --- Tickets ---

class Tickets : public ManualEntry {
protected:
    Tickets() {
        AddRace(Wk, "H21 AnzL=2\nA - - StartNr=1\nB - - StartNr=2\nC - - StartNr=3");
        SetPdfFileChooser([this](QWidget*, const QString&) {
            const bool fails = FailsFrom > 0 && Jobs + 1 >= FailsFrom;
            return fails ? Out.filePath("none/job.pdf") : Job(++Jobs);
        });
    }
    ~Tickets() override { SetPdfFileChooser({}); }

    QString Job(int n) const { return Out.filePath(QString("job%1.pdf").arg(n)); }
    QStringList NamesOn(int job) const {
        QStringList names;
        for (const QString& word : PdfPages(Job(job)).join(' ').split(' ')) {
            if (word.contains(QRegularExpression("^[ABC][12]$"))) names += word;
        }
        return names;
    }
    // Confirms the print dialog with the PDF printer. `rows` is the number of tickets per sheet.
    static void ConfirmSheet(const QString& button, int rows = 2) {
        InNextDialog([=](TZNForm* form) {
            auto& dialog = dynamic_cast<TZNLabelPrintDlgForm&>(*form);
            EXPECT_EQ(dialog.btn_OK->text(), button);
            dialog.fld_DruckerName->setCurrentText(PdfPrinterName);
            dialog.Sheet.fld_AnzSpalten->SetValue(1);
            dialog.Sheet.fld_AnzReihen->SetValue(rows);
            Click(dialog.btn_OK);
        });
    }

    QTemporaryDir Out;
    int Jobs = 0;
    int FailsFrom = 0; // number of the first failing job
};

TEST_F(Tickets, AFullSheetIsPrintedAutomatically) {
    ConfirmSheet("OK");
    OpenWith(TTicketMode::Automatic);
    EXPECT_EQ(Window->Tickets.fld_SchnellwModus->currentText(), "Automatisch [2]");
    Enter(1, 1, "29");
    Enter(1, 1, "30"); // replaces the ticket
    EXPECT_EQ(Window->miLabel->text(), "Schnellwertung [1]");
    Enter(1, 2, "70");
    ASSERT_EQ(Jobs, 1);
    EXPECT_THAT(PdfPages(Job(1)),
                ElementsAre("Pokal H21 1 A 30:00 1 A1 30:00 10:00:00 - 10:30:00 "
                            "Pokal H21 1 A 1:10:00 2 A2 40:00 10:30:00 - 11:10:00"));
    EXPECT_EQ(Window->miLabel->text(), "Schnellwertung [0]");
    EXPECT_FALSE(Window->miLabel->isEnabled());
    EXPECT_TRUE(Window->fld_StartNr->hasFocus());
}

TEST_F(Tickets, TicketsAreForTheRunnerWhoFinishedEvenIfAnotherCounts) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    AddXtra(1, 101, "C2");
    OpenWith(TTicketMode::Queue);
    Enter(1, 1, "30");
    Press(Window, "Down", "Enter");
    Enter(1, 1, "25");
    Press(Window, "Down", "Down", "Enter");
    EXPECT_EQ(Legs(1, 1), "25");
    ConfirmSheet("Drucken");
    Click(Window->miLabel);
    EXPECT_THAT(NamesOn(1), ElementsAre("A1", "C2"));
}

TEST_F(Tickets, WithoutASheetTicketsPrintImmediatelyAndAFailureIsReportedOnce) {
    AnswerNextBox("Esc");
    OpenWith(TTicketMode::Automatic);
    Window->LabelLayout.Drucker = PdfPrinterName;
    ASSERT_TRUE(Window->LabelLayout.SavePrinterSettings());
    Enter(1, 1, "30");
    EXPECT_EQ(Jobs, 1);

    FailsFrom = 2;
    AnswerNextBox("OK");
    Enter(2, 1, "31");
    Enter(3, 1, "32");
    EXPECT_EQ(Window->Tickets.Count(), 2);
    EXPECT_TRUE(NewLines(Window).last().startsWith("*** "));

    FailsFrom = 0;
    Enter(1, 2, "60");
    EXPECT_THAT(NamesOn(2), ElementsAre("B1", "C1", "A2"));
}

TEST_F(Tickets, TicketsStayQueuedUntilThePrinterAcceptsThem) {
    OpenWith(TTicketMode::Queue);
    for (int team = 1; team <= 3; ++team) Enter(team, 1, "30");
    Enter(1, 2, "60");
    Enter(2, 2, "61");
    FailsFrom = 1;
    ConfirmSheet("Drucken");
    AnswerNextBox("OK");
    Click(Window->miLabel);
    EXPECT_EQ(Window->miLabel->text(), "Schnellwertung [5]");

    AnswerNextBox("Ja");
    AnswerNextBox("OK");
    EXPECT_FALSE(Window->Close());

    FailsFrom = 0;
    AnswerNextBox("Ja"); // prints without the dialog
    EXPECT_TRUE(Window->Close());
    EXPECT_THAT(NamesOn(1), ElementsAre("A1", "B1", "C1", "A2", "B2")); // three sheets in one file
}

TEST_F(Tickets, ALayoutThatDoesNotFitNeedsConfirmation) {
    OpenWith(TTicketMode::Queue);
    Enter(1, 1, "30");
    ConfirmSheet("Drucken", 40);
    for (const char* answer : {"Nein", "Enter", "Ja"}) {
        EXPECT_EQ(Jobs, 0);
        AnswerNextBox(answer);
        Click(Window->miLabel);
    }
    EXPECT_EQ(Jobs, 1);
}

TEST_F(Tickets, CancellingKeepsTheTicketsAndClosingCanDiscardThem) {
    OpenWith(TTicketMode::Queue);
    Enter(1, 1, "30");
    AnswerNextBox("Esc");
    Click(Window->miLabel);
    EXPECT_EQ(Window->Tickets.Count(), 1);
    AnswerNextBox("Nein");
    EXPECT_TRUE(Window->Close());
    EXPECT_EQ(Jobs, 0);
    Settle();
    EXPECT_EQ(Open<TQVZielZeitnahmeManuellForm>()->Tickets.Mode(), TTicketMode::Queue);
}

} // namespace
