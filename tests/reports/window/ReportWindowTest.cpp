/*
 * Runs the sample report's window as a user does, with clicks and keys, and compares the lines,
 * captions and message boxes that result. Tests reach into a run through the static hooks of
 * TSampleReportForm: OnInit acts while a window is being set up, so it is assigned before Open,
 * and OnWrite is called while records are written, where it can throw or change data. Settings and
 * layouts pass through files, so tests close, edit and open again to see what is restored.
 * AnswerNextBox precedes the step that opens a box.
 */
#include "base/Abort.h"
#include "framework/work/BaseWork.h"
#include "reports/window/MailItems.h"
#include "reports/window/SampleReport.h"
#include "tables/memory/MemTable.h"

namespace {

// A work window on the same table as the report's selection, in which a test can leave input
// unsaved.
class TClassesForm : public TBaseWorkForm {
public:
    explicit TClassesForm(QWidget* owner) : TBaseWorkForm(owner, "ClassesForm") {
        setWindowTitle("Meldungen");
        WorkDB.SetTableName("Kat");
        tvWorkGridDB->AddColumns({{"KatKurz", "Kurz", 100}});
    }

protected:
    void InitForm() override {
        TBaseWorkForm::InitForm();
        HelpContext = 9990;
        UseAutoIncIdNr = true;
    }
};

} // namespace

class ReportWindow : public ReportTest {};

// --- Building ---

TEST_F(ReportWindow, ListsOnlyTheSelectedClasses) {
    Open();
    EXPECT_EQ(Lines(), "H21 D21 H40");
    EXPECT_EQ(window->fld_Anz->Caption(), "3/3");

    // All classes are selected at first and rows count from 0, so this click takes D21 out.
    ClickRow(1);
    Press(window, "F5");
    EXPECT_EQ(Lines(), "H21 H40");
    EXPECT_EQ(window->fld_Anz->Caption(), "2/3");
    EXPECT_EQ(window->spAuswahl->Caption(), "Auswahl  2/3");

    // The button selects all if a part is selected. Pressed again with all selected, it selects
    // none.
    Click(window->btn_Alles);
    EXPECT_EQ(window->fld_Anz->Caption(), "3/3");
    Click(window->btn_Alles);
    // With nothing selected, the report consists of this hint instead of being blank.
    Click(window->miRefresh);
    EXPECT_EQ(Lines(), "Diese Liste ist leer.");

    WK.Add("Kat", {{"KatKurz", "D40"}});
    Click(window->btn_RefreshAuswahl);
    // Nothing was selected, so the new class isn't either.
    EXPECT_EQ(window->fld_Anz->Caption(), "0/4");
    Click(window->btn_Alles);
    WK.Add("Kat", {{"KatKurz", "H60"}});
    Click(window->btn_RefreshAuswahl); // if all were selected, new classes are, too
    EXPECT_EQ(window->fld_Anz->Caption(), "5/5");
}

TEST_F(ReportWindow, ReadsTheClassesAgainEachTime) {
    Open();
    WK.Set("Kat", WK.Find("Kat", "KatKurz", "D21"), {{"KatKurz", "D20"}});
    Press(window, "F5");
    EXPECT_EQ(Lines(), "H21 D20 H40");

    // New classes are added only if all were selected.
    WK.Add("Kat", {{"KatKurz", "D40"}});
    // All classes are still selected, so D40 joins the list without a click.
    EXPECT_TRUE(window->RefreshUnattended(std::chrono::milliseconds(100)));
    EXPECT_EQ(Lines(), "H21 D20 H40 D40");
    // Takes H21 out. The selection is now a part, so H60 has to stay out of the next report.
    ClickRow(0);
    WK.Add("Kat", {{"KatKurz", "H60"}});
    Press(window, "F5");
    EXPECT_EQ(Lines(), "D20 H40 D40");
}

