#include "finish/readout/QVZielChipReaderServer.h"
#include "finish/readout/SplitTicket.h"
#include "finish/timing/log/LogRow.h"
#include "platform/devices/Printers.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/print/Sheets.h"
#include "support/engine/FileCalls.h"
#include "support/finish/Relay.h"

#include <QTcpSocket>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class Readout : public RelayTest {
protected:
    // Opens the window without printing tickets.
    template <class Form = TQVZielChipsLesenForm>
    Form* OpenQuietly(int reportId = 5010001) {
        IniFile ini(GetReportIniDateiName(QString("%1").arg(reportId, 9, 10, QChar('0'))));
        ini.WriteInteger("Modes", "PrintMode", 0);
        ini.Save();
        Form* const form = Open<Form>();
        Window = form;
        return form;
    }
    void Insert(const QString& card) {
        const int before = Station->Confirmed;
        Station->Insert(Card(card));
        ASSERT_TRUE(Eventually([&] { return Station->Confirmed > before; }));
    }
    // Returns the new lines without the time of day in front.
    QString Lines() {
        return NewLines(Window)
            .replaceInStrings(QRegularExpression("^\\d\\d:\\d\\d:\\d\\d "), "")
            .join('\n');
    }
    QString Verdict() { return Window->LastCard->fld_Verdict->Caption().simplified(); }
    QColor Color() { return Window->LastCard->fld_Verdict->Fill(); }

    std::optional<TSimStation> Station{std::in_place};
    QPointer<TQVZielChipsLesenForm> Window;
};

} // namespace

// A copy of last year's competition with all its data.
TEST_F(Readout, CardsOfAnEarlierDayAreReportedAndReplacedByTodays) {
    TCardTables db(Wk.Daten());
    TBaseControlCard former = Card("11 31 32 33 @30");
    former.LeseZeit = former.LeseZeit.addDays(-364);
    TChipSatz card(Wk.Daten());
    card.ReadFromSIKarte(former);
    StoreCard(db, A, card);
    Wk.Daten().NzDatum = QDate::currentDate().startOfDay();
    Wk.Daten().WriteWKCfg(0);
    OpenQuietly();
    EXPECT_EQ(Lines(), "*** Chips von frueheren Tagen, die mitzaehlen: 1\n"
                       "Ohne sie beginnen: siehe Hilfe, \"Nach einer Probe\"");
    Station->Insert(SimCard(QString("8000011 day=%1 31=10:15 32=10:25 33=10:35 finish=10:45")
                                .arg(WochenTag(QDate::currentDate()))));
    EXPECT_TRUE(Eventually([&] { return Legs(A, 1) == "45"; }));
}

TEST_F(Readout, CardsOfARelayAreStoredLoggedAndShownWithTheirResult) {
    OpenQuietly();
    EXPECT_EQ(Verdict(), "Bereit zum Einlesen");
    Insert("11 31 32 33 @30");
    const QString otherDate = "Der Wettkampf hat ein anderes Datum, die Chips zaehlen trotzdem: "
                              "12.05.2024"; // when opening, and with the first card
    EXPECT_EQ(Lines(), "*** " + otherDate +
                           "\n8000011 1 1 A1 A H21 10:00:00 10:30:00 30:00 neu eingetragen\n+++ " +
                           otherDate);
    EXPECT_EQ(Verdict(), "OK 30:00");
    EXPECT_EQ(Color(), TLastCardPanel::Good);
    Insert("21 31 32 33 @32");
    Lines();
    Insert("22 31 33 @61");
    EXPECT_EQ(Lines(), "8000022 2 2 B2 B H21 10:32:00 11:01:00 Fehlst neu eingetragen\n"
                       "----- Fehlende Posten: 2(42)");
    EXPECT_EQ(Verdict(), "Fehlst: 2(42)");
    EXPECT_EQ(Color(), TLastCardPanel::Bad);
    Picture(Window, "readout");
    Insert("99 31 @62");
    EXPECT_EQ(Verdict(), "Unbekannter Chip 8000099");
    EXPECT_EQ(Color(), TLastCardPanel::Attention);
    for (const char* card : {"12 31 42 33 @65", "23 31 32 33 @90", "13 31 32 33 @100"})
        Insert(card);

    EXPECT_EQ(Verdict(), "OK 35:00");
    EXPECT_EQ(Legs(A, 3), "30 65 100");
    EXPECT_EQ(Legs(B, 3), "32 61/3 90");
    EXPECT_EQ(StartOf(A, 3) + ' ' + StartOf(B, 3), "65 61");
    Eventually([this] { return !LogEntries().contains("-2"); }); // the runner is logged later
    EXPECT_EQ(LogEntries(),
              "8000011>1 8000021>4 8000022>5 8000099>7 8000012>2 8000023>6 8000013>3");
}

