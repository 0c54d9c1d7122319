// Values typed one below the other must reach the records shown there, whatever the sorting.
#include "GridFixture.h"

#include "platform/system/System.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class GridPlaces : public Grid {
protected:
    void SetUp() override {
        Grid::SetUp();
        Teams.AfterPost = [](TDataSet& table) { table.Refresh(); }; // like work windows
    }

    int TeamAt(int row) const { return View->Value(View->RecordAt(row), "IdNr").toInt(); }
    // Runs `work` as if another user changed the table.
    void Elsewhere(const std::function<void()>& work) {
        const TControlsGuard controls(Teams);
        const TPositionGuard position(Teams);
        work();
    }
    void ChangeElsewhere(int team, const QString& field, const QVariant& value) {
        Elsewhere([&] {
            Teams.Locate("IdNr", team);
            Teams.Edit();
            Teams.FieldByName(field).SetValue(value);
            Teams.Post();
        });
    }
};

TEST_F(GridPlaces, DownAfterTypingGoesToTheRowShownBelow) {
    using TOrder = void (*)(TZNGridView&);
    const struct {
        const char* Name;
        TOrder Order;
        const char* Column;
        QStringList Typed;
    } cases[]{
        {"sorted",
         [](TZNGridView& view) { view.Column("Name").SetSortOrder(soAscending); },
         "Name",
         {"Zug", "Yens", "Aarau"}},
        {"downwards",
         [](TZNGridView& view) { view.Column("Name").SetSortOrder(soDescending); },
         "Name",
         {"Aarau", "Zug", "Bern"}},
        {"grouped",
         [](TZNGridView& view) {
             view.Column("Kat").SetGroupIndex(0);
             view.Column("Name").SetSortOrder(soAscending);
         },
         "Name",
         {"Zug", "Yens", "Aarau"}},
        {"many alike",
         [](TZNGridView& view) { view.Column("Kat").SetSortOrder(soAscending); },
         "Kat",
         {"H35", "H40", "A"}},
        {"filtered",
         [](TZNGridView& view) { view.CommitAndSetColumnFilter(view.Column("Kat"), {"D21"}); },
         "Kat",
         {"H21", "H35", "H21"}},
    };
    int next = 80;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        View->ClearSorting();
        View->ClearGrouping();
        View->CommitAndClearFilter();
        c.Order(*View);
        View->SetTopRow(0);
        const int first = View->IsGroupRow(0) ? 1 : 0;
        const std::vector teams{TeamAt(first), TeamAt(first + 1), TeamAt(first + 2)};
        ClickCell(first, c.Column);
        for (const QString& text : c.Typed) {
            Press(&Window, text, "Down");
            Elsewhere([&] { Add(next++, "D21"); });
        }
        for (std::size_t i = 0; i < teams.size(); ++i) {
            EXPECT_EQ(Teams.Lookup("IdNr", teams[i], c.Column), c.Typed[static_cast<int>(i)]);
        }
    }
}