TEST_F(ReportWindow, TheStatusLineNamesAWindowWithUnsavedInput) {
    Open();
    const TFormPtr work(CreateForm<TClassesForm>(&Main));
    work->show();
    SendMsg(work.get(), TAfterVisibleMsg());
    // The hint is looked up after a refresh of the report, because the refresh is what updates the
    // status line. A hidden line gives an empty text.
    const auto hintAfter = [&](const char* key) {
        Press(work.get(), key);
        Press(window, "F5");
        return window->ReportStatusLine->isVisible() ? window->stf_Hint->Caption() : QString();
    };
    EXPECT_EQ(hintAfter("Ins"), ""); // nothing was typed
    // The new class isn't saved yet: the hint names the window, and the list still lacks H99.
    EXPECT_TRUE(hintAfter("H99").contains("\"Meldungen\""));
    EXPECT_EQ(Lines(), "H21 D21 H40");
    // Enter saves the record. The hint disappears and the next refresh finds the class.
    EXPECT_EQ(hintAfter("Enter"), "");
    EXPECT_EQ(Lines(), "H21 D21 H40 H99");
}

// Users select a club and press "PDF" immediately.
TEST_F(ReportWindow, EveryOutputUsesTheCurrentSelection) {
    TSampleReportForm::OnInit = [](TSampleReportForm& form) { DefineEMailMenu(form, 1); };
    QStringList written;
    const auto write = [&](TBaseReportForm&) { written += Lines(); };
    // Replaces each output by one that notes the lines at the moment it is called. The loop needs
    // the values of TReportOutput to run without a gap from 0 to roEditLabelLayout.
    for (int output = 0; output <= roEditLabelLayout; ++output) {
        SetReportOutput(static_cast<TReportOutput>(output), write);
    }
    Open();
    const TSampleReportForm& form = *window;
    for (QWidget* item :
         std::initializer_list<QWidget*>{form.miDrucker, form.miPdf, form.miLabel, form.miLabelPdf,
                                         form.miPublish, form.miExport}) {
        // Each click toggles D21, so the expected lists alternate between the part and all
        // classes. An output that used the old list would break the pattern.
        ClickRow(1);
        Click(item);
    }
    ClickRow(1);
    // The two e-mail items together add one entry to the six above, which makes seven.
    Click(form.miSendEMails);
    Click(form.miSendEMailsPDF);
    const QString all = "H21 D21 H40", chosen = "H21 H40";
    EXPECT_EQ(written, (QStringList{chosen, all, chosen, all, chosen, all, chosen}));

    // If refreshing fails, the old list mustn't be output.
    TSampleReportForm::OnWrite = [](TSampleReportForm&) { Abort(); };
    ClickRow(1);
    Click(form.miPdf);
    EXPECT_EQ(written.size(), 7);
    // The noting outputs refer to local variables of this test, so they are removed before it
    // ends.
    for (int output = 0; output <= roEditLabelLayout; ++output) {
        SetReportOutput(static_cast<TReportOutput>(output), {});
    }
}

// Results may change while the list is open, and the user must not lose his position.
TEST_F(ReportWindow, EveryOutputUsesCurrentData) {
    Open();
    // Makes the list longer than the window, so that there is something to scroll.
    for (int i = 0; i < 100; ++i) WK.Add("Kat", {{"KatKurz", "K" + QString::number(i)}});
    QString printed;
    SetReportOutput(roPdf, [&](TBaseReportForm&) { printed = Lines(); });
    Click(window->miPdf);
    // Nobody pressed F5: the output itself refreshed the list.
    EXPECT_TRUE(printed.endsWith("K98 K99"));
    const int place = window->ReportGrid->VerticalScrollBar().maximum() / 2;
    EXPECT_GT(place, 0);
    window->ReportGrid->VerticalScrollBar().setValue(place);
    WK.Set("Kat", WK.Find("Kat", "KatKurz", "H21"), {{"KatKurz", "H20"}});
    Click(window->miPdf);
    EXPECT_TRUE(printed.startsWith("H20 "));
    // The second run changed the first line, but the view must still be in the middle of the list.
    EXPECT_EQ(window->ReportGrid->VerticalScrollBar().value(), place);
    SetReportOutput(roPdf, {});
}

