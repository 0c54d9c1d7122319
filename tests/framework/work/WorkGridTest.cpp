// The grid of a work window: layouts, order, filter, search and tabs.
#include "WorkGridFixture.h"
#include "framework/grid/GridFilterPopup.h"
#include "platform/system/System.h"

// --- Layouts ---

TEST_F(WorkGridTest, LayoutIsRestored) {
    Open();
    EXPECT_EQ(VisibleColumns(), "IdNr Name Kat Start");
    View().Column("IdNr").SetVisible(false);
    View().Column("Start").SetPosition(0);
    View().Column("Name").SetWidth(222);
    View().Column("Name").SetSortOrder(soDescending);
    View().Column("Kat").SetGroupIndex(0);
    ReOpen();
    EXPECT_EQ(VisibleColumns(), "Start Name Kat"); // the grouping isn't restored
    EXPECT_EQ(View().Column("Name").Width(), 222);
    EXPECT_EQ(Column("Name"), "Burgstadt, Altdorf 2, Altdorf 1");

    Click(window->miWorkGridLayout);
    Click(window->miRestoreWorkGrid);
    EXPECT_EQ(VisibleColumns(), "IdNr Name Kat Start");
    EXPECT_EQ(View().Column("Name").Width(), 180);
    EXPECT_EQ(Column("Name"), "Altdorf 1, Altdorf 2, Burgstadt");
}

TEST_F(WorkGridTest, LayoutOfAnOlderDesignIsIgnored) {
    class TNewer : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        void InitForm() override {
            TSampleWorkForm::InitForm();
            NewGridRelDate = "20240501";
        }
    };
    Open();
    View().Column("Kat").SetVisible(false);
    window->close();
    Settle();
    Open<TNewer>();
    EXPECT_EQ(VisibleColumns(), "IdNr Name Kat Start");
    View().Column("Name").SetVisible(false);
    window->close();
    Settle();
    Open<TNewer>();
    EXPECT_EQ(VisibleColumns(), "IdNr Kat Start");
}

TEST_F(WorkGridTest, LayoutIsOnlyStoredWhenWanted) {
    class TFixed : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        void BeforeClose() override { SaveLayout = false; }
    };
    Open<TFixed>();
    View().Column("Kat").SetVisible(false);
    ReOpen();
    EXPECT_EQ(VisibleColumns(), "IdNr Name Kat Start");
}

// --- Order ---

TEST_F(WorkGridTest, ClickOnTheSurnamesHeadSortsByBothNames) {
    Open();
    window->NameCol = &View().Column("Kat"); // these columns replace the names
    window->VornameCol = &View().Column("Name");
    View().Column("Start").SetSortOrder(soDescending);
    ClickHead("Kat");
    EXPECT_EQ(Column("Name"), "Altdorf 2, Altdorf 1, Burgstadt");
    ClickHead("Kat");
    EXPECT_EQ(Column("Name"), "Burgstadt, Altdorf 1, Altdorf 2");
    EXPECT_EQ(View().SortingColumns().size(), 2u);
    ClickHead("Start");
    EXPECT_EQ(Column("Name"), "Altdorf 1, Altdorf 2, Burgstadt");
}

// --- Search ---

TEST_F(WorkGridTest, SearchFocusesMatchingRows) {
    Open();
    window->miSuchen->setFocus();
    int beeps = BeepCount();
    Press(window, "A"); // no column is sorted
    EXPECT_EQ(BeepCount(), beeps + 1);

    View().Column("Name").SetSortOrder(soDescending);
    const auto focused = [this] { return View().FocusedValue("Name").toString(); };
    const struct {
        QString Typed;
        QString Found;
        int Beeps;
    } steps[] = {
        {"Backspace", "Burgstadt", 0}, // an empty search finds the first row
        {"a", "Altdorf 2", 0},
        {"x", "Altdorf 2", 1},
    };
    for (const auto& step : steps) {
        beeps = BeepCount();
        Press(window, step.Typed);
        EXPECT_EQ(focused(), step.Found) << step.Typed.toStdString();
        EXPECT_EQ(BeepCount() - beeps, step.Beeps) << step.Typed.toStdString();
        EXPECT_TRUE(window->miSuchen->hasFocus());
    }
    Press(window, "Backspace");
    Click(window->miSuchen->LeftButton());
    EXPECT_EQ(focused(), "Altdorf 1");
    Click(window->miSuchen->LeftButton());
    EXPECT_EQ(focused(), "Altdorf 1");

    View().Column("Kat").SetGroupIndex(0);
    window->EnableControls();
    EXPECT_FALSE(window->miSuchen->isEnabled());
}