TEST_F(GridPlaces, ChangedRowStaysUntilTheUserSortsAgain) {
    View->Column("Name").SetSortOrder(soAscending);
    const struct {
        const char *Name, *Typed;
        std::function<void()> Ask;
    } cases[]{
        {"F5", "Y", [this] { View->ReapplyOrder(); }},
        {"heading", "Z", [this] { ClickHead("Name"); }}, // now in descending order
        {"filter", "A",
         [this] {
             View->CommitAndSetColumnFilter(View->Column("Kat"), {"D21", "H21"});
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        View->SetTopRow(0);
        ClickCell(1, "Name");
        const int team = Focused();
        Press(&Window, c.Typed, "Up");
        Teams.Refresh();
        EXPECT_EQ(TeamAt(1), team);
        c.Ask();
        EXPECT_NE(TeamAt(1), team);
    }
}

// Another PC changes the table while people tick rows one below the other.
TEST_F(GridPlaces, ChangesByOthersMoveNoRows) {
    View->Column("Name").SetSortOrder(soAscending);
    Elsewhere([this] { Add(0, "H21"); });
    ChangeElsewhere(10, "Name", "Zz");
    ChangeElsewhere(11, "Name", "A");
    Elsewhere([this] { Add(51, "D21"); });
    EXPECT_THAT(Column("Name", 4), ElementsAre("Team 1", "Zz", "A", "Team 12"));
    EXPECT_THAT(Column("IdNr").mid(49), ElementsAre("9", "0", "51"));
    View->ReapplyOrder();
    EXPECT_THAT(Column("Name", 3), ElementsAre("A", "Team 0", "Team 1"));

    // In groups, new rows come last.
    View->Column("Kat").SetGroupIndex(0);
    Elsewhere([this] { Add(-1, "D21"); });
    ChangeElsewhere(2, "Kat", "H21");
    const QStringList numbers = Column("IdNr");
    EXPECT_EQ(numbers.indexOf("-1") + 1, numbers.lastIndexOf("Kategorie: H21"));
    EXPECT_LT(numbers.indexOf("2"), numbers.indexOf("-1"));
}

// Without a dataset, the window fills the rows and sets values that depend on the typed one.
TEST_F(GridPlaces, EditedRowsStayInPlaceWithoutADataset) {
    View->SetDataSet(nullptr);
    View->ClearRecords();
    for (int i = 1; i <= 3; ++i) View->AddRecord({i, "H21", QString("Team %1").arg(i)});
    View->Column("Name").SetSortOrder(soAscending);
    View->Column("Kat").SetSortOrder(soAscending);
    View->OnEditValueChanged = [this](TZNGridColumn&) {
        View->SetValue(View->FocusedRecord(), View->Column("Kat"), "D21");
    };
    ClickCell(0, "Name");
    for (const char* text : {"Zug", "Bern", "Yens"}) {
        Press(&Window, text, "Down");
        View->AddRecord({9, "H21", "Team 9"});
    }
    EXPECT_THAT(Column("IdNr", 3), ElementsAre("1", "2", "3"));
    EXPECT_THAT(Column("Name", 3), ElementsAre("Zug", "Bern", "Yens"));

    // If the window restores the old value, the row moves to its sorted position again.
    View->ReapplyOrder();
    View->OnEditValueChanged = [](TZNGridColumn&) {};
    ClickCell(0, "Name");
    const TGridRecord first = View->FocusedRecord();
    Press(&Window, "Zz", "Enter");
    EXPECT_EQ(View->RowOf(first), 0);
    for (const char* text : {"Bern", "Zzz"}) {
        View->SetValue(first, View->Column("Name"), text);
    }
    EXPECT_EQ(View->RowOf(first), View->RowCount() - 1);
}

TEST_F(GridPlaces, TypingOnAGroupRowChangesNoRecord) {
    View->Options.IncSearch = true;
    View->Column("Name").SetSortOrder(soAscending);
    View->Column("Kat").SetGroupIndex(0);
    View->FocusRow(0);
    const int beeps = BeepCount();
    Press(&Window, "Team 4", "Enter");
    EXPECT_EQ(BeepCount(), beeps + 6);
    EXPECT_EQ(View->FocusedRow(), 0);
    EXPECT_EQ(Teams.State(), dsBrowse);

    View->Options.Editing = false;
    Press(&Window, "Team 4");
    EXPECT_EQ(Focused(), 4);
}

// Showing a row may take longer than the pause that begins a new search.
TEST_F(GridPlaces, DigitsFormOneSearchEvenIfRowsAreShownSlowly) {
    View->Options.IncSearch = true;
    View->Options.Editing = false;
    View->OnFocusedRecordChanged = [] { QThread::msleep(1600); };
    Press(&Window, "23");
    EXPECT_EQ(Focused(), 23);
}

} // namespace
