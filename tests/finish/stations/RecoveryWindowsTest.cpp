/*
 * Drives the windows that bring card readouts back into the results, against simulated stations,
 * real log tables and forced disk failures. One window reads the memory of a connected reader, the
 * other opens log files. In both, the cards first appear in a list, and a click on btn_Start
 * enters the selected ones. The fixtures build on each other: the base cleans the report lines,
 * the next level opens the reader's dialog, and the lowest ones prepare the competition and the
 * device. Answers to message boxes have to be queued before the click that raises the box.
 */
#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardQueue.h"
#include "finish/checks/BatchCorrections.h"
#include "finish/recovery/QVZielBackupCS.h"
#include "finish/recovery/QVZielLogDateien.h"
#include "finish/stations/OLChipDazeStationenAuslesenDlg.h"
#include "finish/stations/OLChipSIStationenAuslesenDlg.h"
#include "framework/basics/MomentText.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "framework/tabledb/DBTables.h"
#include "support/engine/FileCalls.h"
#include "support/finish/Relay.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

class Recovery : public RelayTest {
protected:
    // Returns the lines without times of day and style marks.
    QStringList Lines(const TBaseReportForm* window) {
        // Three places can hold a time: the start of a line, the rest after "Beginn" or "Ende",
        // and the end of a line. So "Backup-Speicher auslesen Beginn: 10:15" becomes
        // "Backup-Speicher auslesen Beginn". The dot before AM or PM accepts whatever separator
        // the locale uses.
        static const QRegularExpression clock(
            R"(^\d+:\d\d(:\d\d)?(.[AP]M)? |(?<=Beginn|Ende): .*| \d+:\d\d(:\d\d)?(.[AP]M)?$)");
        static const QRegularExpression style("^[\\x01\\x02]+ ?");
        // Style marks have to go first, because the clock pattern is anchored to the start of the
        // line and would miss a time behind a mark.
        return NewLines(window).replaceInStrings(style, "").replaceInStrings(clock, "");
    }
};

// --- The memory of a reader ---

class ReaderBackup : public Recovery {
protected:
    // Opens the backup window and, through its button, the dialog for the configured reader. The
    // settings must therefore be written before this call.
    template <class Dialog>
    Dialog* OpenDialog() {
        Window = Open<TQVZielBackupCSForm>();
        Click(Window->btn_ReadBackup);
        Settle();
        // The cast to a reference throws if the settings led to another dialog, so a test stops
        // here instead of using a wrong pointer.
        return &dynamic_cast<Dialog&>(Window->LeseForm->Form());
    }
    // Gives the number of selected cards and the number of listed ones, so "1/2" means that one of
    // two cards isn't selected.
    QString Listed() const { return Window->fld_Anz->Caption(); }

    // Becomes null by itself when the window is deleted.
    QPointer<TQVZielBackupCSForm> Window;
};

// Opens the dialog in its constructor, so that tests start with an empty station and a window
// ready to read.
class SIBackup : public ReaderBackup {
protected:
    SIBackup() {
        const QDate today = QDate::currentDate();
        // Going back by the number of the weekday leads to Sunday, for example three days on a
        // Wednesday.
        Wk.Daten().NzDatum = today.addDays(-WochenTag(today)).startOfDay(); // last Sunday
        Wk.Daten().WriteWKCfg(0);
        Dialog = OpenDialog<TOLChipSIStationenAuslesenForm>();
    }

    // Runs one whole readout and returns the lines it added to the window behind the dialog.
    // Repeated calls read the same memory again.
    QStringList Read() {
        Click(Dialog->btn_OK);
        return Lines(Window);
    }
    QString Status() const { return Dialog->pb_Status->StatusText(); }
    // Twenty cards make the readout long enough to be interrupted in the middle.
    void FillStation() {
        for (int i = 0; i < 20; ++i) Station.StoreCard(Card("11 31 32 33 @30"));
    }
    // Runs `action` at the station's count-th request.
    void AfterQuestions(int count, std::function<void()> action) {
        // The former handler is copied into the lambda before the assignment replaces it. The
        // action runs just before the station answers that request. The counter then falls below
        // zero, so later readouts aren't disturbed.
        Station.Port.OnData = [=, answer = Station.Port.OnData](const QByteArray& bytes) mutable {
            if (--count == 0) action();
            answer(bytes);
        };
    }