TEST_F(ReportWindow, ADatabaseErrorIsReportedAndTheWindowStaysUsable) {
    Open();
    int written = 0;
    TSampleReportForm::OnWrite = [&](TSampleReportForm& form) {
        // The first record gets through and the second fails, so the report has the line of H21
        // followed by the error mark.
        if (++written == 2) form.KatDB.FieldByName("Unbekannt");
    };
    // Prepared before the key is pressed, because the box holds up the refresh until it is
    // answered.
    AnswerNextBox("Enter");
    Press(window, "F5");
    EXPECT_TRUE(ShownBoxes().join("").contains("Unbekannt"));
    EXPECT_EQ(Lines(), "H21 *** Datenbank-Fehler: Bericht konnte nicht vollständig erzeugt werden");
    // A failed run has to close its tables as well, or the next one would start with them open.
    EXPECT_FALSE(window->KatDB.Active());
    EXPECT_TRUE(window->miRefresh->isEnabled());

    // The hook refers to the local counter, and the next run must succeed.
    TSampleReportForm::OnWrite = {};
    Press(window, "F5");
    EXPECT_EQ(Lines(), "H21 D21 H40");
    Close();
}

// A lock conflict closes all tables, including the selection's.
TEST_F(ReportWindow, SelectionIsRestoredAfterALockConflict) {
    Open();
    ClickRow(1);
    TSampleReportForm::OnWrite = [](TSampleReportForm&) {
        // Thrown at the first record of the run, while the selection has only two of three
        // classes.
        throw EKarteiEngineError(10223, {.TableName = "Kat"});
    };
    AnswerNextBox("Enter");
    Press(window, "F5");
    EXPECT_EQ(ShownBoxes(), QStringList("Zugriffskonflikt\nDatei: Kat"));
    // The selection's table was closed, too, yet D21 must still be out.
    EXPECT_EQ(window->fld_Anz->Caption(), "2/3");
    TSampleReportForm::OnWrite = {};
    Press(window, "F5");
    EXPECT_EQ(Lines(), "H21 H40");

    Click(window->btn_Alles);
    Press(window, "F5");
    TSampleReportForm::OnWrite = [&](TSampleReportForm&) {
        // The class is added during the run that fails. Because all classes were selected, the
        // next run has to include D40, so the state "all" must survive the conflict, not just the
        // three row numbers.
        WK.Add("Kat", {{"KatKurz", "D40"}});
        throw EKarteiEngineError(10223, {.TableName = "Kat"});
    };
    AnswerNextBox("Enter");
    Press(window, "F5");
    TSampleReportForm::OnWrite = {};
    Press(window, "F5");
    EXPECT_EQ(Lines(), "H21 D21 H40 D40");
}

// An incomplete list must always be recognisable.
TEST_F(ReportWindow, AnErrorMarksTheReportAsIncomplete) {
    std::string message;
    // Keeps the error's text for the check instead of displaying it. The handler refers to a local
    // variable and is removed right after the run.
    SetErrorHandler([&](std::exception_ptr error) { message = ErrorText(error).toStdString(); });
    Open();
    TSampleReportForm::OnWrite = [](TSampleReportForm&) { throw EConvertError("kaputt"); };
    Press(window, "F5");
    SetErrorHandler({});
    EXPECT_EQ(message, "kaputt");
    // The first record already fails, so the mark is the only line.
    EXPECT_EQ(Lines(), "*** Fehler: Bericht konnte nicht vollständig erzeugt werden");
    EXPECT_TRUE(window->miRefresh->isEnabled());
}

TEST_F(ReportWindow, CannotBeClosedWhileCreatingAReport) {
    int refused = 0;
    TSampleReportForm::OnWrite = [&](TSampleReportForm& form) {
        form.close();
        // Counts the records at which the window stayed visible and also refused to confirm
        // closing. Three classes give 3 for the run at opening and 6 after F5.
        refused += form.isVisible() && !form.ConfirmClose();
    };
    Open();
    EXPECT_EQ(refused, 3);
    Press(window, "F5");
    EXPECT_EQ(refused, 6);
    // The hook is still set, but no report is running now, so the window may close.
    Close();
    EXPECT_EQ(Main.Calls, QStringList("removed Kategorien"));
}