TEST_F(Readout, NamesMissingControlsThatWereCreditedToOthers) {
    Wk.Daten().InsCodeList = "42,33";
    Wk.Daten().WriteInsCodes();
    OpenQuietly();
    Insert("12 31 @60");
    EXPECT_THAT(
        Lines().toStdString(),
        HasSubstr("Fehlende Posten: 2(42) 3(33)\n"
                  "----- Anderen anerkannt, wiederholen Sie \"Posten werten\": 2(42) 3(33)"));
    Insert("11 31 33 @30");
    EXPECT_THAT(Lines().toStdString(), Not(HasSubstr("anerkannt")));
}

// The typed finish may belong to another runner.
TEST_F(Readout, WarnsIfATypedFinishIsFarFromTheCards) {
    Wk.Set("Teiln", A, {{"Ziel1", RaceTime("29")}});
    Wk.Set("Teiln", B, {{"Ziel1", RaceTime("29")}});
    OpenQuietly();
    Insert("11 31 32 33 @30");
    EXPECT_EQ(Verdict(), "OK 29:00");
    Insert("21 31 32 33 @31");
    EXPECT_EQ(Verdict(), "OK 29:00 Zielzeit pruefen!");
}

TEST_F(Readout, WarnsIfTheTimesOfATeamAreInconsistent) {
    const std::string former = "Vorlaeufer hat keine oder implausible Zeit.";
    OpenQuietly();
    Insert("12 31 42 33 @65"); // the previous runner isn't back yet
    EXPECT_THAT(Lines().toStdString(), HasSubstr(former));
    EXPECT_EQ(Verdict(), "OK Vorlaeufer pruefen!");
    EXPECT_EQ(Color(), TLastCardPanel::Attention);
    Wk.Set("Teiln", A, {{"NCKen1", Wertung::Aufgegeben}}); // or has given up
    Insert("12 31 42 33 @65");
    EXPECT_EQ(Lines().toStdString().find(former), std::string::npos);
    EXPECT_EQ(Verdict(), "OK");
    Wk.Set("Teiln", A, {{"NCKen1", Wertung::OK}});
    Insert("11 31 32 33 @70"); // or finished later
    Lines();
    Insert("12 31 42 33 @65");
    EXPECT_THAT(Lines().toStdString(), HasSubstr(former));

    Wk.Set("Kat", 1, {{"RestartZ2", RaceTime("35")}}); // isn't calculated yet
    Wk.Set("Teiln", A, {{"Start2", Zeit::Keine}});
    Lines();
    Insert("12 31 42 33 @65");
    EXPECT_THAT(Lines().toStdString(), HasSubstr("sie ist noch nicht berechnet"));
    EXPECT_EQ(Verdict(), "OK Neustart nicht berechnet");
    Wk.Set("Kat", 1, {{"RestartZ2", Zeit::Keine}});
}

TEST_F(Readout, WarnsIfARunnerWentBackForAControlButHasHisOldFinish) {
    OpenQuietly();
    Insert("11 31 33 @30");
    Insert("11 31 33 32 33 @30");
    EXPECT_EQ(Verdict(), "OK 30:00 Zielzeit pruefen!");
}

// The typed finish belongs to another runner.
TEST_F(Readout, WarnsIfTheFinishIsBeforeTheLastControl) {
    OpenQuietly();
    for (const char* ziel : {"5", "30"}) {
        Wk.Set("Teiln", A, {{"Ziel1", RaceTime(ziel)}});
        Insert("11 31 32 33 @30-");
        const bool isBefore = ziel[0] == '5';
        EXPECT_EQ(Verdict(), isBefore ? "OK 5:00 Zielzeit pruefen!" : "OK 30:00");
        EXPECT_EQ(Lines().contains("Passt nicht zum letzten Posten"), isBefore);
    }
}

