// Tests the output commands of a report window and their files.
#include "Sheets.h"

#include "platform/devices/Printers.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/labels/ZNLabelPrintPdfDlg.h"
#include "reports/output/PrintDispatch.h"
#include "reports/print/PrinterSurface.h"
#include "reports/print/ZNPrintBox.h"
#include "reports/print/ZNPrintDlg.h"
#include "reports/print/ZNPrintPdfDlg.h"
#include "reports/print/ZNReportPrint.h"
#include "reports/upload/ZNWebServerDefDlg.h"
#include "reports/window/SampleReport.h"
#include "support/engine/DiskLimit.h"
#include "support/framework/Eventually.h"
#include "support/framework/Has.h"
#include "support/platform/FtpServer.h"
#include "support/reports/AgreeToReplace.h"

namespace {

// The click gives the field the focus before the keys arrive. The old text is deleted first, so an
// empty text just clears the field.
void Type(QLineEdit* edit, const QString& text) {
    ClickAt(edit, edit->rect().center());
    Press(edit, "Ctrl+A", "Del");
    if (!text.isEmpty()) Press(edit, text);
}

// Has to be called before the click that opens the dialog. If a dialog of another class appears,
// the failed assertion leaves the lambda before the null pointer is used.
template <class Dialog>
void In(std::function<void(Dialog&)> action) {
    InNextDialog([action](TZNForm* form) {
        auto* dialog = dynamic_cast<Dialog*>(form);
        ASSERT_NE(dialog, nullptr) << form->windowTitle().toStdString();
        action(*dialog);
    });
}

// Prints a label with the number of each line.
class TLabelReport : public TSampleReportForm {
public:
    explicit TLabelReport(QWidget* owner) : TSampleReportForm(owner) {
        Kombi.WriteHeaderLabel("Karte", true, 0, 800, 0, 1);
        KombiReport = &Kombi;
    }
    // The database must be open while labels are filled. LabelsArePrintedWithTheDialogsSettings
    // checks that it is closed again afterwards.
    void WriteLabelFields(int idNr) override {
        EXPECT_TRUE(KatDB.Active());
        LabelPrintout->WriteFeld(QString("Nr%1").arg(idNr), 15);
    }
    // Number 1 gets no line and therefore no report after its label.
    // CombinedLabelsAreFollowedByTheirReports counts on this gap.
    void WriteKombiReport(int idNr, TZNReportWriter& report) override {
        if (idNr != 1) report.WriteHeader(QString("Karte%1\t").arg(idNr), idNr);
    }
    TZNReportWriter Kombi{this, nullptr};
};

class Outputs : public ReportTest {
protected:
    Outputs() {
        InstallPrintOutputs();
        // Answers the PDF printer's question for a file name with job1.pdf, job2.pdf and so on.
        // OnJob runs before the name is returned, which lets a test step in while a job is
        // starting.
        SetPdfFileChooser([this](QWidget*, const QString&) {
            if (OnJob) OnJob();
            return File(QString("job%1.pdf").arg(++Jobs));
        });
    }
    // The chooser captures this fixture, so it must not stay installed once the fixture is gone.
    ~Outputs() override { SetPdfFileChooser({}); }

    template <class Form = TSampleReportForm>
    void Open() {
        ReportTest::Open<Form>();
        window->IsWorkReport = true; // keeps the test's lines
        // Prints only to PDF files.
        window->ReportWriter.Drucker = window->LabelLayout.Drucker = PdfPrinterName;
        // Both outputs share one file name here. A test that needs the two files side by side has
        // to rename one.
        window->ReportWriter.PdfFileName = window->LabelLayout.PdfFileName = File("Liste.pdf");
    }
    // Writes a group for each size, which is its number of lines. Returns the line numbers of the
    // headers.
    QList<int> WriteGroups(const QList<int>& sizes) {
        TZNReportWriter& report = window->ReportWriter;
        report.HeaderLabelListe.Clear();
        report.WriteHeaderLabel("Verein", true, 0, 800, 0, 1);
        report.ClearReport();
        QList<int> headers;
        for (const int size : sizes) {
            // Taken before WriteHeader extends the list, so it is the index of the header itself.
            // The tests compare it with the HeaderIndex of the file made for the group.
            headers += static_cast<int>(report.ZeilenListe.size());
            report.WriteHeader(QString("Gruppe%1\t").arg(headers.size()), 1);
            for (int i = 0; i < size; ++i) {
                QString zeile = report.InitRptZeile(1);
                report.WriteRptColumn(1, zeile, QString("Öfi-Müller%1").arg(i), 3);
                report.WriteList(1, zeile, i);
            }
        }
        return headers;
    }
    // Works for the print, PDF and label dialogs alike, since the cast in In() accepts whatever is
    // derived from TBaseDlgForm.
    static void Agree() {
        In<TBaseDlgForm>([](TBaseDlgForm& dialog) {
            AgreeToReplace(dialog);
            Click(dialog.btn_OK);
        });
    }
    QString File(const QString& name) const { return Folder.filePath(name); }
    // QDir sorts the names and the filter leaves out folders, so a test can compare the whole
    // result with one string.
    QString Files() const { return QDir(Folder.path()).entryList(QDir::Files).join(' '); }

