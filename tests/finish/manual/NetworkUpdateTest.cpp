#include "finish/timing/log/FinishLog.h"
#include "finish/update/QVZielZeitnahmeNetzwerkUpdate.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "support/engine/FileCalls.h"
#include "support/finish/LogWindow.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

class NetworkUpdate : public LogWindowTest {
protected:
    NetworkUpdate() {
        AddRace(Wk, "H21 AnzL=2 Xtra2=true\nA - - StartNr=1\nB - - StartNr=2");
        for (int i = 1; i <= 4; ++i) Wk.Set("TeilnSt", i, {{"ChipNr", 500 + i}});
        Wk.Daten().CheckNotfallFinishLogDB(-1, Log);
    }

    void Take(int zeit, const TLogAssignment& assignment, const QDateTime& lesezeit = {},
              int flags = LogFlag::Device) {
        Log.Open();
        Log.Append();
        Log.FieldByName("ChipLesezeit").SetValue(lesezeit);
        TLogRow row{assignment};
        row.Zeit = zeit;
        row.ChipCnt = flags;
        row.WriteTo(Log);
        Log.Post();
        Log.Close();
    }
    void OpenWindow() { Window = Open<TQVZielZeitnahmeNetzwerkUpdateForm>(); }
    // Runs the import. Returns its report, and stores the caption of the last message box.
    QStringList Import() {
        InNextDialog([this](TZNForm* box) {
            Caption = box->windowTitle();
            Press(box, "Enter");
        });
        Click(Window->btn_Start);
        return NewLines(Window);
    }
    QString Stored() const {
        TKarteiTable log = Wk.Table("FinishLog");
        QStringList rows;
        for (log.Open(); !log.Eof(); log.Next()) {
            const TLogRow row = TLogRow::ReadFrom(log);
            rows += QString("%1/%2 %3 f%4")
                        .arg(row.StartNr)
                        .arg(row.LNr)
                        .arg(row.ChipNr)
                        .arg(row.FCode);
        }
        return rows.join(", ");
    }
    void Choose(const QString& file) {
        InNextDialog([file](TZNForm* form) {
            auto& dialog = dynamic_cast<TZNFileForm&>(*form);
            Click(dialog.fld_Dateiname);
            Press(&dialog, "Ctrl+A", file);
            Click(dialog.btn_OK);
        });
    }

    TKarteiTable Log;
    TQVZielZeitnahmeNetzwerkUpdateForm* Window = nullptr;
    QString Caption;
};

TEST_F(NetworkUpdate, ASecondImportAddsNothing) {
    Take(RaceTime("30") + 67, {.StartNr = 1, .LNr = 1});
    Take(RaceTime("31"), {.ChipNr = 503});
    Take(RaceTime("32"), {.ChipNr = 999});
    Take(RaceTime("32"), {.ChipNr = 999, .CodeNr = 21});
    Take(RaceTime("60"), {.StartNr = 1, .LNr = 2});
    Take(RaceTime("61"), {.StartNr = 2, .LNr = 200});
    Take(0, {.StartNr = 2, .LNr = 100});
    Take(RaceTime("62"), {.StartNr = 9, .LNr = 1});
    Take(RaceTime("63"), {});
    OpenWindow();
    EXPECT_EQ(Window->fld_Anz->Caption(), "9/9");
    Picture(Window, "NetworkUpdateList");

    QStringList lines = Import();
    Picture(Window, "NetworkUpdateProtocol");
    const QString stored = "1/1 501 f0, 2/1 503 f0, -1/-1 999 f4, -1/-1 999 f4, 1/200 502 f6, "
                           "2/200 -1 f6, 2/1 503 f2, 9/1 -1 f1, -1/-1 -1 f-1";
    EXPECT_EQ(Stored(), stored);
    EXPECT_EQ(Wk.Value("Teiln", 1, "Ziel1"), RaceTime("30")); // cut to seconds
    EXPECT_EQ(Legs(2, 2) + ' ' + StartOf(2, 2), "31 - 31");
    EXPECT_THAT(lines, Contains("Eingefuegt 10:30:00 1 1 501 A1 A 10:00:00 10:30:00"));
    EXPECT_THAT(lines, Contains("Eingefuegt 10:32:00 999 *** Chip nicht gefunden"));
    EXPECT_THAT(lines, Contains("Eingefuegt: 9"));
    EXPECT_EQ(Caption, "Log-Datei wurde eingelesen");

    Wk.Set("Teiln", 1, {{"Ziel1", RaceTime("29")}}); // corrected since
    lines = Import();
    EXPECT_EQ(Stored(), stored);
    EXPECT_EQ(Legs(1, 1), "29");
    EXPECT_THAT(lines, testing::IsSupersetOf({"Eingefuegt: 0", "Gefunden: 9"}));
    EXPECT_EQ(lines.filter("+++ Gefunden").size(), 9);
}