TEST_F(ReportWindow, AsksBeforeCreatingAVeryLongReport) {
    TMemTable runners("Teilnehmer", {{"IdNr", ftInteger}});
    runners.Open();
    // Adds records up to the given count, so the second call adds just one to the 9999 of the
    // first.
    const auto fill = [&](int count) {
        while (runners.RecordCount() < count) {
            runners.Append();
            runners.Fields(0).SetValue(runners.RecordCount());
            runners.Post();
        }
    };
    // The length is judged by this table, not by the three classes that are written.
    TSampleReportForm::OnInit = [&](TSampleReportForm& form) { form.ReportMainTable = &runners; };
    // One record below the limit: the window opens with its list and without a question.
    fill(9999);
    Open();
    EXPECT_EQ(Lines(), "H21 D21 H40");
    Close();

    fill(10000);
    // "Ja" leaves the list empty, and the grid asks the user to select and refresh.
    AnswerNextBox("Ja");
    Open();
    EXPECT_EQ(Lines(), "");
    EXPECT_EQ(window->ReportGrid->fld_Text->text(),
              "Treffen Sie Ihre Auswahl.\nKlicken Sie dann auf Aktualisieren!");
    // Takes H21 out, which also makes the selection a part for the Reopen below.
    ClickRow(0);
    Press(window, "F5"); // never asks
    EXPECT_EQ(Lines(), "D21 H40");
    Reopen(); // doesn't ask for a part of the list
    EXPECT_EQ(Lines(), "D21 H40");
}

TEST_F(ReportWindow, AppendingReportsKeepTheExistingLines) {
    Open();
    // With these flags a run adds to the lines of the run before instead of replacing them.
    window->IsWorkReport = window->IsAppendingReport = true;
    Press(window, "F5");
    EXPECT_EQ(Lines(), "H21 D21 H40 H21 D21 H40");
    AnswerNextBox("Ja");
    // A reset that ran the report would append three more lines.
    Click(window->miResetToDefault); // doesn't run again
    EXPECT_EQ(Lines(), "H21 D21 H40 H21 D21 H40");
    Close();
    EXPECT_EQ(Main.Calls, QStringList("removed run Kategorien"));
}

TEST_F(ReportWindow, TheFocusStaysInTheSelectionAfterRefreshing) {
    Open();
    ClickRow(0);
    // H21 is out already. Down and Space take D21 out, which works only if the keys still reach
    // the selection after the first F5.
    Press(window, "F5", "Down", "Space", "F5");
    EXPECT_EQ(Lines(), "H40");
}

TEST_F(ReportWindow, SelectsByClassType) {
    for (const char* typ : {"Elite", "Offen"}) WK.Add("KatTyp", {{"Name", typ}});
    // One class is of the first type and two are of the second, so the counts tell the types
    // apart.
    WK.Set("Kat", 1, {{"KatTyp1", 1}});
    WK.Set("Kat", 2, {{"KatTyp1", 2}});
    WK.Set("Kat", 3, {{"KatTyp1", 2}});
    TSampleReportForm::OnInit = [](TSampleReportForm& form) { form.mp_KatTyp->show(); };
    Open();
    // The two types and an entry 0 for all of them.
    ASSERT_EQ(window->fld_KatTyp->count(), 3);
    const auto choose = [&](int from, int to) {
        window->fld_KatTyp->SetChecked(from, false);
        window->fld_KatTyp->SetChecked(to, true);
        // Called directly, since the test never opens the drop-down list. The selection follows
        // when the list closes, not with each check mark.
        window->fld_KatTyp->OnCloseUp();
        return window->fld_Anz->Caption();
    };
    EXPECT_EQ(choose(0, 2), "2/3");
    EXPECT_EQ(choose(2, 1), "1/3");
    // With the last check mark gone, the control falls back to entry 0.
    window->fld_KatTyp->SetChecked(1, false);
    window->fld_KatTyp->OnCloseUp();
    EXPECT_EQ(window->fld_Anz->Caption(), "3/3"); // selecting no type means all
    EXPECT_TRUE(window->fld_KatTyp->IsChecked(0));
}