    // As a member it exists before the constructor's body opens the dialog.
    TSimStation Station;
    TOLChipSIStationenAuslesenForm* Dialog;
};

TEST_F(SIBackup, CardsAreListedAndStored) {
    EXPECT_FALSE(Window->btn_Start->isEnabled());
    EXPECT_FALSE(Window->ReportGrid->fld_Text->isVisible());
    EXPECT_THAT(Read(), Contains("Anzahl verarbeitete Chips: 0 Ungueltige Chips: 0"));
    // A block of 128 equal bytes is no card. It counts as read but invalid, which gives 3 read, 2
    // processed and 1 invalid below.
    Station.Store(QByteArray(128, 'x'));
    for (const char* card : {"11 31 32 33 @30", "99 31 @40"}) Station.StoreCard(Card(card));
    const QStringList lines = Read();
    EXPECT_EQ(lines.first(), "Backup-Speicher auslesen Beginn");
    EXPECT_THAT(lines.last(3), ElementsAre("Anzahl gelesene Chips: 3 Ungueltige Chips: 0",
                                           "Anzahl verarbeitete Chips: 2 Ungueltige Chips: 1",
                                           "Backup-Speicher auslesen Ende"));
    EXPECT_EQ(Status(), "Anzahl verarbeitete Chips: 2 / Fehlerhafte Chips: 1");
    // The joined text also proves that runner 1 has no card yet: reading fills the list, and
    // btn_Start enters the cards.
    EXPECT_EQ(Listed() + CardOf(1), "2/2");
    Click(Dialog->btn_Cancel);
    EXPECT_FALSE(Dialog->isVisible());

    Click(Window->fld_ChipUnbIgnorieren);
    Click(Window->btn_Start);
    EXPECT_THAT(Lines(Window),
                IsSupersetOf({"8000011 1 1 A1 A H21 10:00:00 10:30:00 30:00 neu eingetragen",
                              "8000099 !!! Eigentuemer nicht gefunden", "Chips eintragen Ende"}));
    // The finish of leg 1 at minute 30 is also the start of leg 2.
    EXPECT_EQ(CardOf(1) + ' ' + StartOf(A, 2), "8000011: 31 32 33 30");

    Click(Window->btn_ClearLogDatei);
    // Clearing empties the list but leaves its file on the disk. The file goes when the window is
    // closed.
    EXPECT_EQ(Listed(), "0/0");
    const QDir logs(Wk.Daten().GetAktLogVerz());
    EXPECT_FALSE(logs.entryList({"*_ChipLog.DAT"}).isEmpty());
    Window->Close();
    Settle();
    EXPECT_THAT(logs.entryList({"*_ChipLog.*"}), ElementsAre());
}

// The card log keeps the runs after the station's memory is erased.
TEST_F(SIBackup, StoredCardsAreLoggedOnce) {
    // Sends card 11 through the normal readout first, so that it is already logged when the
    // station's memory delivers it again.
    TCardQueue readout(Wk.Daten());
    std::vector cards{Card("11 31 32 33 @30")};
    ASSERT_TRUE(readout.MoveToLogAndQueue(cards));
    readout.StoreWaitingCards(false);
    readout.StoreWaitingCards(true);
    for (const char* card : {"11 31 32 33 @30", "21 31 32 33 @32", "99 31 @40"}) {
        Station.StoreCard(Card(card));
    }
    Click(Window->fld_ChipUnbIgnorieren);
    // The second round finds all three cards logged and must not add entries.
    for (int time = 0; time < 2; ++time) {
        Read();
        Click(Window->btn_Start);
    }
    // Each entry shows the card and the runner's number. Teams have three legs, so card 21 belongs
    // to runner 4. Card 99 has no owner and gets -1.
    EXPECT_EQ(LogEntries(), "8000011>1 8000021>4 8000099>-1");
}