TEST_F(NetworkUpdate, LaterChangesAreKeptAndListed) {
    const QDateTime taken = QDateTime::currentDateTime().addSecs(-600);
    Take(RaceTime("30"), {.StartNr = 1, .LNr = 1}, taken);
    Take(RaceTime("31"), {.ChipNr = 503}, taken.addSecs(60));
    OpenWindow();
    Import();
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "30 31");

    TFinishLog log(Wk.Daten());
    log.Reload();
    log.UnassignOrDelete(*log.FindRow(2)); // the numbers of both times were wrong
    log.Assign(*log.FindRow(1), 2, 1);
    Wk.Set("Teiln", 1, {{"Ziel1", RaceTime("29")}}); // typed
    Take(RaceTime("32"), {.StartNr = 1, .LNr = 1}, taken.addSecs(120));
    OpenWindow();
    const QStringList lines = Import();
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "29 30");
    EXPECT_THAT(lines,
                testing::IsSupersetOf({"Eingefuegt: 0", "Gefunden: 2", "Inzwischen geaendert: 2",
                                       "Hat eine andere Zielzeit, die bleibt: 1"}));
    EXPECT_EQ(lines.filter("Eingefuegt").size(), 1);
}

TEST_F(NetworkUpdate, AMeasuredTimeReplacesAGuessFromACard) {
    const QDateTime taken = QDateTime::currentDateTime().addSecs(-600);
    const int punch = 10 * Zeit::Stunde + RaceTime("32") + 6 * Zeit::Sekunde;
    TFinishLog log(Wk.Daten());
    log.AppendFinishLog(
        {.Zeit = RaceTime("20"), .Flags = LogFlag::Device, .Lesezeit = taken.addSecs(-600)});
    TFinishLog::AssignTimeByCardPunch({501, 0, -1, punch});
    EXPECT_NE(Legs(1, 1), "-");
    TLogAssignment own{.StartNr = 1, .LNr = 1, .ChipNr = 501, .CodeNr = 10, .ChipStempel = punch};
    Take(RaceTime("32"), own, taken.addSecs(120), LogFlag::Device | LogFlag::Merged);
    OpenWindow();
    Import();
    EXPECT_EQ(Legs(1, 1), "32");
    EXPECT_EQ(Stored(), "-1/-1 -1 f-1, 1/1 501 f0");
}

// B1 also runs for another class in the afternoon. A1 and A2 share a card.
TEST_F(NetworkUpdate, ATimeOfASharedCardGoesToTheRunnerWhoWasOut) {
    Wk.Set("Kat", 1, {{"Xtra2", false}});
    Wk.Set("TeilnSt", 2, {{"ChipNr", 501}});
    AddRace(Wk, "M AnzL=1 StartZ1=180\nC - StartNr=3");
    Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "C1"), {{"ChipNr", 503}});
    Take(RaceTime("30"), {.ChipNr = 501});
    Take(RaceTime("60"), {.ChipNr = 501});
    Take(RaceTime("200"), {.ChipNr = 503});
    OpenWindow();
    Import();
    EXPECT_EQ(Legs(1, 2) + ", " + Legs(2, 2) + ", " + Legs(3, 1), "30 60, - -, 200");
}

TEST_F(NetworkUpdate, AGuessIsMarkedInTheProtocol) {
    Take(RaceTime("30"), {.ChipNr = 501}, {}, LogFlag::Device | LogFlag::Guessed);
    OpenWindow();
    EXPECT_THAT(Import(), Contains("Eingefuegt 10:30:00 1 1 501 A1 A 10:00:00 10:30:00 "
                                   "*** Nur vermutet: ist es seine Zeit?"));
}