// --- What it remembers ---

// The selected classes are stored by their numbers, which mean other classes in another
// competition. If the date differs, it is another competition, even in the same folder.
TEST_F(ReportWindow, SelectsRowsOnlyForThisCompetition) {
    Open();
    ClickRow(1);
    // The same competition: D21 is still out after opening again.
    Reopen();
    EXPECT_EQ(window->fld_Anz->Caption(), "2/3");
    Close();
    // Moves the date by a year and saves it. The stored row numbers then belong to another
    // competition and are ignored.
    AktWK()->NzDatum = AktWK()->NzDatum.addYears(1);
    AktWK()->WriteWKCfg(0);
    Open();
    EXPECT_EQ(window->fld_Anz->Caption(), "3/3");
}

TEST_F(ReportWindow, RestoresItsSettingsWhenItOpensAgain) {
    // Set before Open and kept for Reopen, so both windows offer the same controls and
    // sub-indexes.
    TSampleReportForm::OnInit = [](TSampleReportForm& form) {
        form.gb_ZeitFormat->show();
        form.InitSubIndexes({{"Name", "Name"}, {"Startnr", "StartNr"}});
    };
    Open();
    // These are the defaults. The zoom set below differs from them, as otherwise a setting that
    // was lost would go unnoticed.
    EXPECT_EQ(window->fld_ZoomFaktor->IntValue(), 100);
    EXPECT_TRUE(window->fld_ZeitAbs->WKZeitAbs());

    ClickRow(1);
    Click(window->miAddLayout);
    window->fld_ZoomFaktor->SetValue(120);
    window->fld_ZeitFormat->SetWKZeitFormat(SSMMSSZ);
    window->fld_NameLayout->SetNameLayout(2);
    window->fld_RptSubIndex->setCurrentIndex(1);
    window->spAuswahl->SetOpenedSize(150);
    window->tvReportAuswahl->Column("KatKurz").SetWidth(77);
    window->setGeometry(40, 50, 800, 560);

    Reopen();
    EXPECT_EQ(Lines(), "H21 H40");
    EXPECT_EQ(window->fld_LayoutNamen->currentText(), "Neues Layout 1");
    EXPECT_EQ(window->fld_ZoomFaktor->IntValue(), 120);
    // The restored zoom must reach the writer as well as the input field.
    EXPECT_EQ(window->ReportWriter.ZoomFaktor, 120);
    EXPECT_EQ(window->fld_ZeitFormat->WKZeitFormat(), SSMMSSZ);
    EXPECT_EQ(window->fld_NameLayout->NameLayout(), 2);
    EXPECT_EQ(window->fld_RptSubIndex->currentIndex(), 1);
    EXPECT_EQ(window->spAuswahl->OpenedSize(), 150);
    EXPECT_EQ(window->tvReportAuswahl->Column("KatKurz").Width(), 77);
    EXPECT_EQ(window->geometry(), QRect(40, 50, 800, 560));
}

TEST_F(ReportWindow, RemembersAtMostTenSelectedRows) {
    // With the three classes of the sample this makes twelve.
    for (int i = 4; i <= 12; ++i) WK.Add("Kat", {{"KatKurz", QString("K%1").arg(i)}});
    Open();
    window->spAuswahl->SetOpenedSize(400);
    Settle();
    // Leaves eleven selected, one more than is remembered, so the next window selects all.
    ClickRow(0);
    Reopen();
    EXPECT_EQ(window->fld_Anz->Caption(), "12/12"); // eleven rows were too many

    window->spAuswahl->SetOpenedSize(400);
    Settle();
    ClickRow(0);
    // Rows 0 and 3 are H21 and K4. The other ten are just few enough to be remembered.
    ClickRow(3);
    Reopen();
    EXPECT_EQ(window->fld_Anz->Caption(), "10/12");

    // These are exactly the ten remembered classes, so H21 and K4 are left. A selection of which
    // nothing exists turns into all, not into an empty list.
    for (const char* kat : {"D21", "H40", "K5", "K6", "K7", "K8", "K9", "K10", "K11", "K12"}) {
        TKarteiTable table = WK.Table("Kat");
        table.Open();
        ASSERT_TRUE(table.Locate("KatKurz", kat));
        table.Delete();
    }
    Reopen(); // none of these classes exists any more
    EXPECT_EQ(window->fld_Anz->Caption(), "2/2");
}