// After the warning, the user can still ask the runner whom he followed into the finish.
TEST_F(Readout, WarnsIfATimeIsMissingOrGuessed) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Daten().WriteWKCfg(0);
    const int time = Wk.Add("FinishLog", {{"Zeit", RaceTime("30")},
                                          {"ChipCnt", LogFlag::Device},
                                          {"ChipLesezeit", QDateTime::currentDateTime()}});
    OpenQuietly();
    Insert("11 31 32 33 @30-");
    EXPECT_EQ(Verdict(), "OK Zielzeit fehlt!");
    EXPECT_THAT(Lines().toStdString(), HasSubstr("hinter wem er ins Ziel kam"));
    Insert("21 31 32 33 @40"); // punched while the station wasn't connected
    EXPECT_EQ(Verdict(), "OK 39:58 Zielzeit pruefen!");
    EXPECT_THAT(Lines().toStdString(), HasSubstr("Zielzeit nur vermutet"));
    EXPECT_EQ(Legs(B, 1), "39:58");
    Wk.Set("Teiln", B, {{"Ziel1", RaceTime("31")}}); // typed since
    Insert("21 31 32 33 @32");
    EXPECT_EQ(Legs(B, 1), "31");
    Wk.Set("Teiln", A, {{"Ziel1", RaceTime("30")}});
    for (const int guessed : {LogFlag::Guessed, 0}) {
        Wk.Set("FinishLog", time,
               {{"StartNr", 1}, {"LNr", 1}, {"FCode", 0}, {"ChipCnt", LogFlag::Device | guessed}});
        Insert("11 31 32 33 @30");
        EXPECT_EQ(Verdict(), guessed ? "OK 30:00 Zielzeit pruefen!" : "OK 30:00");
    }
}

TEST_F(Readout, WarnsIfTheRadioFinishIsMissing) {
    Wk.Daten().ChipOptions.ZielpostenTyp = 1;
    Wk.Daten().WriteWKCfg(0);
    OpenQuietly();
    Insert("11 31 32 33 @30");
    EXPECT_EQ(Verdict(), "OK Zielzeit fehlt!");
}

TEST_F(Readout, OnALegWithExtraRunnersEachGetsTheTimeOfHisPunch) {
    Wk.Daten().ChipOptions.PunchZielzeit = false;
    Wk.Daten().WriteWKCfg(0);
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    const int mate = AddXtra(A, 101, "X", 8000051);
    Wk.Set("TeilnSt", mate, {{"Var", "A"}});
    Wk.Add("FinishLog", {{"Zeit", RaceTime("20")},
                         {"ChipCnt", LogFlag::Device},
                         {"ChipLesezeit", QDateTime::currentDateTime().addSecs(-1200)}});
    OpenQuietly();
    Insert("51 31 32 33 @40");
    EXPECT_EQ(Verdict(), "OK 39:58 Zielzeit pruefen!");
    Insert("11 31 32 33 @30");
    EXPECT_EQ(Verdict(), "OK 29:58 Zielzeit pruefen!");
    EXPECT_EQ(Legs(A, 1), "29:58");
}

TEST_F(Readout, TwentyCardsInARowAreAllStored) {
    OpenQuietly();
    int next = 100;
    Station->OnConfirmed = [&](int) {
        if (next < 120) Station->Insert(Card(QString("%1 31 @30").arg(next++)));
    };
    Station->OnConfirmed(0);
    ASSERT_TRUE(Eventually([&] { return Station->Confirmed == 20; }));
    EXPECT_EQ(Wk.Count("Chip"), 20);
    EXPECT_EQ(ReserveTeams(), 20);
}

TEST_F(Readout, WithoutALogThereIsNoSignalAndWaitingCardsAreShown) {
    OpenQuietly();
    EXPECT_EQ(LogEntries(true), "");
    std::string broken = "ChipLog";
    const TFileCalls calls([&](const TFileCall& call) {
        return call.FileName.starts_with(broken) ? TFileCalls::Fail : TFileCalls::Pass;
    });
    Station->Insert(Card("11 31 32 33 @30"));
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Chip NICHT gespeichert!"; }));
    EXPECT_EQ(Station->Confirmed, 0);

    broken = "Teiln";
    ASSERT_TRUE(Eventually([&] { return Station->Confirmed == 1; }));
    EXPECT_EQ(Verdict(), "Chip wartet: 8000011");
    EXPECT_TRUE(Window->LastCard->fld_Waiting->isVisible());
    AnswerNextBox("Nein");
    Window->close();
    ASSERT_TRUE(Window && Window->isVisible());

    broken = "nothing";
    ASSERT_TRUE(Eventually([&] { return Verdict() == "OK 30:00"; }));
    EXPECT_FALSE(Window->LastCard->fld_Waiting->isVisible());
}