    QTemporaryDir Folder;
    int Jobs = 0;
    std::function<void()> OnJob;
};

// --- PDF ---

TEST_F(Outputs, APdfFileIsReadable) {
    Open();
    window->WKTitel = "Köln & Süd";
    WriteGroups({80});
    In<TZNPrintPdfForm>([&](TZNPrintPdfForm& dialog) {
        Picture(&dialog, "pdf-dialog");
        // The name is typed in quotation marks and without an extension; the file must still
        // become Ergebnis.pdf.
        Type(dialog.fld_Dateiname, '"' + File("Ergebnis") + '"');
        Click(dialog.btn_OK);
    });
    Click(window->miPdf);
    EXPECT_TRUE(window->LastPdfOK);
    const QString file = File("Ergebnis.pdf");
    EXPECT_EQ(window->ReportWriter.UploadFiles.Names(), QStringList(file));

    const QStringList pages = PdfPages(file);
    ASSERT_EQ(pages.size(), 2);
    for (const char* part :
         {"Köln & Süd", "Kategorien", "QV12", "Seite 1", "Kurz", "Öfi-Müller0"}) {
        EXPECT_THAT(pages[0], Has(part));
    }
    // The 80 lines don't fit on one page. The second must repeat the column captions and the
    // group's name, marked as continued.
    for (const char* part : {"Seite 2", "Kurz", "Gruppe1 (Forts.)", "Öfi-Müller79"}) {
        EXPECT_THAT(pages[1], Has(part));
    }
    EXPECT_THAT(PdfTool("pdfinfo", {file}), testing::AllOf(Has("Kategorien"), Has("(A4)")));
    // The metadata is XML, where an ampersand has to be escaped.
    EXPECT_THAT(PdfTool("pdfinfo", {"-meta", file}), Has("Köln &amp; Süd"));
}

TEST_F(Outputs, AColumnEndingAtTheMarginIsCompleteInAPdfFile) {
    Open();
    TZNReportWriter& report = window->ReportWriter;
    // Margins of 10 mm leave 1900 tenths of an A4 sheet's width. The column ends at 1700 + 200 =
    // 1900, exactly at the right margin, where a slightly narrower page would cut off the time.
    report.PdfLRand = report.PdfRRand = 100;
    report.RptLabelListe[1].Clear();
    report.WriteLabel(1, "Zeit", true, 1700, 200, 2, 1);
    report.ClearReport();
    report.WriteList(1, "1:23:45\t", 1);
    Agree();
    Click(window->miPdf);
    const QString words = PdfTool("pdftotext", {"-bbox", File("Liste.pdf"), "-"});
    // The box is measured in points, 72 to an inch of 25.4 mm. Without a match the captured text
    // is empty, which counts as 0 and fails the test.
    const auto time = QRegularExpression(R"re(xMax="([\d.]+)"[^>]*>1:23:45)re").match(words);
    EXPECT_NEAR(time.captured(1).toDouble() / 72 * 25.4, 198, 1); // 1 mm from the margin
}

TEST_F(Outputs, EachGroupGetsAFileAndTheUsersOtherFilesAreKept) {
    Open();
    const QList<int> headers = WriteGroups({2, 80, 1});
    // 0001 to 0005 look like an earlier output in five files. 2024 and alt fit the name pattern
    // but don't continue the numbering, so they belong to the user.
    for (const char* name : {"0001", "0002", "0003", "0004", "0005", "2024", "alt"}) {
        ReplaceFile(File(QString("Liste_%1.pdf").arg(name)), "old");
    }
    // The two boxes depend on each other: separate files need separate pages, so checking the
    // first checks the second and clearing the second clears the first. The last click on the
    // first box turns both on again.
    In<TZNPrintPdfForm>([](TZNPrintPdfForm& dialog) {
        Click(dialog.fld_DateienTrennen);
        EXPECT_TRUE(dialog.fld_SeitenTrennen->isChecked());
        Click(dialog.fld_SeitenTrennen);
        EXPECT_FALSE(dialog.fld_DateienTrennen->isChecked());
        Click(dialog.fld_DateienTrennen);
        Click(dialog.btn_OK);
    });
    AnswerNextBox("Ja"); // replaces the old files
    Click(window->miPdf);
    // Of the five old files the first is not counted, which leaves 4. Three are then replaced,
    // while 0004 and 0005 are deleted because the new output has just three groups.
    EXPECT_THAT(ShownBoxes().join('|'), Has("Weitere Dateien dieser Ausgabe: 4"));
    const QString written =
        "Liste_0001.pdf Liste_0002.pdf Liste_0003.pdf Liste_2024.pdf Liste_alt.pdf";
    EXPECT_EQ(Files(), written);
    const TUploadFiles& files = window->ReportWriter.UploadFiles;
    ASSERT_EQ(files.size(), 3u);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(files[i], (TUploadFile{File(QString("Liste_000%1.pdf").arg(i + 1)), headers[i]}));
        const QStringList pages = PdfPages(files[i].FileName);
        // The group of 80 lines needs two pages, the others one. Page numbers start again at 1 in
        // each file.
        EXPECT_EQ(pages.size(), i == 1 ? 2 : 1);
        EXPECT_THAT(pages.value(0), Has("Seite 1 "));
        EXPECT_THAT(pages.value(0), Has(QString("Gruppe%1").arg(i + 1)));
    }