// --- Layouts ---

TEST_F(ReportWindow, LayoutsCanBeAddedSelectedAndDeleted) {
    Open();
    Click(window->miAddLayout);
    EXPECT_EQ(window->fld_LayoutNamen->currentText(), "Neues Layout 1");
    // Hides a column in the new layout only. Saving it makes the change survive the switch to the
    // other layout and back.
    window->ReportWriter.RptLabelListe[1][2].ShowField = false;
    ASSERT_TRUE(window->ReportWriter.SaveLayoutSettings());

    const auto choose = [&](int index) {
        // The arrow keys change the layout only while its list has the focus.
        window->fld_LayoutNamen->setFocus();
        Press(window, index == 0 ? "Up" : "Down");
        EXPECT_EQ(window->ReportWriter.aktLayoutId, index);
    };
    choose(0);
    EXPECT_TRUE(window->ReportWriter.RptLabelListe[1][2].ShowField);
    choose(1);
    EXPECT_FALSE(window->ReportWriter.RptLabelListe[1][2].ShowField);
    EXPECT_EQ(Lines(), "H21 D21 H40");

    // "Nein" keeps both layouts, "Ja" deletes the current one and returns to the first.
    AnswerNextBox("Nein");
    Click(window->miDeleteLayout);
    EXPECT_EQ(window->fld_LayoutNamen->count(), 2);
    AnswerNextBox("Ja");
    Click(window->miDeleteLayout);
    EXPECT_EQ(window->fld_LayoutNamen->count(), 1);
    EXPECT_EQ(window->ReportWriter.aktLayoutId, 0);
    // Reading the boxes also clears them, so the check below sees only the refusal.
    ShownBoxes();
    AnswerNextBox("Enter");
    Click(window->miDeleteLayout);
    EXPECT_EQ(ShownBoxes(), QStringList("Dieses Layout darf nicht gelöscht werden."));
    EXPECT_EQ(window->fld_LayoutNamen->count(), 1);
}

TEST_F(ReportWindow, ADeletedLayoutIsReplacedByTheFirst) {
    Open();
    Click(window->miAddLayout);
    window->fld_LayoutNamen->setFocus();
    Press(window, "Up");
    // The file is named after the report's number, filled up to nine digits: 2010001 gives
    // L002010001.
    IniFile ini(Folders.User("L002010001.znrpt"));
    // Removes the layout behind the window's back. Its list still offers the entry, so Down
    // selects a layout that no longer exists.
    ini.DeleteKey("LayoutNames", "L1");
    ini.Save();
    AnswerNextBox("Enter");
    Press(window, "Down");
    EXPECT_EQ(window->fld_LayoutNamen->count(), 1);
    EXPECT_EQ(window->ReportWriter.aktLayoutId, 0);
    EXPECT_EQ(Lines(), "H21 D21 H40");
}

TEST_F(ReportWindow, ResetRestoresTheShippedLayouts) {
    Open();
    Click(window->miAddLayout);
    Click(window->miAddLabelLayout);
    EXPECT_EQ(window->fld_LabelLayoutNamen->count(), 2);
    AnswerNextBox("Ja");
    // Only the layouts of the list are reset here, which deletes the added one.
    Click(window->miResetToDefault);
    EXPECT_EQ(window->fld_LayoutNamen->count(), 1);
    EXPECT_EQ(window->fld_LabelLayoutNamen->count(), 2); // labels have their own layouts
    AnswerNextBox("Ja");
    Click(window->miResetLabelToDefault);
    EXPECT_EQ(window->fld_LabelLayoutNamen->count(), 1);
}