TEST_F(Readout, StoringAWaitingCardKeepsTheLastCardDisplayed) {
    OpenQuietly();
    {
        const TFileCalls calls([](const TFileCall& call) {
            return call.FileName.starts_with("Teiln") ? TFileCalls::Fail : TFileCalls::Pass;
        });
        Insert("11 31 32 33 @30");
    }
    Insert("21 31 33 @31");
    ASSERT_TRUE(Eventually([&] { return !Window->LastCard->fld_Waiting->isVisible(); }));
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(Verdict(), "Fehlst: 2(32)");
}

TEST_F(Readout, AWaitingCardIsStoredWhenTheWindowOpensAgain) {
    std::vector cards{Card("11 31 32 33 @30")};
    ASSERT_TRUE(TCardQueue(Wk.Daten()).MoveToLogAndQueue(cards));
    OpenQuietly();
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(LogEntries(), "8000011>1");
}

TEST_F(Readout, EmergencyModeWritesOnlyItsLog) {
    OpenQuietly();
    Click(Window->fld_NotfallModus);
    Insert("11 31 32 33 @30");
    EXPECT_EQ(LogEntries(true), "8000011>-10");
    EXPECT_EQ(LogEntries(), "");
    EXPECT_EQ(Wk.Count("Chip"), 0);
    Click(Window->fld_NotfallModus);
    Insert("21 31 32 33 @31");
    EXPECT_EQ(Legs(B, 1), "31");
}

TEST_F(Readout, ContinuesAfterAPulledCardAndAPulledPlug) {
    OpenQuietly();
    Station->PullAfterBlocks = 1;
    Station->Insert(Card("11 31 32 33 @30"));
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Lesefehler"; }));
    EXPECT_THAT(Window->LastCard->fld_Details->Caption().toStdString(),
                HasSubstr("Chip 8000011, 1-1 A1"));
    Station->PullAfterBlocks = -1;
    Insert("11 31 32 33 @30");

    Station->Port.Unplug();
    ASSERT_TRUE(
        Eventually([&] { return Verdict() == "Offline" && !Window->gb_CSDevice->HasDevice(); }));
    Station->Port.Plug();
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Bereit zum Einlesen"; }));
    Insert("21 31 32 33 @31");
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "30 31");
}

TEST_F(Readout, TheReaderRestartsAfterALooseContact) {
    OpenQuietly();
    Station->Port.Unplug();
    Station->Port.Plug();
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Offline"; }));
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Bereit zum Einlesen"; }));
    Insert("11 31 32 33 @30");
    EXPECT_EQ(Legs(A, 1), "30");
}

TEST_F(Readout, AReaderThatWakesSlowlyIsStarted) {
    OpenQuietly();
    Station->Port.Unplug();
    ASSERT_TRUE(Eventually([&] { return !Window->gb_CSDevice->HasDevice(); }));
    Station->IsSilent = true;
    Station->Port.Plug();
    ASSERT_TRUE(Eventually([&] { return Window->gb_CSDevice->HasDevice(); }));
    QTimer::singleShot(3000, Window, [this] { Station->IsSilent = false; });
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Bereit zum Einlesen"; }));
}

// A message would cover the display.
TEST_F(Readout, PluggingInAWrongStationShowsNoMessageBox) {
    OpenQuietly();
    Station->Port.Unplug();
    ASSERT_TRUE(Eventually([&] { return !Window->gb_CSDevice->HasDevice(); }));
    TSimStation control("ttySI1");
    control.SetUp(SIMode::Posten, 31);
    control.Autosend = false;
    const QString why = "Diese Station ist keine Lesestation.";
    ASSERT_TRUE(Eventually([&] { return Window->LastCard->fld_Details->Caption() == why; }));
    Station->Port.Plug();
    ASSERT_TRUE(Eventually([&] { return Verdict() == "Bereit zum Einlesen"; }));
}