    Reopen();
    EXPECT_TRUE(window->ReportWriter.PdfDateienTrennen && window->ReportWriter.PdfSeitenTrennen);
    // The stored name is the one the user chose, without a group's number. Otherwise the next
    // output would add a second number to it.
    EXPECT_EQ(window->ReportWriter.PdfFileName, File("Liste.pdf"));

    In<TZNPrintPdfForm>([](TZNPrintPdfForm& dialog) { // may have been e-mailed
        Click(dialog.fld_DateienTrennen);
        Click(dialog.btn_OK);
    });
    Click(window->miPdf);
    EXPECT_EQ(Files(), "Liste.pdf " + written);
}

TEST_F(Outputs, OldFilesAreKeptIfTheNewOnesCannotBeWritten) {
    Open();
    WriteGroups({1, 1});
    // A folder with something in it can be neither overwritten by a file nor simply removed, so
    // writing the first group fails.
    QDir().mkpath(File("Liste_0001.pdf/full")); // prevents writing this file
    for (const char* name : {"0002", "0003"}) {
        ReplaceFile(File(QString("Liste_%1.pdf").arg(name)), "old");
    }
    In<TZNPrintPdfForm>([](TZNPrintPdfForm& dialog) {
        Click(dialog.fld_DateienTrennen);
        Click(dialog.btn_OK);
    });
    // The first answer agrees to replacing the files, the second closes the error message. 0002
    // would be replaced and 0003 deleted on success, so both show that nothing is touched before
    // the new files are complete.
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Click(window->miPdf);
    EXPECT_FALSE(window->LastPdfOK);
    for (const char* name : {"0002", "0003"}) {
        EXPECT_EQ(ReadWholeFile(File(QString("Liste_%1.pdf").arg(name))), "old");
    }
}