TEST_F(SIBackup, ADamagedCardLogDelaysNoCard) {
    Station.StoreCard(Card("11 31 32 33 @30"));
    Read();
    {
        // Hits files whose names begin with "ChipLog." and spares the window's own list, whose
        // name has a prefix. The inner block ends the failures before the log is examined.
        const TFileCalls disk([](const TFileCall& call) {
            return call.FileName.starts_with("ChipLog.") ? TFileCalls::Fail : TFileCalls::Pass;
        });
        Click(Window->btn_Start);
    }
    // The run counts with 30 minutes although the log couldn't be written.
    EXPECT_EQ(LogEntries(true) + ' ' + Legs(A, 1), "8000011>-1 30");
}

// Cards of type 5 store 12-hour times without a date. The station may be read days later.
TEST_F(SIBackup, ACard5OfAnEarlierDayKeepsItsHalfOfTheDay) {
    // The short card number needs an owner, or the run would reach nobody.
    Wk.Set("TeilnSt", 1, {{"ChipNr", 4711}});
    Station.StoreCard(SimCard("4711 31=10:21 32=10:22 33=10:23 finish=10:53"));
    Read();
    Click(Window->btn_Start);
    // The start is at 10:00, so 10:53 gives 53 minutes. Taken as 22:53, the finish would give 773.
    EXPECT_EQ(Legs(A, 1), "53");
}

// Once the station is erased, the list holds the last copy of cards that haven't been entered.
// Closing the window and clearing the list must both ask first.
TEST_F(SIBackup, DiscardingCardsOfAnErasedMemoryNeedsAnAnswer) {
    Station.StoreCard(Card("11 31 32 33 @30"));
    Read();
    AnswerNextBox("Ja");
    Click(Dialog->btn_Erase);
    Click(Dialog->btn_Cancel);
    // Takes away the boxes shown so far, so that the count below covers just the two refused
    // questions.
    ShownBoxes();

    AnswerNextBox("Nein");
    ASSERT_FALSE(Window->Close());
    AnswerNextBox("Nein");
    Click(Window->btn_ClearLogDatei);
    EXPECT_EQ(ShownBoxes().size(), 2);
    EXPECT_EQ(Listed(), "1/1");

    // After the cards are entered nothing can be lost, and the window closes without a question.
    Click(Window->btn_Start);
    EXPECT_EQ(CardOf(1), "8000011: 31 32 33");
    EXPECT_TRUE(Window->Close());
}

// Entering some of the cards isn't enough: the question has to come until the last listed card has
// been entered.
TEST_F(SIBackup, DiscardingUnselectedCardsNeedsAnAnswer) {
    for (const char* card : {"11 31 32 33 @30", "21 31 32 33 @32"}) Station.StoreCard(Card(card));
    Read();
    AnswerNextBox("Ja");
    Click(Dialog->btn_Erase);
    Click(Dialog->btn_Cancel);
    const auto enterOnly = [this](int row) {
        Window->tvReportAuswahl->ClearSelection();
        Window->tvReportAuswahl->SetSelected(Window->tvReportAuswahl->RecordAt(row), true);
        Click(Window->btn_Start);
    };
    enterOnly(0);
    AnswerNextBox("Nein");
    ASSERT_FALSE(Window->Close());
    enterOnly(1);
    EXPECT_EQ(CardOf(1) + ", " + CardOf(4), "8000011: 31 32 33, 8000021: 31 32 33");
    EXPECT_TRUE(Window->Close());
}

TEST_F(SIBackup, CardsOfAnotherDayAreNamedAndNotSelected) {
    // Cards store a weekday but no date. Four days back is another weekday and still within a
    // week, so the date can be worked out.
    const QDate today = QDate::currentDate(), former = today.addDays(-4);
    Wk.Daten().NzDatum = today.startOfDay();
    Wk.Daten().WriteWKCfg(0);
    const QString run = " 31=10:21 32=10:22 33=10:23 finish=10:32";
    Station.StoreCard(SimCard(QString("8000011 day=%1").arg(WochenTag(former)) + run));
    Station.StoreCard(SimCard("8000021" + run));
    Read();
    EXPECT_EQ(Listed(), "1/2");
    // The hint has to name the full date and the finish time of the card that isn't selected.
    EXPECT_THAT(Window->stf_Hint->Caption().toStdString(),
                testing::HasSubstr(MomentText({former, QTime(10, 32)}).toStdString()));
    Click(Window->btn_Start);
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "- 32");
}

