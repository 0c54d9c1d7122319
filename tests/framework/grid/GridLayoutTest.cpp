#include "framework/grid/GridLayout.h"
#include "framework/grid/ZNAuswahlGrid.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "support/framework/Windows.h"
#include "tables/memory/MemTable.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Layouts : public testing::Test {
protected:
    QTemporaryDir folder;
    QString file = folder.filePath("Form000002010.ini");
    TZNGrid grid;
    TZNGridView* view = grid.AddView("tvWorkGridDB");

    void SetUp() override {
        view->AddColumns(
            {{"IdNr", "", 50}, {"StartNr", "", 60}, {"Name", "", 70}, {"Text1", "", 80, cvHidden}});
        view->Column("StartNr").SetSortOrder(soAscending);
    }

    // Returns the columns with width and sorting: "Name 70". Hidden ones are in brackets.
    std::vector<QString> Look(const TZNGridView* view) const {
        std::vector<QString> columns;
        for (const TZNGridColumn* column : view->ColumnsByPosition()) {
            QString text = column->FieldName() + ' ' + QString::number(column->Width());
            if (!column->Visible()) text = '(' + text + ')';
            if (column->SortOrder() != soNone) {
                text += (column->SortOrder() == soAscending ? " +" : " -") +
                        QString::number(column->SortIndex());
            }
            columns.push_back(text);
        }
        return columns;
    }

    void Change() {
        view->Column("Name").SetPosition(0);
        view->Column("Name").SetWidth(123);
        view->Column("Text1").SetVisible(true);
        view->Column("IdNr").SetVisible(false);
        view->Column("Name").SetSortOrder(soDescending);
        view->Column("IdNr").SetSortOrder(soAscending);
        view->Column("StartNr").SetSortOrder(soNone);
    }

    bool Restore(const QString& section) {
        ReplaceFile(file, section.toUtf8());
        return LoadViewLayout(*view, IniFile(file), "tvWorkGridDB");
    }
};

TEST_F(Layouts, DesignedAndChangedLayoutsAreStoredSeparately) {
    const auto designed = Look(view);
    StoreOrgGridLayout(grid, file);
    Change();
    const auto changed = Look(view);
    EXPECT_THAT(changed, ElementsAre("Name 123 -0", "(IdNr 50) +1", "StartNr 60", "Text1 80"));
    WriteGridLayout(grid, file, "QVMldTeilnehmerForm", "20240101");

    EXPECT_TRUE(LoadViewLayout(*view, IniFile(file), "tvWorkGridDB_Org"));
    EXPECT_EQ(Look(view), designed);
    QString date;
    ReadGridLayout(grid, file, "QVMldTeilnehmerForm", "20240101", date);
    EXPECT_EQ(Look(view), changed);
}

TEST_F(Layouts, LayoutsOfAnOlderDesignAreIgnored) {
    const auto designed = Look(view);
    QString date;
    ReadGridLayout(grid, file, "Form", "20160101", date); // the file is missing
    EXPECT_EQ(date, "20160101");
    Change();
    WriteGridLayout(grid, file, "Form", date);
    const auto changed = Look(view);

    TZNGrid newGrid;
    newGrid.AddView("tvWorkGridDB")->AddColumns({{"IdNr", "", 40}, {"Name", "", 200}});
    ReadGridLayout(newGrid, file, "Form", "20240101", date);
    EXPECT_EQ(date, "20240101");
    EXPECT_THAT(Look(&newGrid.Views(0)), ElementsAre("IdNr 40", "Name 200"));
    WriteGridLayout(newGrid, file, "Form", date);
    EXPECT_EQ(IniFile(file).ReadString("Form", "RelDate"), "20240101");
}

TEST_F(Layouts, GroupingAlignmentAndFiltersAreNotStored) {
    view->AddRecord({1, 2, "A", ""});
    view->Column("Name").SetGroupIndex(0);
    view->Column("Name").Alignment = Qt::AlignRight;
    view->CommitAndSetColumnFilter(view->Column("IdNr"), {"1"});
    WriteGridLayout(grid, file, "Form", "");
    view->ClearGrouping();
    view->CommitAndClearFilter();
    view->Column("Name").Alignment = Qt::AlignLeft;
    EXPECT_TRUE(LoadViewLayout(*view, IniFile(file), "tvWorkGridDB"));
    EXPECT_THAT(view->GroupingColumns(), testing::IsEmpty());
    EXPECT_EQ(view->FilterBarText(), "");
    EXPECT_EQ(view->Column("Name").Alignment, Qt::AlignLeft);
}

TEST_F(Layouts, BandsKeepTheirWidths) {
    view->AddBand("Quelle", 300);
    view->AddBand("Ziel", 200);
    StoreOrgGridLayout(grid, file);
    view->SetBand(1, {"Ziel", 250, false});
    EXPECT_TRUE(LoadViewLayout(*view, IniFile(file), "tvWorkGridDB_Org"));
    EXPECT_EQ(view->Band(1).Width, 200);
    EXPECT_FALSE(view->Band(1).Visible); // layouts can't hide bands
    EXPECT_FALSE(Restore("[tvWorkGridDB]\ntvWorkGridDBName=0,70,1,1,0\nBand1=-5\n"));
}