TEST_F(Outputs, APhotoIsCompressedInAPdfFile) {
    QImage photo(1600, 400, QImage::Format_RGB32);
    for (int y = 0; y < 400; ++y) {
        for (int x = 0; x < 1600; ++x) photo.setPixel(x, y, qRgb(x * y % 251, x % 256, y % 256));
    }
    ASSERT_TRUE(photo.save(File("a.jpg"), "JPEG") && photo.save(File("b.png")));
    Open();
    WriteGroups({1});
    // 1600 pixels on 60 mm are 1600 / 60 * 25.4 = 677 per inch. The pictures span 10 to 70 mm and
    // 90 to 150 mm, so they don't overlap.
    window->ReportWriter.GrafikListe = {{File("a.jpg"), 10, 100, 60}, {File("b.png"), 90, 100, 60}};
    Agree();
    Click(window->miPdf);
    const QString images = PdfTool("pdfimages", {"-list", File("Liste.pdf")});
    EXPECT_EQ(images.count("jpeg"), 1) << images.toStdString();
    EXPECT_THAT(images, Has(" 600 ")); // 600 pixels per inch instead of 677
    EXPECT_EQ(images.count("image"), 3) << images.toStdString(); // and the word in the table's head
}

TEST_F(Outputs, AnEmptyReportIsOnePageOfTheSelectedSize) {
    Open();
    window->ReportWriter.ClearReport();
    window->ReportWriter.PdfSize = psA2; // not in the list
    In<TZNPrintPdfForm>([](TZNPrintPdfForm& dialog) {
        // A size missing from the list leaves nothing selected. The user doesn't choose another,
        // so A2 has to survive the dialog, as the page size below shows.
        EXPECT_EQ(dialog.fld_Size->currentIndex(), -1);
        Click(dialog.fld_PdfUniqueFileNames);
        dialog.fld_Orientation->setFocus();
        Press(&dialog, "Down");
        Click(dialog.btn_OK);
    });
    Click(window->miPdf);
    // Unique names get a prefix of eight and nine digits. The folder holds a single file, so
    // Files() is also its name in the checks below.
    EXPECT_TRUE(QRegularExpression(R"(^\d{8}_\d{9}_Liste\.pdf$)").match(Files()).hasMatch());
    EXPECT_EQ(PdfPages(File(Files())), QStringList(""));
    EXPECT_THAT(PdfTool("pdfinfo", {File(Files())}), Has("1684 x 1191"));
}

TEST_F(Outputs, ThePdfDialogRejectsFilesThatCannotBeWritten) {
    Open();
    // Set beforehand to show that cancelling the dialog also drops the upload.
    window->ReportWriter.PdfToWeb = true;
    In<TZNPrintPdfForm>([&](TZNPrintPdfForm& dialog) {
        // An empty name, an existing folder and a file in a missing folder. With mrNone the dialog
        // stays open for the next attempt.
        for (const QString& name : {QString(), Folder.path(), File("no/a.pdf")}) {
            dialog.fld_Dateiname->setText(name);
            Click(dialog.btn_OK);
            EXPECT_EQ(dialog.ModalResult(), mrNone) << name.toStdString();
        }
        dialog.fld_Dateiname->setText(File("a.PDF"));
        // So small a margin raises a question. After "Nein" the dialog stays open with the focus
        // in the field to correct, and the name keeps its capital extension without getting a
        // second one.
        Type(dialog.Raender->LRand, "6");
        AnswerNextBox("Nein");
        Click(dialog.btn_OK);
        EXPECT_EQ(dialog.focusWidget(), dialog.Raender->LRand);
        EXPECT_EQ(dialog.fld_Dateiname->Dateiname(), File("a.PDF"));
        Click(dialog.btn_Cancel);
    });
    Click(window->miPdf);
    EXPECT_FALSE(window->LastPdfOK || window->ReportWriter.PdfToWeb);
    EXPECT_EQ(Files(), "");
}

TEST_F(Outputs, AFullDiskIsReportedAndKeepsTheOldFile) {
    Open<TLabelReport>();
    ReplaceFile(File("Liste.pdf"), "old");
    window->ReportWriter.PdfToWeb = window->LabelLayout.PdfToWeb = true; // must not open its dialog
    const TDiskLimit limit(2000); // enough for the layout of the labels
    // The printer command is included because its jobs are PDF files too, so it runs into the same
    // limit. Each round needs one answer for the dialog and one for the error message.
    for (TZNMenuItem* command : {window->miPdf, window->miLabelPdf, window->miDrucker}) {
        Agree();
        AnswerNextBox("Enter");
        Click(command);
        EXPECT_THAT(ShownBoxes().last(),
                    Has("Datei konnte nicht gespeichert werden:\n" + Folder.path()));
    }
    EXPECT_FALSE(window->LastPdfOK || window->LastLabelPdfOK || window->LastDruckerOK);
    EXPECT_TRUE(window->ReportWriter.UploadFiles.empty() &&
                window->LabelLayout.UploadFiles.empty());
    // Neither a half-written file nor a job1.pdf may be left behind.
    EXPECT_EQ(Files(), "Liste.pdf");
    EXPECT_EQ(ReadWholeFile(File("Liste.pdf")), "old");
}