TEST_F(SIBackup, AMemoryThatHasWrappedRoundIsReadOnce) {
    // The second card no longer fits behind the first one, so writing continues at the start of
    // the memory. The assertion below makes sure that this happened.
    Station.BackupPointer = SIBackupEnd - 128;
    for (const char* card : {"11 31 32 33 @30", "21 31 32 33 @32"}) Station.StoreCard(Card(card));
    ASSERT_TRUE(Station.IsOverflow);
    Read();
    // Neither card may be lost or listed twice, though the memory is read across its end.
    EXPECT_EQ(Listed(), "2/2");
}

TEST_F(SIBackup, AStoppedReadoutStoresNothing) {
    FillStation();
    // At the eighth request the readout is under way, and neither the window nor the dialog may
    // close.
    AfterQuestions(8, [this] {
        EXPECT_FALSE(Window->Close());
        EXPECT_FALSE(Dialog->Close());
        Dialog->btn_Stop->Click(); // a real click would wait for the end of the block
    });
    EXPECT_THAT(Read(), ElementsAre("Backup-Speicher auslesen Beginn", "+++ Aktion abgebrochen"));
    // The cards received before the stop must not appear in the list.
    EXPECT_EQ(Status() + Listed(), "Abgebrochen0/0");
    // The same station can be read again at once, and all 20 equal cards are listed.
    Read();
    EXPECT_EQ(Listed(), "20/20");
}

TEST_F(SIBackup, APulledPlugIsReportedOnceAndStoresNothing) {
    FillStation();
    // The unplugging is posted, so that the port doesn't vanish inside its own data handler.
    AfterQuestions(8, [this] { PostCall(&Main, [this] { Station.Port.Unplug(); }); });
    AnswerNextBox("OK");
    EXPECT_THAT(Read(), ElementsAre("Backup-Speicher auslesen Beginn", "ttySI0: nicht bereit",
                                    "+++ Aktion abgebrochen"));
    EXPECT_EQ(Listed(), "0/0");
    // Empties the record of boxes, so that the next readout is seen to show exactly one.
    ShownBoxes();
    AnswerNextBox("OK");
    Read();
    EXPECT_THAT(ShownBoxes(), ElementsAre("Kein Chip-Geraet angeschlossen"));
}

TEST_F(SIBackup, ASilentOrWrongStationIsNotRead) {
    Station.IsSilent = true;
    AnswerNextBox("OK");
    // A silent station fails before the "Beginn" line. One in the wrong mode does answer, so its
    // readout begins and is then aborted.
    EXPECT_THAT(Read(), ElementsAre("ttySI0: nicht bereit", "+++ Aktion abgebrochen"));
    Station.IsSilent = false;
    Station.Mode = SIMode::Posten;
    AnswerNextBox("OK");
    EXPECT_THAT(Read(), ElementsAre("Backup-Speicher auslesen Beginn", "+++ Aktion abgebrochen"));
    EXPECT_EQ(ShownBoxes().last(), "Diese Station kann hier nicht ausgelesen werden.");
}

TEST_F(SIBackup, CardsThatCannotBeWrittenAreMarkedAsFaulty) {
    Station.StoreCard(Card("11 31 32 33 @30"));
    {
        // Makes the file behind the window's list fail, so the card is read from the station but
        // can't be kept.
        const TFileCalls disk([](const TFileCall& call) {
            const bool isLog = call.FileName.find("_ChipLog") != std::string::npos;
            return isLog ? TFileCalls::Fail : TFileCalls::Pass;
        });
        AnswerNextBox("OK"); // the list can't be read, either
        AnswerNextBox("OK");
        EXPECT_THAT(Read(), Contains("Anzahl verarbeitete Chips: 0 Ungueltige Chips: 1"));
        EXPECT_TRUE(ShownBoxes().last().startsWith("Nicht alle Chips"));
    }
    // Reading doesn't change the station's memory, so the card can be fetched again once the disk
    // works.
    EXPECT_THAT(Read(), Contains("Anzahl verarbeitete Chips: 1 Ungueltige Chips: 0"));
    EXPECT_EQ(Listed(), "1/1");
}