TEST_F(ReportWindow, DamagedLayoutsAreKeptAndReported) {
    Open();
    Click(window->miAddLayout);
    // Closed first, so the next window has to read the changed file.
    Close();
    IniFile ini(Folders.User("L002010001.znrpt"));
    // The x stands where a number belongs, so the column can't be read.
    ini.WriteString("L1_Line1", "Column0", "\"Nr\",\"\",9,1,x,100,0,");
    ini.Save();
    AnswerNextBox("Enter");
    Open();
    // The damaged file is kept under this name, while the report continues with a usable layout.
    EXPECT_TRUE(ShownBoxes().join("").contains("L002010001.znrpt.bak"));
    EXPECT_EQ(Lines(), "H21 D21 H40");
}

TEST_F(ReportWindow, AFailureToSaveALayoutIsReported) {
    Open();
    const QString folder = AppCfg().GetAppSettingsSubVerz("Report");
    QDir(folder).removeRecursively();
    // chopped(1) removes the slash at the end. A file with the folder's name prevents the folder
    // from being created again, so saving must fail.
    QFile inTheWay(folder.chopped(1));
    ASSERT_TRUE(inTheWay.open(QIODevice::WriteOnly));
    AnswerNextBox("Enter");
    Click(window->miAddLayout);
    EXPECT_TRUE(ShownBoxes().join("").contains("L002010001.znrpt"));
    // The new layout couldn't be stored, so the window stays with the first one.
    EXPECT_EQ(window->ReportWriter.aktLayoutId, 0);
}

TEST_F(ReportWindow, NewShippedLayoutsAreAdded) {
    Open();
    Close();
    IniFile ini(Folders.User("L002010001.znrpt"));
    // Makes the user's file look older than the shipped layouts.
    ini.WriteString("General", "RelDate", "20200101");
    ini.Save();
    AnswerNextBox("Enter");
    Open();
    // The user's layout stays, and the shipped one is put before it with a mark in its name.
    EXPECT_EQ(window->fld_LayoutNamen->count(), 2);
    EXPECT_EQ(window->fld_LayoutNamen->itemText(0), "*Neu* Standard");
}

TEST_F(ReportWindow, CanSwitchToTheLayoutsOfAnotherReport) {
    Open();
    // With true the list's layouts change to those of report 2010002, and with false they return.
    // The labels keep their report in the meantime.
    window->InsertNewLayouts(true, 2010001, 2010001, 2010002, 2010001, true);
    EXPECT_EQ(window->ReportWriter.ReportId, 2010002);
    EXPECT_EQ(window->LabelLayout.ReportId, 2010001);
    window->InsertNewLayouts(false, 2010001, 2010001, 2010002, 2010001, true);
    EXPECT_EQ(window->ReportWriter.ReportId, 2010001);
    EXPECT_EQ(Lines(), "H21 D21 H40");
}

TEST_F(ReportWindow, AZoomOfTenPercentIsRejected) {
    Open();
    // The limit is exclusive: 10 leaves the writer at 100, while 11 is accepted.
    window->fld_ZoomFaktor->SetValue(10);
    EXPECT_EQ(window->ReportWriter.ZoomFaktor, 100);
    window->fld_ZoomFaktor->SetValue(11);
    EXPECT_EQ(window->ReportWriter.ZoomFaktor, 11);
}

// --- Windows that can't be made ---

TEST_F(ReportWindow, CannotOpenWithoutItsLayouts) {
    TSampleReportForm::ReportId = 2999999; // there is no shipped layout
    AnswerNextBox("Enter");
    // The box has already told the user the reason, so the constructor ends with EAbort, the
    // exception that needs no further message.
    EXPECT_THROW(CreateForm<TSampleReportForm>(&Main), EAbort);
    EXPECT_EQ(ShownBoxes(), QStringList("Berichts-Vorgabe wurde nicht gefunden.\nBitte "
                                        "installieren Sie die Berichts-Vorgaben neu."));
}

namespace {

// Overrides InitForm only. It borrows the number of a report with shipped layouts, so creation
// gets past the layouts and fails at the methods it lacks.
class TEmptyReportForm : public TBaseReportForm {
public:
    explicit TEmptyReportForm(QWidget* owner) : TBaseReportForm(owner, "EmptyReportForm") {}

protected:
    void InitForm() override {
        TBaseReportForm::InitForm();
        ReportWriter.SetReportId(2010001);
        LabelLayout.SetReportId(2010001);
    }
};

} // namespace