TEST_F(Outputs, AnAutomaticReportAsksOnceAndShowsFailuresInTheStatusLine) {
    Open();
    window->IsAutoReport = true;
    QDir().mkpath(File("stick"));
    window->ReportWriter.PdfFileName = File("stick/Liste.pdf");
    // Answers the dialog of the first click. The two later clicks get no answer, so they must do
    // without dialogs and message boxes.
    Agree();
    Click(window->miPdf);
    EXPECT_TRUE(window->LastPdfOK);

    QDir(File("stick")).removeRecursively();
    Click(window->miPdf);
    EXPECT_FALSE(window->LastPdfOK);
    EXPECT_TRUE(window->ReportWriter.UploadFiles.empty());
    EXPECT_TRUE(window->stf_Hint->isVisible());
    EXPECT_THAT(window->stf_Hint->Caption(), Has("Datei konnte nicht gespeichert werden"));

    QDir().mkpath(File("stick"));
    // A width of 300 mm would raise a question in an attended output. Here the report is made
    // regardless, and its success clears the earlier failure from the status line.
    window->ReportWriter.RptLabelListe[1][0].Breite = 3000; // too wide
    Click(window->miPdf);
    EXPECT_TRUE(window->LastPdfOK);
    EXPECT_EQ(window->stf_Hint->Caption(), "");
}

// The report makes a PDF file of the list and one of the labels. The user answers the dialogs in
// the first round. The second round shows none.
TEST_F(Outputs, AnAutomaticReportUploadsBothPdfFiles) {
    TFtpServer server;
    Open<TLabelReport>();
    window->IsAutoReport = true;
    for (TReportLayouts* layout :
         std::initializer_list<TReportLayouts*>{&window->ReportWriter, &window->LabelLayout}) {
        // Fixed names are needed for the comparison with the server's files, and unique ones would
        // differ in each round.
        layout->PdfToWeb = true;
        layout->PdfUniqueFileNames = false;
    }
    window->LabelLayout.PdfFileName = File("Etiketten.pdf");
    const TWebServer host{server.Address(), "/www", "club", "secret"};
    for (int round = 1; round <= 2; ++round) {
        server.Files.clear();
        for (auto* item : {window->miPdf, window->miLabelPdf}) {
            if (round == 1) {
                Agree();
                // Queued after Agree() because the server's dialog follows the PDF dialog.
                In<TZNWebServerDefForm>([](TZNWebServerDefForm& dialog) { Click(dialog.btn_OK); });
                window->ReportWriter.PdfHost = window->LabelLayout.PdfHost = host;
            }
            Click(item);
        }
        // The files may arrive after the click has returned, so the server is polled. Its list was
        // cleared at the start of the round, which keeps files of the first round from satisfying
        // the second.
        EXPECT_TRUE(Eventually(
            [&] { return server.Files.keys().join(' ') == "/www/Etiketten.pdf /www/Liste.pdf"; }));
    }
}

TEST_F(Outputs, StartingAnAutomaticReportAsksAboutItsWidth) {
    Open();
    window->IsAutoReport = true;
    window->ReportWriter.RptLabelListe[1][0].Breite = 3000;
    Agree();
    AnswerNextBox("Ja");
    // The dialog and the question about the width are both answered, so nothing is left waiting
    // and no error may be reported. This differs from the later rounds of an automatic report,
    // which print a wide report without asking.
    const TOutcome outcome =
        RunUnattended(std::chrono::milliseconds(0), [&] { Click(window->miPdf); });
    EXPECT_EQ(outcome.Error, "");
    EXPECT_TRUE(window->LastPdfOK);
}

// --- Printer ---