TEST_F(SIBackup, ClockAndMemoryCanBeMaintained) {
    FillStation();
    Station.ClockAhead = 60000;
    Click(Dialog->gb_Wartung->btn_CheckTime);
    EXPECT_EQ(Status(), "Fehler");
    Click(Dialog->gb_Wartung->btn_SetTime);
    EXPECT_LT(std::abs(Station.ClockAhead), 30000);
    AnswerNextBox("Nein");
    Click(Dialog->btn_Erase);
    // The pointer has moved past the start because the memory holds cards, and a refused question
    // must leave it there.
    EXPECT_GT(Station.BackupPointer, SIBackupStart);
    AnswerNextBox("Ja");
    Click(Dialog->btn_Erase);
    EXPECT_EQ(Station.BackupPointer, SIBackupStart);
    Click(Dialog->btn_TurnOff);
    EXPECT_TRUE(Station.IsOff);
    // Checking, setting and the confirmed erasing leave one line each. The refused erasing and the
    // switching off leave none.
    const QStringList lines = Lines(Window);
    ASSERT_EQ(lines.size(), 3);
    EXPECT_TRUE(lines[0].startsWith("*** Zeit geprueft: Fehler SI-Station "));
    EXPECT_TRUE(lines[1].startsWith("*** Zeit gesetzt: "));
    EXPECT_TRUE(lines[2].startsWith("*** Backup-Speicher geloescht"));
}

// Unlike SIBackup it doesn't open the dialog, because each test first chooses the reader and plugs
// in a unit.
class DazeBackup : public ReaderBackup {
protected:
    DazeBackup() {
        Wk.Daten().ChipSystem = TChipSystem::Daze;
        Wk.Daten().WriteWKCfg(0);
    }
    // The application's settings outlive a test. This restores the former reader at the end, even
    // if the test itself sets another one.
    const QScopedValueRollback<int> Reader{AppCfg().dazeLeseGeraet, DazeTyp::MTR};
};

TEST_F(DazeBackup, AnMTRIsReadAndFailuresAreReported) {
    TSimDaze unit;
    for (const char* card : {"11 31 32 33 @30", "21 31 32 33 @32"}) unit.Insert(Card(card));
    auto* const dialog = OpenDialog<TOLChipDazeStationenAuslesenForm>();
    Click(dialog->btn_OK);
    Picture(dialog, "DazeBackup");
    EXPECT_THAT(Lines(Window), Contains("Anzahl verarbeitete Chips: 2 Ungueltige Chips: 0"));
    Click(Window->btn_Start);
    EXPECT_EQ(Legs(A, 1) + Legs(B, 1), "3032");
    // Drops the lines of the import, because the comparison below expects exactly those of the
    // second readout.
    Lines(Window);

    // Passes all requests on except the one for the backup, which stays unanswered while the unit
    // is unplugged.
    unit.Port.OnData = [&, answer = unit.Port.OnData](const QByteArray& bytes) {
        if (bytes != EncodeDazeCommand({TDazeCommand::Backup})) return answer(bytes);
        PostCall(&Main, [&] { unit.Port.Unplug(); });
    };
    AnswerNextBox("OK");
    Click(dialog->btn_OK);
    EXPECT_THAT(Lines(Window), ElementsAre("Backup-Speicher auslesen Beginn",
                                           "ttyDaze0: nicht bereit", "+++ Aktion abgebrochen"));
    // A failed readout keeps the cards listed by the one before.
    EXPECT_EQ(Listed(), "2/2");
}