TEST_F(Readout, AStationInAutosendModeIsRejected) {
    Station->Autosend = true;
    AnswerNextBox("OK");
    OpenQuietly();
    EXPECT_THAT(ShownBoxes().join(' ').toStdString(), HasSubstr("Autosend"));
    EXPECT_EQ(Verdict(), "Offline");
}

TEST_F(Readout, ADazeCardLeftOnTheReaderCountsOnce) {
    Station.reset();
    TSimDaze reader;
    Wk.Daten().ChipSystem = TChipSystem::Daze;
    Wk.Daten().WriteWKCfg(0);
    OpenQuietly();
    for (const char* card : {"11 31 32 33 @30", "11 31 32 33 @30", "21 31 32 33 @31"}) {
        reader.Insert(Card(card));
    }
    ASSERT_TRUE(Eventually([&] { return Verdict() == "OK 31:00"; }));
    Eventually([this] { return !LogEntries().contains("-2"); });
    EXPECT_EQ(LogEntries(), "8000011>1 8000021>4");

    Click(Window->fld_DazeTyp);
    Press(Window->fld_DazeTyp->view(), "Enter"); // the same device type
    EXPECT_TRUE(Window->gb_CSDevice->lbl_Stopped->isHidden());
}

// --- Tickets ---

TEST_F(Readout, TicketsPrintAutomaticallyAndAFailedOneWaitsWithoutAMessageBox) {
    QTemporaryDir out;
    QString job = "job.pdf";
    SetPdfFileChooser([&](QWidget*, const QString&) { return out.filePath(job); });
    const auto reset = qScopeGuard([] { SetPdfFileChooser({}); });
    InNextDialog([](TZNForm* form) {
        auto& dialog = dynamic_cast<TZNLabelPrintDlgForm&>(*form);
        dialog.fld_DruckerName->setCurrentText(PdfPrinterName);
        dialog.Sheet.fld_AnzSpalten->SetValue(1);
        dialog.Sheet.fld_AnzReihen->SetValue(1);
        Click(dialog.btn_OK);
    });
    Window = Open<TQVZielChipsLesenForm>();
    EXPECT_EQ(Window->Tickets.Mode(), TTicketMode::None); // without asking for a printer
    Window->Tickets.fld_SchnellwModus->setCurrentIndex(int(TTicketMode::Automatic));
    Window->Tickets.fld_SchnellwModus->OnChange();
    const IniFile kept(Window->GetReportIniDateiName()); // stored immediately, in case of a crash
    EXPECT_EQ(kept.ReadInteger("Modes", "PrintMode", 0), int(TTicketMode::Automatic));
    Insert("21 31 32 33 @29");
    EXPECT_THAT(PdfPages(out.filePath(job)).join(' ').toStdString(), HasSubstr("B1"));

    job = "none/job.pdf";
    Insert("11 31 47 33 @30");
    EXPECT_THAT(Lines().toStdString(), HasSubstr("Schnellwertung nicht gedruckt"));
    EXPECT_EQ(Window->Tickets.Count(), 1);

    Insert("99 31 @31");
    {
        TCardTables db(Wk.Daten());
        TCardTables::TTransaction transaction(db);
        DeleteCardAndReserveTeam(db, Wk.Find("TeilnSt", "Name", "Reserve"));
        transaction.Commit();
    }

    job = "job.pdf";
    Click(Window->miLabel);
    EXPECT_EQ(Window->Tickets.Count(), 0);
    const QStringList pages = PdfPages(out.filePath("job.pdf"));
    EXPECT_EQ(pages.size(), 1);
    const std::string ticket = pages.join(' ').simplified().toStdString();
    for (const char* text : {"A1", "Fehlst", "1(31)", "21:00", "2(32)", "-----", "*47", "7:00"}) {
        EXPECT_THAT(ticket, HasSubstr(text));
    }
}