TEST_F(Layouts, UnknownColumnsAreIgnoredAndNewOnesShown) {
    // The view no longer has the column "Alt", but a new one, "StartNr".
    EXPECT_TRUE(Restore("[tvWorkGridDB]\n"
                        "tvWorkGridDBAlt=0,70,1,1,0\n"
                        "tvWorkGridDBText1=1,71,1,0,0\n"
                        "tvWorkGridDBIdNr=2,72,1,1,1\n"
                        "tvWorkGridDBName=3,73,0,0,0\n"));
    EXPECT_THAT(Look(view), ElementsAre("Text1 71", "StartNr 60", "IdNr 72 +0", "(Name 73)"));
}

TEST_F(Layouts, DamagedLayoutsAreIgnored) {
    const auto designed = Look(view);
    for (const char* entry : {"", "0", "0,70,1,1", "0,70,1,1,0,", "0,70,2,1,0", "0,70,1,3,0",
                              "-1,70,1,1,0", "0,99999999999,1,1,0", "\xC3\x28\x01"}) {
        const QString section = "[tvWorkGridDB]\ntvWorkGridDBText1=0,71,1,0,0\ntvWorkGridDBName=";
        EXPECT_FALSE(Restore(section + entry + '\n')) << entry;
        EXPECT_EQ(Look(view), designed) << entry;
    }
    EXPECT_FALSE(Restore("[tvAndere]\ntvWorkGridDBName=0,70,1,1,0\n"));
    EXPECT_FALSE(Restore(QString(1000, QChar(0))));
    EXPECT_EQ(Look(view), designed);
}

// --- Selection grids ---

class Auswahl : public testing::Test {
protected:
    TMemTable classes{"Kat", {{"KatNr", ftInteger}, {"KatKurz", ftString, 10}}};
    QWidget window;
    TZNAuswahlGrid* grid = new TZNAuswahlGrid(&window);
    TZNAuswahlView* view = static_cast<TZNAuswahlView*>(grid->AddView("tvReportAuswahl"));

    void SetUp() override {
        classes.Open();
        for (int i = 1; i <= 10; ++i) Add(i);
        classes.First();
        view->AddColumns({{"KatNr", "Nr", 40}, {"KatKurz", "Kurz", 80}, {"Mehr", "", 30}});
        view->Column("Mehr").Tag = TZNAuswahlView::ActionColumnTag;
        view->SetDataSet(&classes);
        grid->AddLevel("lvReportAuswahl", "", view);
        grid->resize(300, 250);
        window.resize(300, 250);
        window.show();
        window.activateWindow();
        grid->setFocus();
        Settle();
    }

    void Add(int number) {
        classes.Append();
        classes.FieldByName("KatNr").SetValue(number);
        classes.Post();
    }
    void ClickCell(int row, const QString& column) {
        const QPoint place = view->CellRect(view->RecordAt(row), view->Column(column)).center();
        QWidget* at = view->childAt(place);
        ClickAt(at, at->mapFrom(view, place));
    }
    std::vector<int> Selected() const {
        std::vector<int> numbers;
        for (const TGridRecord record : view->SelectedRecords()) {
            numbers.push_back(view->Value(record, "KatNr").toInt());
        }
        return numbers;
    }
};

TEST_F(Auswahl, ClicksAndKeysToggleRows) {
    ClickCell(2, "KatNr");
    ClickCell(4, "KatKurz");
    EXPECT_THAT(Selected(), ElementsAre(3, 5));
    ClickCell(2, "KatKurz");
    ClickCell(6, "Mehr"); // clicks here don't select
    EXPECT_THAT(Selected(), ElementsAre(5));
    Press(&window, "Down", "Space", "Up", "Up");
    EXPECT_THAT(Selected(), ElementsAre(5, 8));
}

TEST_F(Auswahl, AllSelectedEndsWhenTheUserDeselectsARow) {
    view->SelectAll();
    view->UnsetAllSelectedFlagIfPartial();
    EXPECT_TRUE(view->AllSelected);

    classes.Delete();
    view->UnsetAllSelectedFlagIfPartial();
    EXPECT_TRUE(view->AllSelected);
    EXPECT_EQ(view->SelectedCount(), 9);

    ClickCell(0, "KatNr");
    view->UnsetAllSelectedFlagIfPartial();
    EXPECT_FALSE(view->AllSelected);
    EXPECT_EQ(view->SelectedCount(), 8);
    ClickCell(0, "KatNr"); // now the user must select all again
    view->UnsetAllSelectedFlagIfPartial();
    EXPECT_FALSE(view->AllSelected);

    classes.EmptyTable();
    EXPECT_EQ(view->SelectedCount(), 0);
}

TEST_F(Auswahl, DesignedAndCustomizedLayoutsAreRestored) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("Form.ini");
    view->StoreToIni(file, false);
    view->Column("KatNr").SetWidth(77);
    view->StoreToIni(file, true);
    view->RestoreFromIni(file, false);
    EXPECT_EQ(view->Column("KatNr").Width(), 40);
    view->RestoreFromIni(file, true);
    EXPECT_EQ(view->Column("KatNr").Width(), 77);
    // Unreadable and unwritable files are ignored.
    view->StoreToIni(folder.path(), true);
    view->RestoreFromIni(folder.path(), true);
    view->RestoreFromIni(folder.filePath("none.ini"), true);
    EXPECT_EQ(view->Column("KatNr").Width(), 77);
}

} // namespace
