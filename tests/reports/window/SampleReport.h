// A report window with its main window and competition:
//     class Sample : public ReportTest { … };
//     Open();                          // as the main window opens it
//     Press(window, "F5");
//     EXPECT_EQ(Lines(), "H21 D21");
#pragma once

#include "framework/basics/ZNML.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/tabledb/DBTables.h"
#include "reports/window/BaseReport.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"
#include "support/reports/LayoutFolders.h"

// Records its calls: "removed Kategorien".
class TSampleMainForm : public TGuarded<QWidget>, public IFensterListe {
public:
    // Registers itself as the main form before it is shown, so a window opened afterwards finds it
    // there and its calls land in Calls.
    TSampleMainForm() {
        SetMainForm(this);
        resize(1000, 700);
        show();
    }
    QStringList Calls;

    void ChangeFensterItemStatus(QWidget* form, TFensterArt, bool minimized) override {
        Calls += (minimized ? "minimized " : "shown ") + form->windowTitle();
    }
    void ChangeFensterItemCaption(QWidget*, TFensterArt, const QString& caption) override {
        Calls += "called " + caption;
    }
    // Any kind of window other than faReport is logged as "removed run ", so closing this report
    // form must give exactly "removed Kategorien".
    void RemoveFensterFromItems(QWidget* form, TFensterArt art) override {
        Calls += (art == faReport ? "removed " : "removed run ") + form->windowTitle();
    }
};

// Lists the competition's classes with the shipped layouts.
class TSampleReportForm : public TBaseReportForm {
public:
    explicit TSampleReportForm(QWidget* owner) : TBaseReportForm(owner, "SampleReportForm") {
        setWindowTitle("Kategorien");
        FormIcon->SetImage(&ImageModul().imlWorkMld, 2);
        tvReportAuswahl->AddColumns({
            {"KatNr", "Nr", 60},
            {"KatKurz", "Kurz", 100},
            {"KatLang", "Lang", 250},
            {"KatTyp1", "", 60, cvInternal},
        });
        tvReportAuswahl->SetDataSet(&AuswKatDB);
        AuswahlKey = "KatNr";
    }

    // Tests change these before opening the window.
    inline static int ReportId = 2010001;
    // Runs as the last step of InitForm, after the base class and both report ids are set, so it
    // can override either of them.
    inline static std::function<void(TSampleReportForm&)> OnInit;
    inline static std::function<void(TSampleReportForm&)> OnWrite; // before each line

    // WriteRecord moves this table with Locate. The selection list is bound to AuswKatDB instead,
    // a separate table object on the same "Kat".
    TKarteiTable KatDB{{}, "Kat"};

    using TBaseReportForm::AuswahlVisible, TBaseReportForm::IsAppendingReport,
        TBaseReportForm::IsWorkReport, TBaseReportForm::ReportMainTable,
        TBaseReportForm::InsertNewLayouts, TBaseReportForm::InitSubIndexes,
        TBaseReportForm::DoRefresh;

protected:
    void InitForm() override {
        TBaseReportForm::InitForm();
        HelpContext = 2200;
        ReportWriter.SetReportId(ReportId);
        LabelLayout.SetReportId(ReportId);
        if (OnInit) OnInit(*this);
    }
    void LinkTables() override {
        AktWK()->LinkDB(AuswKatDB);
        AktWK()->LinkDB(KatDB);
    }
    void FillAuswahl() override { OpenTable(AuswKatDB); }
    void CloseAuswahl() override { CloseTable(AuswKatDB); }
    void OpenTables() override { OpenTable(KatDB); }
    void CloseTables() override { CloseTable(KatDB); }
    // Writes one class as one line of list 1. The field numbers given here are the ones needed to
    // read the text back: Lines() asks for 15 and so gets KatKurz, for example "H21".
    void WriteRecord(int katNr, TGridRecord) override {
        // The hook comes before Locate, so a change it makes to the class still affects this line,
        // and an exception from it leaves the line out.
        if (OnWrite) OnWrite(*this);
        // A class that can't be found, for example because it has been deleted since it was
        // selected, gives no line and no error.
        if (!KatDB.Locate("KatNr", katNr)) return;
        QString zeile = ReportWriter.InitRptZeile(1);
        const auto write = [&](const char* field, int feldId) {
            ReportWriter.WriteRptColumn(1, zeile, KatDB.FieldByName(field).AsString(), feldId);
        };
        write("KatNr", 9);
        write("KatKurz", 15);
        write("KatLang", 3);
        write("AnzL", 81);
        ReportWriter.WriteList(1, zeile, katNr);
    }
    void WriteLabelFields(int katNr) override {
        LabelPrintout->WriteFeld(QString::number(katNr), 9);
    }

private:
    TKarteiTable AuswKatDB{{}, "Kat"};
};