// The printer doesn't answer for a while, then rejects jobs, and recovers.
TEST_F(Readout, APrinterDelaysNoCard) {
    std::mutex service;
    std::atomic<bool> refuses = false;
    std::atomic<int> sheets = 0;
    AddOwnPrinter("Belege", [&](const QByteArray& pdf) {
        const std::lock_guard answers(service);
        if (refuses) throw EPrinterError("Belege");
        if (pdf.contains("%%EOF")) ++sheets;
    });
    InNextDialog([](TZNForm* form) {
        auto& dialog = dynamic_cast<TZNLabelPrintDlgForm&>(*form);
        dialog.fld_DruckerName->setCurrentText("Belege");
        dialog.Sheet.fld_AnzSpalten->SetValue(1);
        dialog.Sheet.fld_AnzReihen->SetValue(1);
        Click(dialog.btn_OK);
    });
    Window = Open<TQVZielChipsLesenForm>();
    Window->Tickets.fld_SchnellwModus->setCurrentIndex(int(TTicketMode::Automatic));
    Window->Tickets.fld_SchnellwModus->OnChange();
    {
        const std::lock_guard silence(service);
        Insert("11 31 32 33 @30");
        EXPECT_EQ(Verdict(), "OK 30:00");
        Insert("21 31 32 33 @32");
        EXPECT_EQ(Verdict(), "OK 32:00");
        EXPECT_EQ(Window->miLabel->text(), "Schnellwertung [2]");
        EXPECT_EQ(sheets, 0);
        Lines();
        refuses = true;
    }
    QString lines;
    ASSERT_TRUE(Eventually([&] { return (lines += Lines()).contains("nicht gedruckt"); }));
    AnswerNextBox("Nein"); // the reader is online
    EXPECT_FALSE(Window->Close());
    AnswerNextBox("Ja");
    AnswerNextBox("Ja"); // prints first
    AnswerNextBox("OK"); // printing fails
    EXPECT_FALSE(Window->Close());
    EXPECT_EQ(Window->Tickets.Count(), 2);

    refuses = false;
    ASSERT_TRUE(Eventually([&] { return Window->Tickets.Count() == 0; }));
    EXPECT_EQ(sheets, 2);
}

TEST_F(Readout, ACardReadBeforeItsRunIsReportedAsSuch) {
    OpenQuietly();
    Station->Insert(SimCard("8000011 day=0"));
    ASSERT_TRUE(Eventually([&] { return Station->Confirmed == 1; }));
    Lines();
    Insert("11 31 32 33 @30");
    EXPECT_TRUE(Eventually([&] { return Verdict() == "OK 30:00"; }));
    EXPECT_THAT(Lines().toStdString(), HasSubstr("neu eingetragen"));
}

TEST_F(Readout, AResultWithManyMissingControlsIsAbbreviated) {
    TStoredCard card;
    card.NCKen = Wertung::Fehlstempel;
    for (int pNr = 5; pNr <= 24; ++pNr) card.Missing.Add(pNr, 100 + pNr, Zeit::Keine);
    TLastCardPanel panel;
    panel.Show(card, {}, {});
    EXPECT_EQ(panel.fld_Verdict->Caption(), "Fehlst:  5(105) 6(106) 7(107) ... [20]");
}

TEST_F(Readout, SplitTimesCountFromTheStartAndAlwaysIncludeTheFinish) {
    TChipSatz card(Wk.Daten());
    card.ReadFromSIKarte(Card("12 31 47 33 @60"));
    card.Sollposten = {31, 42, 33};
    const auto cells = [&](int start, int places) {
        card.SetStartZiel(start, Zeit::Keine);
        card.CheckCode();
        QStringList texts;
        for (const TSplitCell& cell : GetSplitCells(card, MMMSS, places)) {
            texts += cell.Posten + ' ' + cell.Zeit.simplified();
        }
        return texts.join(", ");
    };
    EXPECT_EQ(cells(RaceTime("30"), 9),
              "1(31) 21:00 21:00, 2(42) -----, 3(33) 23:00, Ziel 30:00 7:00, *47 27:00");
    EXPECT_EQ(cells(Zeit::Keine, 2), "1(31) 10:51:00, Ziel 11:00:00 7:00");
}

// --- The server ---