TEST_F(DazeBackup, OnlyReadersOfDazetagsAreRead) {
    // Must be set before the dialog is opened, since the reader's type decides which dialog
    // appears.
    AppCfg().dazeLeseGeraet = DazeTyp::Dazetag;
    TSimDaze unit("ETS");
    unit.Insert(Card("11 31 32 33 @30"));
    auto* const dialog = OpenDialog<TOLChipDazetagStationenAuslesenForm>();
    AnswerNextBox("OK");
    Click(dialog->btn_OK);
    EXPECT_THAT(ShownBoxes(), ElementsAre("Hier koennen nur ECU oder MTR5 verwendet werden!"));
    EXPECT_EQ(Listed(), "0/0");
    // The type is checked at each readout, so the dialog that is already open accepts the unit
    // now.
    unit.Status.Typ = "ECU";
    Click(dialog->btn_OK);
    EXPECT_EQ(Listed(), "1/1");
}

// --- Log files ---

class LogFiles : public Recovery {
protected:
    // Appends one card as if it had been read `daysAgo` days before. The table is closed after
    // each card, so the window can open it later.
    void Log(TKarteiTable& log, const QString& text, int idNr, int daysAgo = 0) {
        TChipSatz card = ToChipSatz(Wk.Daten(), Card(text));
        card.LeseZeit = card.LeseZeit.addDays(-daysAgo);
        card.IdNr = idNr;
        log.Open();
        card.WriteToDB(log, true);
        log.Close();
    }
    QStringList Import() {
        AnswerNextBox("OK");
        Click(Window->btn_Start);
        return Lines(Window);
    }
    // Prepares the answer to the file dialog before the click that opens it. A refused file raises
    // one more box.
    void Choose(const QString& file, bool isRefused = false) {
        InNextDialog([file](TZNForm* form) {
            auto& dialog = dynamic_cast<TZNFileForm&>(*form);
            Click(dialog.fld_Dateiname);
            Press(&dialog, "Ctrl+A", file);
            Click(dialog.btn_OK);
        });
        if (isRefused) AnswerNextBox("OK");
        Click(Window->fld_LogDateiName->RightButton());
    }

    // Stays null until a test opens the window, which it does after writing its logs.
    TQVZielLogDateienForm* Window = nullptr;
};

TEST_F(LogFiles, TheCardLogAndTheEmergencyLogCanBeImported) {
    // Runner 3 runs with the card of runner 1, so the second run of card 11 belongs to leg 3.
    Wk.Set("TeilnSt", 3, {{"ChipNr", 8000011}});
    TKarteiTable log;
    Wk.Daten().CheckChipLogDB(0, log);
    Log(log, "11 31 32 33 @30", LogIdNr::Waiting);
    Log(log, "11 31 32 33 @90", LogIdNr::Waiting);
    // Nobody owns card 55. It reaches runner 4 through the number stored in the log.
    Log(log, "55 31 32 33 @32", 4);
    Wk.Daten().CheckNotfallChipLogDB(0, log);
    Log(log, "12 31 42 33 @60", LogIdNr::Notfall);
    Window = Open<TQVZielLogDateienForm>();
    // Turns the list round. The runs with card 11 must still go to legs 1 and 3 in the order of
    // their times.
    Window->tvReportAuswahl->Column("RecordIdNr").SetSortOrder(soDescending);
    EXPECT_THAT(Import(), Contains("+++++ Chip wurde mehrfach verwendet innerhalb der Staffel"));
    EXPECT_EQ(Legs(A, 3) + ", " + Legs(B, 1), "30 - 90, 32");

    // From now on cards that are already present are reported and not replaced.
    Click(Window->fld_InsertOnly);
    EXPECT_THAT(Import(), Contains("8000055 2 1 B1 B H21 10:00:00 10:32:00 32:00 !!! Chip ist "
                                   "schon vorhanden"));
    Click(Window->miOpenNotfallDatei);
    EXPECT_EQ(Window->fld_Anz->Caption(), "1/1");
    EXPECT_THAT(Import(), Contains("Beachten Sie:"));
    // The card from the emergency log fills the gap at leg 2 and leaves the other legs alone.
    EXPECT_EQ(Legs(A, 3), "30 60 90");
}