class ReportTest : public testing::Test {
protected:
    // The hooks and the report id are static and outlive each test, so they are reset here.
    // Otherwise a failing OnWrite from one test would also break the next one.
    ReportTest() {
        InstallZNStyle();
        // applicationDirPath() has no slash at its end, so one is added.
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        AppCfg().CheckAppSettingsSubFolders();
        Translator.SetLanguage(German);
        TSampleReportForm::ReportId = 2010001;
        TSampleReportForm::OnInit = {};
        TSampleReportForm::OnWrite = {};
    }
    // The window goes first, while Main, WK and Folders still exist: members are destroyed only
    // after this body has run.
    ~ReportTest() override {
        FreeForm(window);
        Settle();
    }

    // Opens the window as the main window does.
    template <class Form = TSampleReportForm>
    void Open() {
        // Form must derive from TSampleReportForm to fit the pointer. A second Open() without
        // Close() overwrites it, and the destructor then frees only the newer window.
        window = CreateForm<Form>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
    }
    void Close() {
        window->Close();
        Settle();
        // The pointer becomes null only when the form is deleted, so a form that refuses to close
        // or is merely hidden fails here.
        EXPECT_FALSE(window);
    }
    // Opens the default form class again, even if the test had called Open() with another one.
    void Reopen() {
        Close();
        Open();
    }

    // Returns the classes and messages in the report: "H21 D21".
    QString Lines() const {
        QStringList lines;
        for (const TReportZeile& zeile : window->ReportWriter.ZeilenListe) {
            // Messages are taken whole, so a test can recognise a failed report by its text.
            if (zeile.zTyp == ztLog) lines += zeile.Zeilentext;
            if (zeile.zTyp > ztListe) {
                lines += window->ReportWriter.GetRptColumnText(1, zeile.Zeilentext, 15);
            }
        }
        return lines.join(' ');
    }

    void ClickRow(int row) {
        const TZNAuswahlView& view = *window->tvReportAuswahl;
        // The row is counted from 0 in the order of RecordAt(). A row that is scrolled out of view
        // has an empty cell and can't be clicked.
        const QRect cell = view.CellRect(view.RecordAt(row), view.Column("KatKurz"));
        // A failure only leaves this method; the calling test continues without the click.
        ASSERT_FALSE(cell.isEmpty()) << "row " << row << " can't be seen";
        ClickAt(window->tvReportAuswahl, cell.center());
    }
    template <class Part = QWidget>
    Part* Find(const QString& name) const {
        return FindPart<Part>(window, name);
    }

    // The order of these members matters: they are created from top to bottom and destroyed in
    // reverse. Translator takes the address of Main and so must stay below it.
    LayoutFolders Folders;
    // With all classes selected, Lines() gives "H21 D21 H40".
    Competition WK = Competition::With("H21 3, D21 3, H40 2");
    TSampleMainForm Main;
    static constexpr int German = 2, English = 3;
    TMLTranslator Translator{&Main};
    QPointer<TSampleReportForm> window;
};