TEST(CardLine, OnlyCompleteCardsAreAccepted) {
    const auto card =
        ParseCardLine("card 12 check=9:58:00 day=0 31=10:05:10.5 32=- finish=10:30:01", false);
    ASSERT_TRUE(card);
    EXPECT_EQ(card->CheckStempel, (TStempelRec{0, -1, SimTime("9:58")}));
    EXPECT_THAT(card->Stempel, ElementsAre(TStempelRec{31, 0, SimTime("10:05:10.50")},
                                           TStempelRec{32, 0, Zeit::NotRecorded}));
    for (const char* line : {"", "card", "card 0", "karte 12", "card 12 31", "card 12 31=24:00:00",
                             "card 12 day=7", "card 12 ziel=10:00:00", "card 12 0=10:00:00"}) {
        EXPECT_FALSE(ParseCardLine(line, false)) << line;
    }
}

TEST_F(Readout, ServerAcceptsCardsOnlyWithItsPassword) {
    auto* const window = OpenQuietly<TQVZielChipReaderServerForm>(5040001);
    Click(window->btn_StartServer);
    EXPECT_EQ(Mark(window), "Eingabe fehlt");
    Press(window, "Geheim 7");

    QTcpServer otherServer;
    ASSERT_TRUE(otherServer.listen(QHostAddress::Any));
    const quint16 port = otherServer.serverPort();
    Click(window->fld_Port);
    Press(window, "Ctrl+A", QString::number(port));
    AnswerNextBox("OK");
    Click(window->btn_StartServer);
    otherServer.close();
    Click(window->btn_StartServer);
    Picture(window, "server");

    const QByteArray card = "card 8000011 31=10:21:00 32=10:22:00 33=10:23:00 finish=10:30:00\r\n";
    const auto answers = [&](const QByteArray& lines, const QByteArray& last) {
        QTcpSocket sender;
        sender.connectToHost(QHostAddress::LocalHost, port);
        sender.write(lines);
        QByteArray answer;
        Eventually([&] { return (answer += sender.readAll()).endsWith(last); });
        return answer.toStdString();
    };
    EXPECT_EQ(answers(card + card, "\n"), "ERROR password\n");
    EXPECT_EQ(answers("password Geheim\n" + card, "\n"), "ERROR password\n");
    EXPECT_EQ(Wk.Count("Chip"), 0);
    EXPECT_EQ(answers("password Geheim 7\ncard x\ncard x\n" + card, "11\n"),
              "OK\nERROR card\nERROR card\nOK 8000011\n");
    EXPECT_EQ(NewLines(window).filter("!!! Unlesbarer Chip von 127.0.0.1").size(), 1);
    EXPECT_EQ(Legs(A, 1), "30");

    const QString settings = window->GetReportIniDateiName();
    AnswerNextBox("Ja"); // the server is online
    window->close();
    Settle();
    QFile file(settings);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_FALSE(file.readAll().contains("Geheim"));
    EXPECT_EQ(Open<TQVZielChipReaderServerForm>()->fld_Passwort->text(), "Geheim 7");
}

// The server keeps at most 64 connections. A reader that has sent nothing for a long time may have
// disconnected without the server noticing.
TEST(CardServer, ANewReaderReplacesTheOneSilentForTheLongestTime) {
    TCardServer server;
    server.Start(0, "Geheim");
    std::list<QTcpSocket> readers;
    const auto connect = [&](const QByteArray& text) {
        QTcpSocket& reader = readers.emplace_back();
        reader.connectToHost(QHostAddress::LocalHost, static_cast<quint16>(server.Port()));
        reader.write(text);
        return Eventually([&] {
            return text.isEmpty() ? reader.state() == QAbstractSocket::ConnectedState
                                  : reader.peek(2) == "OK";
        });
    };
    const auto isGone = [&](int index) {
        return std::next(readers.begin(), index)->state() == QAbstractSocket::UnconnectedState;
    };
    for (int i = 0; i < 63; ++i) EXPECT_TRUE(connect("password Geheim\n"));
    EXPECT_TRUE(connect({})); // a stranger
    EXPECT_TRUE(connect("password Geheim\n"));
    EXPECT_TRUE(Eventually([&] { return isGone(63); }));
    EXPECT_FALSE(isGone(0));
    readers.front().write("card 1 31=10:00:00\n");
    EXPECT_TRUE(Eventually([&] { return server.Cards.size() == 1; }));
    EXPECT_TRUE(connect("password Geheim\n"));
    EXPECT_TRUE(Eventually([&] { return isGone(1); }));
    EXPECT_FALSE(isGone(0));
}