TEST_F(NetworkUpdate, OnlySelectedTimesAreImportedInTheirOriginalOrder) {
    Wk.Set("Kat", 1, {{"Xtra2", false}});
    Take(RaceTime("30"), {.StartNr = 1, .LNr = 1});
    Take(RaceTime("31"), {.StartNr = 2, .LNr = 1});
    Take(RaceTime("60"), {.StartNr = 1, .LNr = 2});
    OpenWindow();
    TZNAuswahlView& view = *Window->tvReportAuswahl;
    view.Column("IdNr").SetSortOrder(soDescending);
    ClickAt(&view, view.RowRect(1).center());
    Import();
    EXPECT_EQ(Legs(1, 2) + ", " + Legs(2, 2), "30 60, - -");

    Click(Window->btn_Alles);
    Click(Window->btn_Alles);
    ShownBoxes();
    AnswerNextBox("OK");
    Click(Window->btn_Start);
    EXPECT_THAT(ShownBoxes(), ElementsAre("Keine Zeiten aus der Log-Datei ausgewaehlt"));
}

TEST_F(NetworkUpdate, TimesOfAnotherCompetitionAreNotSelectedAndReplaceNothing) {
    const QDateTime lastYear(QDate(2023, 10, 3), QTime(22, 59, 30));
    Wk.Set("Teiln", 1, {{"Ziel1", RaceTime("30")}});
    Take(RaceTime("58"), {.StartNr = 1, .LNr = 1}, lastYear);
    Take(RaceTime("59"), {.ChipNr = 503}, lastYear);
    Take(RaceTime("31"), {.StartNr = 2, .LNr = 1}, QDateTime::currentDateTime());
    OpenWindow();
    EXPECT_EQ(Window->fld_Anz->Caption(), "1/3");
    EXPECT_TRUE(Window->stf_Hint->Caption().contains("22:59:30"));
    Picture(Window, "NetworkUpdateOtherDay");
    Import();
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "30 31");

    Click(Window->btn_Alles);
    EXPECT_THAT(Import(), testing::IsSupersetOf({"Eingefuegt: 1", "Gefunden: 1"}));
    EXPECT_EQ(Legs(1, 1) + ' ' + Legs(2, 1), "30 31");
    EXPECT_EQ(Stored(), "2/1 503 f0, -1/-1 503 f4");
}

TEST_F(NetworkUpdate, AFailureIsReportedAndTheImportCanBeRepeated) {
    Take(RaceTime("30"), {.StartNr = 1, .LNr = 1});
    OpenWindow();
    {
        const TFileCalls disk([](const TFileCall& call) {
            return call.FileName.ends_with(".LCK") ? TFileCalls::Pass : TFileCalls::Fail;
        });
        AnswerNextBox("OK");
        const QStringList lines = Import();
        EXPECT_THAT(lines, testing::IsSupersetOf(
                               {"Eingefuegt: 0", "*** Log-Datei einlesen wurde abgebrochen"}));
        EXPECT_EQ(Caption, "Log-Datei einlesen wurde abgebrochen");
    }
    EXPECT_EQ(Stored() + Legs(1, 1), "-");
    Import();
    EXPECT_EQ(Legs(1, 1), "30");
}

TEST_F(NetworkUpdate, AnotherLogFileIsCheckedAndCanBeEmptied) {
    Take(RaceTime("30"), {.StartNr = 1, .LNr = 1});
    const QTemporaryDir stick;
    CreateFinishLogDB(stick.path(), "Ziel2");
    Log.SetDatabaseName(stick.path());
    Log.SetTableName("Ziel2");
    Take(RaceTime("31"), {.StartNr = 2, .LNr = 1});
    Take(RaceTime("32"), {});
    OpenWindow();
    const QString own = Window->fld_LogDateiName->text();

    Choose(Wk.Verz() + "/Teiln.DAT");
    AnswerNextBox("OK");
    Click(Window->fld_LogDateiName->RightButton());
    EXPECT_EQ(ShownBoxes().last(), "Das ist keine passende Log-Datei!");
    EXPECT_EQ(Window->fld_LogDateiName->text(), own);
    EXPECT_EQ(Window->fld_Anz->Caption(), "1/1");

    Choose(stick.filePath("Ziel2.DAT"));
    Click(Window->fld_LogDateiName->RightButton());
    EXPECT_EQ(Window->fld_Anz->Caption(), "2/2");

    Log.Open(); // timing still runs
    for (const char* answer : {"Ja", "OK", "OK"}) AnswerNextBox(answer);
    Click(Window->btn_ClearLogDatei);
    EXPECT_EQ(Window->fld_Anz->Caption(), "2/2");
    Log.Close();
    AnswerNextBox("Ja");
    ShownBoxes();
    Click(Window->btn_ClearLogDatei);
    EXPECT_TRUE(ShownBoxes().value(0).endsWith("2 Zeiten"));
    EXPECT_EQ(Window->fld_Anz->Caption(), "0/0");
}

} // namespace