TEST_F(Outputs, EachCopyIsAJobAndTheSettingsAreRemembered) {
    Open();
    // The printer doesn't know this paper, so the dialog falls back to A4. After OK the stored
    // value is 9, the number of A4 in Windows.
    window->ReportWriter.DmPaper = 4711; // of another printer
    In<TZNPrintDlgForm>([](TZNPrintDlgForm& dialog) {
        Picture(&dialog, "print-dialog");
        EXPECT_EQ(dialog.fld_DmPaper->currentText(), "A4");
        EXPECT_FALSE(dialog.fld_DmBin->isEnabled());
        dialog.fld_Orientation->setFocus();
        Press(&dialog, "Down");
        EXPECT_EQ(dialog.fld_Size->text(), "297 x 210 mm");
        Type(dialog.fld_DrKopien, "2");
        Type(dialog.Raender->LRand, "25");
        Click(dialog.btn_OK);
    });
    Click(window->miDrucker);
    EXPECT_TRUE(window->LastDruckerOK);
    EXPECT_EQ(Files(), "job1.pdf job2.pdf");
    EXPECT_THAT(PdfPages(File("job2.pdf")).value(0), testing::AllOf(Has("Seite 1"), Has("D21")));
    EXPECT_THAT(PdfTool("pdfinfo", {File("job2.pdf")}), Has("842 x 595"));

    Reopen();
    const TZNReportWriter& report = window->ReportWriter;
    // Margins are typed in millimetres and stored in tenths, so 25 becomes 250. The tray list is
    // disabled and leaves -1.
    EXPECT_EQ(
        std::tuple(report.Kopien, report.LRand, report.Orientation, report.DmPaper, report.DmBin),
        std::tuple(2, 250, poLandscape, 9, -1));
}

TEST_F(Outputs, CancellingTheSecondOfThreeCopiesPrintsOne) {
    Open();
    window->ReportWriter.Kopien = 3;
    // The box can't be clicked from within the chooser, so the click is posted and runs when
    // events are next handled. By then the box has to show the second copy; the first is complete
    // and stays.
    OnJob = [&] {
        PostCall(window, [&] {
            auto* box = dynamic_cast<TZNPrintBox*>(window->findChild<QWidget*>("ZNPrintBox"));
            ASSERT_NE(box, nullptr);
            Picture(box, "print-box");
            EXPECT_EQ(box->fld_Titel->text(), "Kategorien (2/3)");
            Click(box->btn_Cancel);
        });
    };
    Agree();
    AnswerNextBox("Enter");
    Click(window->miDrucker);
    EXPECT_EQ(ShownBoxes().value(1), "Ausdruck abgebrochen");
    EXPECT_EQ(Files(), "job1.pdf");
    EXPECT_FALSE(window->LastDruckerOK);
}

TEST_F(Outputs, AnotherWindowsPrinterSettingsDoNotAffectAJob) {
    Open();
    // Changes the printer's options while the job is starting. The page must still be upright A4,
    // 595 x 842 points, as set in the dialog.
    OnJob = [] { SetPrinterOptions(PdfPrinterName, true, 11); };
    Agree();
    Click(window->miDrucker);
    EXPECT_THAT(PdfTool("pdfinfo", {File("job1.pdf")}), Has("595 x 842"));
}

TEST_F(Outputs, ALayoutAsWideAsTheSheetNeedsNoConfirmation) {
    Open();
    TZNReportWriter& report = window->ReportWriter;
    report.LRand = report.RRand = 100;
    // The margins leave 2100 - 200 = 1900. The column ends exactly there, which is the widest
    // layout that may pass without a question.
    report.RptLabelListe[1][0].Breite = 1900 - report.RptLabelListe[1][0].XPos;
    Agree();
    Click(window->miDrucker);
    EXPECT_TRUE(window->LastDruckerOK);
}

TEST_F(Outputs, AnUnattendedPdfPrinterDoesNotAskForItsFile) {
    // Replaces the fixture's chooser with the one that asks the user. The fixture's destructor
    // removes it again.
    SetPdfFileChooser(ChoosePrintFile);
    Open();
    AppCfg().LastPublishVerz = Folder.path();
    window->ReportWriter.ListTitel = "H21/D21";
    // The first dialog is the printer's, the second asks for the file. The slash in the title
    // can't be part of a file name and becomes a space.
    Agree();
    Agree();
    Click(window->miDrucker);
    EXPECT_EQ(Files(), "Pokal - H21 D21.pdf");

    // Nobody could answer the file dialog here, so printing has to end with an error instead of
    // waiting.
    const TOutcome outcome = RunUnattended(std::chrono::milliseconds(0), [&] {
        TZNReportPrint output(window->ReportWriter, {});
        output.ShowBox = false;
        output.Print();
    });
    EXPECT_THAT(outcome.Error, Has("Fehler beim Zugriff auf den Drucker"));
}