TEST_F(ReportWindow, AMissingOverrideIsReportedAsAnInternalError) {
    AnswerNextBox("Enter");
    EXPECT_THROW(CreateForm<TEmptyReportForm>(&Main), EAbort);
    EXPECT_EQ(ShownBoxes(), QStringList("Interner Fehler: Abstrakte Methode"));
}

// --- Outputs ---

TEST_F(ReportWindow, OutputsCanBeRegistered) {
    Open();
    // No output is registered for printing yet, so the click leads to an internal error, after
    // which the menu item must be usable again.
    AnswerNextBox("Enter");
    Click(window->miDrucker);
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Interner Fehler"));
    EXPECT_TRUE(window->miDrucker->isEnabled());

    QString printed;
    // While an output runs, its menu item is disabled and the window refuses to close.
    SetReportOutput(roPrint, [&](TBaseReportForm& report) {
        printed = report.ReportWriter.ListTitel;
        EXPECT_FALSE(report.miDrucker->isEnabled());
        EXPECT_FALSE(report.Close());
    });
    Click(window->miDrucker);
    SetReportOutput(roPrint, {});
    EXPECT_EQ(printed, "Kategorien");
    EXPECT_TRUE(window->miDrucker->isEnabled());
}

TEST_F(ReportWindow, EachLineGetsALabel) {
    // Writes each call down as a word, so the result shows the order of headers, labels and texts.
    struct TLabels : ILabelPrint {
        QString Text;
        void WriteNewHeader(int) override { Text += "header "; }
        void WriteNewLabel() override { Text += "label "; }
        void WriteFeld(const QString& text, int, int) override { Text += text + ' '; }
        void WriteFeldtextAll(const QString&) override {}
        void WriteDaze(const QString&) override {}
        void DeleteFields(int) override {}
    } labels;
    Open();
    // Adds a header, a line for record 7 and a line for record -1 to the three classes. The header
    // is passed on in its place, and the line with -1 gets no label.
    window->ReportWriter.WriteHeader(window->ReportWriter.InitHeaderZeile(), 1);
    window->ReportWriter.WriteList(1, window->ReportWriter.InitRptZeile(1), 7);
    window->ReportWriter.WriteList(1, window->ReportWriter.InitRptZeile(1), -1);
    window->LabelPrintout = &labels;
    window->WriteLabels();
    // labels is a local variable, so the window must not keep its address.
    window->LabelPrintout = nullptr;
    EXPECT_EQ(labels.Text, "label 1 label 2 label 3 header label 7 ");
}

TEST_F(ReportWindow, SavesPicturesOfItsMenusInBothLanguages) {
    WK.Set("Kat", 1, {{"KatLang", "Herren 21 Elite"}});
    WK.Set("Kat", 2, {{"KatLang", "Damen 21 Elite"}});
    for (const int language : {German, English}) {
        // Set before Open, so the window is built in this language. It is closed at the end of
        // each round and built again for the next.
        Translator.SetLanguage(language);
        const QString suffix = language == German ? "-de" : "-en";
        TSampleReportForm::OnInit = [](TSampleReportForm& form) {
            form.gb_ZeitFormat->show();
            form.ReportStatusLine->show();
            form.InitSubIndexes({{"Name", "Name"}, {"Startnr", "StartNr"}});
        };
        Open();
        Picture(window, "report" + suffix);
        for (TZNMenuItem* item : {window->miFormate, window->miAuswahlGridLayout,
                                  window->miAuswahlGridColumns, window->miAnsicht}) {
            // Items that are hidden for this report couldn't be clicked, so each is shown first.
            item->show();
            Click(item);
            Picture(item->SubMenu(), item->objectName() + suffix);
        }
        Click(window->fld_ShowLayoutMenueCaptions);
        Picture(window->mnReportLayoutMenue, "layouts" + suffix);
        Close();
    }
}