TEST_F(LogFiles, OfficialsDecisionsAreKeptWhenTheWholeLogIsImported) {
    TKarteiTable log;
    Wk.Daten().CheckChipLogDB(0, log);
    Log(log, "11 31 33 @30", 1);
    Log(log, "21 31 32 33 @32", 4);
    Log(log, "22 31 42 33 @60", 5);
    Window = Open<TQVZielLogDateienForm>();
    Import();
    {
        TCardTables db(Wk.Daten());
        db.Refresh();
        // Runner 1 lacks control 32 and gets it credited. Runner 5 gets a finish at minute 61,
        // while the log still says 60.
        CreditControlForRunners(db, std::vector{1}, 32);
        CorrectCardAndGetRunnerIdNr(db, *db.LocateAndLoadCard(5), {.Ziel = RaceTime("61")});
    }
    Wk.Set("Teiln", B, {{"NCKen1", 4}});
    Import();
    // The classification 4 set by hand and the corrected 61 survive the second import.
    EXPECT_EQ(Legs(A, 1) + ", " + Legs(B, 2), "30, 32/4 61");
    EXPECT_EQ(CardOf(1), "8000011: 31 32 33");
}

TEST_F(LogFiles, CardsOfAnotherCompetitionAreNotSelectedAndReplaceNothing) {
    // Team B already has a finish at 32, which the card of 58 from thirty days ago must not
    // replace.
    Wk.Set("Teiln", B, {{"Ziel1", RaceTime("32")}});
    TKarteiTable log;
    Wk.Daten().CheckNotfallChipLogDB(0, log);
    Log(log, "21 31 32 33 @58", LogIdNr::Notfall, 30);
    Log(log, "12 31 42 33 @60", 1, 30); // runner 1 was another person then
    Log(log, "11 31 32 33 @30", LogIdNr::Notfall);
    Window = Open<TQVZielLogDateienForm>();
    Click(Window->miOpenNotfallDatei);
    EXPECT_EQ(Window->fld_Anz->Caption(), "1/3");
    Import();
    EXPECT_EQ(Legs(A, 1) + ' ' + Legs(B, 1), "30 32");

    // Selects the old cards too. Card 12 now goes to its present owner, runner 2, and not to the
    // logged runner 1.
    Click(Window->btn_Alles);
    EXPECT_THAT(Import().filter("Von einem anderen Tag").size(), 1);
    EXPECT_EQ(Legs(A, 2) + ", " + Legs(B, 1), "30 60, 32");
}

TEST_F(LogFiles, AFileOfAnyVersionIsAcceptedIfItIsACardLog) {
    const QTemporaryDir stick;
    CreateChipLogDB(stick.path(), "Ziel2");
    TKarteiTable log(stick.path(), "Ziel2");
    Log(log, "11 31 32 33 @30", 1);
    Window = Open<TQVZielLogDateienForm>();
    // Both are valid tables of the competition but no card logs, so opening them successfully
    // isn't enough.
    for (const char* table : {"Teiln", "Chip"}) {
        Choose(Wk.Verz() + '/' + table + ".DAT", true);
        EXPECT_EQ(ShownBoxes().last(), "Das ist keine passende Log-Datei!");
    }

    log.Open(); // the readout has opened the log
    Choose(stick.filePath("Ziel2.DAT"));
    EXPECT_EQ(Window->fld_Anz->Caption(), "1/1");
    for (const char* answer : {"Ja", "OK", "OK"}) AnswerNextBox(answer);
    Click(Window->btn_ClearLogDatei);
    // The log is still open elsewhere, so clearing must leave its record in place even though the
    // question was answered with "Ja".
    EXPECT_EQ(log.RecordCount(), 1);

    // Builds a log without the field TbNr, to show that a file with fewer fields can still be
    // imported.
    TKarteiTable old(stick.path(), "Alt");
    for (int i = 0; i < log.FieldCount(); ++i) {
        const TField& field = log.Fields(i);
        if (field.FieldName() != "TbNr") old.FieldDefs().Add(field.FieldName(), field.DataType());
    }
    old.CreateTable();
    old.Open();
    old.Append();
    CopyRecordFields(log, old);
    old.Post();
    old.Close();
    Choose(stick.filePath("Alt.DAT"));
    EXPECT_TRUE(Window->fld_LogDateiName->text().endsWith("Alt.DAT"));
    Import();
    EXPECT_EQ(CardOf(1), "8000011: 31 32 33");
}

} // namespace