// --- Filter ---

TEST_F(WorkGridTest, FilterBeginsWithTheFocusedValue) {
    Open();
    View().Options.ColumnFiltering = true;
    View().ApplyOptions();
    Press(window, "Down");
    const auto openFilter = [this] {
        ClickHead("Kat", 8);
        auto* popup = dynamic_cast<TGridFilterPopup*>(QApplication::activePopupWidget());
        ASSERT_TRUE(popup);
        popup->close();
        Settle();
    };
    openFilter();
    EXPECT_EQ(Column("Name"), "Altdorf 2");
    Picture(window, "work-filter");
    // Opening the filter again keeps the user's choice.
    View().CommitAndSetColumnFilter(View().Column("Kat"), {"D21", "H21"});
    openFilter();
    EXPECT_EQ(View().RowCount(), 3);
}

// --- Tabs ---

TEST_F(WorkGridTest, TabsShowTheLevels) {
    class TTwoTables : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        TTwoTables(QWidget* owner) : TSampleWorkForm(owner) {
            Clubs.SetTableName("Club");
            tvClub = WorkGrid->AddView("tvClub");
            tvClub->AddColumns({{"ClubNr", "Nr", 60}, {"Ort", "Ort", 180}});
            WorkGrid->Levels(0).Caption = "Staffeln";
            WorkGrid->AddLevel("WorkGridLevel2", "Vereine", tvClub);
            AttachTable(Clubs);
            AttachView(*tvClub);
            tvClub->SetDataSet(&Clubs);
        }
        void LinkTables() override {
            TSampleWorkForm::LinkTables();
            AktWKDaten()->LinkDB(Clubs);
        }
        void OpenTables() override {
            TSampleWorkForm::OpenTables();
            OpenTable(Clubs);
        }
        void ValidateRecord() override {}
        void InitNewRecord() override {}
        TKarteiTable Clubs;
        TZNGridView* tvClub;
    };
    Add(Create("Club", {{"ClubNr", ftInteger}, {"Ort", ftString, 30}},
               {{"", "ClubNr", ixPrimary | ixUnique}}),
        {{1, "Altdorf"}});
    Open<TTwoTables>();
    auto& form = dynamic_cast<TTwoTables&>(*window);
    const auto clickTab = [&](int tab) {
        ClickAt(form.WorkTabs, form.WorkTabs->tabRect(tab).center());
    };
    Picture(window, "work-tabs");
    clickTab(1);
    EXPECT_EQ(form.WorkGrid->ActiveView(), form.tvClub);
    Press(window, "Ins", "2", "Tab", "Cham");
    EXPECT_FALSE(form.WorkTabs->isTabVisible(0));
    EXPECT_EQ(form.stf_Geaendert->Caption(), "EinfuegenStatus");
    Press(window, "Enter", "Esc");
    EXPECT_TRUE(form.WorkTabs->isTabVisible(0));
    EXPECT_EQ(Stored("Club"), "1 Altdorf, 2 Cham");

    // Code can change both tables. The window counts as changed until both are saved.
    form.WorkDB.Edit();
    form.Clubs.Edit();
    form.Clubs.Cancel();
    EXPECT_TRUE(form.Geaendert());
    EXPECT_TRUE(form.miPost->isEnabled());
    form.WorkDB.Cancel();
    EXPECT_FALSE(form.Geaendert());
    clickTab(0);
    EXPECT_EQ(form.WorkGrid->ActiveView(), form.tvWorkGridDB);
}