// --- Labels ---

TEST_F(Outputs, LabelsArePrintedWithTheDialogsSettings) {
    Open<TLabelReport>();
    WriteGroups({3});
    In<TZNLabelPrintDlgForm>([](TZNLabelPrintDlgForm& dialog) {
        Picture(&dialog, "label-dialog");
        EXPECT_EQ(dialog.fld_LabelSize->text(), "70 x 37 mm");
        Type(dialog.Sheet.fld_AnzReihen, "1");
        Type(dialog.Sheet.fld_AnzSpalten, "2");
        Type(dialog.Raender->LRand, "10");
        // One row and two columns with a left margin of 10 mm: (210 - 10) / 2 = 100 wide and 297 /
        // 1 high. Three labels therefore need two sheets.
        EXPECT_EQ(dialog.fld_LabelSize->text(), "100 x 297 mm");
        Click(dialog.btn_OK);
    });
    Click(window->miLabel);
    EXPECT_TRUE(window->LastLabelOK);
    EXPECT_EQ(PdfPages(File("job1.pdf")), QStringList({"Nr0 Nr1", "Nr2"}));
    // The state needed while labels are written must be gone afterwards, or the next command would
    // find an open database and a stale printout.
    EXPECT_FALSE(window->KatDB.Active() || window->LabelPrintout || window->IsDoingLabels);
}

TEST_F(Outputs, LabelsCanBeWrittenToOneFileOrSeparateOnes) {
    Open<TLabelReport>();
    const QList<int> headers = WriteGroups({2, 1});
    Agree();
    Click(window->miLabelPdf);
    EXPECT_TRUE(window->LastLabelPdfOK);
    EXPECT_EQ(PdfPages(File("Liste.pdf")), QStringList("Nr0 Nr1 Nr0"));

    In<TZNLabelPrintPdfForm>([](TZNLabelPrintPdfForm& dialog) {
        Picture(&dialog, "label-pdf-dialog");
        Click(dialog.fld_DateienTrennen);
        Click(dialog.btn_OK);
    });
    AnswerNextBox("Ja"); // replaces the file
    Click(window->miLabelPdf);
    const TUploadFiles& files = window->LabelLayout.UploadFiles;
    ASSERT_EQ(files.size(), 3u);
    // Separate files are made for single labels, not for groups as in the report. The second label
    // still belongs to the first group, hence headers[0].
    EXPECT_EQ(files[1], (TUploadFile{File("Liste_0002.pdf"), headers[0]}));
    EXPECT_EQ(PdfPages(files[1].FileName), QStringList("Nr1"));
    EXPECT_EQ(window->LabelLayout.AnzSpalten * window->LabelLayout.AnzReihen, 1);
}

// The label layout stores the name of the last PDF file, which may come from another list.
TEST_F(Outputs, TheLabelFileIsNamedAfterItsList) {
    Open<TLabelReport>();
    // Without a last folder, the new name takes its folder from the stored file name but nothing
    // else.
    AppCfg().LastPublishVerz.clear();
    window->LabelLayout.PdfFileName = File("Andere Liste - Etiketten.pdf");
    In<TZNLabelPrintPdfForm>([this](TZNLabelPrintPdfForm& dialog) {
        EXPECT_EQ(dialog.fld_Dateiname->Dateiname(), File("Pokal - Kategorien - Etiketten.pdf"));
        dialog.Close();
    });
    Click(window->miLabelPdf);
}

TEST_F(Outputs, DottedLinesEndWithTheirField) {
    // Inherits the constructor so that Open() can create it with its owner.
    struct TBlankReceipt : TLabelReport {
        using TLabelReport::TLabelReport;
        void WriteLabelFields(int) override {
            LabelPrintout->WriteFeld(QString(". ").repeated(50), 15);
        }
    };
    Open<TBlankReceipt>();
    WriteGroups({1});
    Agree();
    Click(window->miLabelPdf);
    const QString text = PdfPages(File("Liste.pdf")).join("").remove(' ');
    // An empty text would equal zero dots and pass the next check. That one fails on any other
    // character, such as an ellipsis where the line was cut.
    EXPECT_GT(text.size(), 10);
    EXPECT_EQ(text, QString(text.size(), '.'));
}

TEST_F(Outputs, FilesForEMailsAreAssignedToTheirGroups) {
    Open<TLabelReport>();
    const QList<int> headers = WriteGroups({0, 25, 0, 2});               // a sheet has 24 labels
    window->ReportWriter.PdfToWeb = window->LabelLayout.PdfToWeb = true; // ignored for e-mails

    window->EMailTyp = emLabelPDF;
    In<TZNLabelPrintPdfForm>([&](TZNLabelPrintPdfForm& dialog) {
        EXPECT_FALSE(dialog.fld_PdfToWeb->isVisible() || dialog.fld_DateienTrennen->isEnabled());
        // A base name of 95 characters is refused and the dialog stays open, so a shorter one can
        // be entered.
        dialog.fld_Dateiname->setText(File(QString(95, 'x')));
        Click(dialog.btn_OK);
        EXPECT_EQ(dialog.ModalResult(), mrNone);
        dialog.fld_Dateiname->setText(File("E.pdf"));
        Click(dialog.btn_OK);
    });
    window->SendEMails();
    EXPECT_TRUE(window->LastLabelPdfOK);
    // Groups without lines have no labels and get no file. The numbers run on without gaps, so
    // 0002 belongs to the fourth group. Its header index, not the file's number, leads to the
    // group.
    const std::vector<TUploadFile> expected{{File("E_0001.pdf"), headers[1]},
                                            {File("E_0002.pdf"), headers[3]}};
    EXPECT_TRUE(window->LabelLayout.UploadFiles == expected);
    // 25 labels at 24 a sheet take two pages.
    EXPECT_EQ(PdfPages(File("E_0001.pdf")).size(), 2);
    EXPECT_EQ(PdfPages(File("E_0002.pdf")), QStringList("Nr0 Nr1"));

    window->EMailTyp = emPDF;
    ReplaceFile(File("Liste.pdf"), "stays"); // avoids a question
    In<TZNPrintPdfForm>([](TZNPrintPdfForm& dialog) { Click(dialog.btn_OK); });
    window->SendEMails();
    EXPECT_EQ(ReadWholeFile(File("Liste.pdf")), "stays");
    EXPECT_TRUE(window->LastPdfOK && window->LabelLayout.UploadFiles.empty());
    // Unlike the labels, the report gives a file to empty groups as well, so here the files and
    // the headers match one to one.
    ASSERT_EQ(window->ReportWriter.UploadFiles.size(), 4u);
    EXPECT_EQ(window->ReportWriter.UploadFiles[3].HeaderIndex, headers[3]);
    // Separate files are only for the e-mails. If this setting were kept, the next labels would be
    // printed one per sheet.
    EXPECT_FALSE(window->ReportWriter.PdfDateienTrennen || window->LabelLayout.PdfDateienTrennen);
}

TEST_F(Outputs, CombinedLabelsAreFollowedByTheirReports) {
    Open<TLabelReport>();
    window->IsKombiLabel = true;
    WriteGroups({3});
    // Each label is a page of its own, followed by its report if there is one. Nr1 has none.
    const QStringList expected{"Nr0", "Karte0", "Nr1", "Nr2", "Karte2"};
    Agree();
    Click(window->miLabelPdf);
    const QStringList pages = PdfPages(File("Liste.pdf"));
    ASSERT_EQ(pages.size(), expected.size());
    EXPECT_EQ(window->LastMainDateiname, File("Liste.pdf"));
    Agree();
    Click(window->miLabel);
    // What was one page of the PDF file is one job on the printer, so page i matches job i + 1.
    // The assertion on the count also keeps the loop within both lists.
    ASSERT_EQ(Jobs, expected.size());
    for (int i = 0; i < Jobs; ++i) {
        EXPECT_THAT(pages[i], Has(expected[i]));
        EXPECT_THAT(PdfPages(File(QString("job%1.pdf").arg(i + 1))).join(""), Has(expected[i]));
    }
}

} // namespace
