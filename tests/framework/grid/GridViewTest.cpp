#include "GridFixture.h"

#include "framework/grid/GridRoutines.h"
#include "platform/system/System.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

QLineEdit* OpenEdit(const TZNGridView* view) {
    return view->Editor() ? dynamic_cast<QLineEdit*>(view->Editor()->Widget()) : nullptr;
}

// --- Leaving a changed row ---

class Refusing : public Grid {
protected:
    // Begins to rename team 3, and selects part of the text.
    void SetUp() override {
        Grid::SetUp();
        ClickCell(2, "Name");
        Press(&Window, "Neu");
        ASSERT_TRUE(OpenEdit(View));
        OpenEdit(View)->setSelection(1, 2);
        Refuses = true;
    }
    void ExpectAsBefore(const char* way) {
        SCOPED_TRACE(way);
        EXPECT_EQ(Focused(), 3);
        EXPECT_EQ(View->FocusedColumn(), &View->Column("Name"));
        ASSERT_TRUE(OpenEdit(View));
        EXPECT_EQ(OpenEdit(View)->text(), "Neu");
        EXPECT_EQ(OpenEdit(View)->selectedText(), "eu");
        EXPECT_TRUE(OpenEdit(View)->hasFocus());
        EXPECT_EQ(Teams.State(), dsEdit);
    }
};

TEST_F(Refusing, KeepsRowTextAndSelection) {
    ExpectAsBefore("before");
    ClickCell(5, "Name");
    ExpectAsBefore("click");
    ClickCell(5, "Kat");
    ExpectAsBefore("click into another column");
    for (const char* key : {"Up", "Down", "PgDown", "PgUp", "Ctrl+End"}) {
        Press(&Window, key);
        ExpectAsBefore(key);
    }
    ClickHead("Kat");
    ExpectAsBefore("sorting");
    EXPECT_THAT(View->SortingColumns(), testing::IsEmpty());
    EXPECT_THROW(View->FocusRow(7), EAbort);
    ExpectAsBefore("code");
    EXPECT_THROW(View->CommitAndSetColumnFilter(View->Column("Kat"), {"D21"}), EAbort);
    ExpectAsBefore("filter");
    EXPECT_EQ(View->RowCount(), 50);
}

TEST_F(Refusing, WheelScrollsOnly) {
    Wheel(5);
    EXPECT_GT(View->TopRow(), 3);
    Wheel(-20);
    EXPECT_EQ(View->TopRow(), 0);
    ExpectAsBefore("wheel");
}

TEST_F(Refusing, RowCanBeLeftOnceItCanBeSaved) {
    Refuses = false;
    Press(&Window, "Down");
    EXPECT_EQ(Focused(), 4);
    EXPECT_EQ(Column("Name", 4).last(), "Team 4");
    EXPECT_EQ(Teams.Lookup("IdNr", 3, "Name"), "Neu");
}

// --- Following the dataset ---

TEST_F(Grid, FollowsDataset) {
    Teams.Locate("IdNr", 40);
    EXPECT_EQ(Focused(), 40);
    EXPECT_LE(View->TopRow(), 39);
    EXPECT_GT(View->TopRow() + View->FittingRowCount(), 39);

    Teams.Edit();
    Teams.FieldByName("Name").SetValue("Altdorf");
    EXPECT_EQ(View->FocusedValue("Name"), "Altdorf");
    Teams.Cancel();
    EXPECT_EQ(View->FocusedValue("Name"), "Team 40");

    Teams.SetFilter("Kat='D21'");
    Teams.SetFiltered(true);
    EXPECT_EQ(View->RowCount(), 25);
    EXPECT_EQ(Focused(), 2);
    Teams.Close();
    EXPECT_EQ(View->RowCount(), 0);
    EXPECT_EQ(View->FocusedRow(), -1);
}

TEST_F(Grid, KeepsItsRecordWhenOthersChangeRecords) {
    ClickCell(5, "Name");
    View->Column("Name").SetSortOrder(soDescending);
    const auto change = [this](auto code) {
        const TControlsGuard controls(Teams);
        code();
    };
    // Another user inserts and deletes records above the focused one.
    change([this] {
        const TPositionGuard position(Teams);
        Add(99, "H21");
        Teams.Locate("IdNr", 7);
        Teams.Delete();
    });
    EXPECT_EQ(Focused(), 6);
    EXPECT_EQ(View->RowCount(), 50);

    // If the edited record is deleted, its neighbour gets the focus, but no typed text.
    Press(&Window, "F2");
    change([this] { Teams.Delete(); });
    const int neighbour = Focused();
    EXPECT_NE(neighbour, 6);
    Press(&Window, "X", "Enter");
    EXPECT_EQ(Teams.State(), dsBrowse);
    EXPECT_FALSE(View->Editor());
    Press(&Window, "Down", "Up", "X", "Enter");
    Teams.Post();
    EXPECT_EQ(View->FocusedValue("Name"), "X");
    EXPECT_EQ(Teams.Lookup("IdNr", neighbour, "Name"), "X");
}

TEST_F(Grid, NewRecordStaysLastUntilTheUserSortsAgain) {
    View->Column("IdNr").SetSortOrder(soDescending);
    View->SetTopRow(0);
    ClickCell(3, "Name");
    Teams.Append();
    EXPECT_EQ(View->RowCount(), 51);
    EXPECT_EQ(View->FocusedRow(), 50);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("IdNr"));
    Teams.Cancel();
    EXPECT_EQ(View->RowCount(), 50);
    EXPECT_EQ(Focused(), 47);

    Teams.Append();
    Press(&Window, "100", "Tab", "H21", "Enter");
    Teams.Post();
    EXPECT_EQ(Focused(), 100);
    EXPECT_EQ(View->FocusedRow(), 50);
    View->ReapplyOrder();
    EXPECT_EQ(View->FocusedRow(), 0);
}

// --- Keys ---

TEST_F(Grid, KeysMoveAndEdit) {
    Press(&Window, "Down", "Down", "Right");
    EXPECT_EQ(Focused(), 3);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Kat"));
    Press(&Window, "Ctrl+End");
    EXPECT_EQ(Focused(), 50);
    Press(&Window, "Ctrl+Home", "End");
    EXPECT_EQ(Focused(), 1);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Name"));

    Press(&Window, "A", "Esc");
    EXPECT_EQ(View->FocusedValue("Name"), "Team 1");
    EXPECT_EQ(Teams.State(), dsEdit);
    Press(&Window, "Esc");
    EXPECT_EQ(Teams.State(), dsBrowse);

    bool seen = false;
    View->OnKeyDown = [&](QKeyEvent* key, bool& handled) {
        if (key->key() != Qt::Key_Return) return;
        EXPECT_FALSE(seen) << "the window sees each key once";
        seen = handled = true;
    };
    Press(&Window, "A", "Enter");
    EXPECT_TRUE(seen);
    EXPECT_TRUE(View->Editor());
}

TEST_F(Grid, ClickOnTheIndicatorFocusesItsRow) {
    const auto clickBeside = [this](int y) { ClickOn(QPoint(View->IndicatorWidth() / 2, y)); };
    clickBeside(View->RowRect(3).center().y());
    EXPECT_EQ(Focused(), 4);
    clickBeside(5); // beside the column heads
    EXPECT_EQ(Focused(), 4);
    View->Options.MultiSelect = true;
    clickBeside(View->RowRect(1).center().y());
    EXPECT_EQ(View->SelectedRecords(), std::vector({View->RecordAt(1)}));
}

TEST_F(Grid, WindowCanForbidEditingOrFocusingACell) {
    View->OnEditing = [this](TZNGridColumn& column, bool& allow) {
        allow = &column != &View->Column("Kat");
    };
    ClickCell(0, "Kat");
    Press(&Window, "X");
    EXPECT_EQ(Teams.State(), dsBrowse);
    View->OnCanFocusCell = [this](TGridRecord, TZNGridColumn& column, bool& allow) {
        allow = &column != &View->Column("Kat");
    };
    ClickCell(1, "Name");
    ClickCell(2, "Kat");
    EXPECT_EQ(Focused(), 3);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Name"));
}

// --- Order, groups, filter ---

TEST_F(Grid, ClicksOnHeadsSort) {
    ClickHead("Kat");
    EXPECT_THAT(Column("IdNr", 3), ElementsAre("2", "4", "6"));
    ClickHead("Kat");
    EXPECT_THAT(Column("IdNr", 3), ElementsAre("1", "3", "5"));
    EXPECT_EQ(Focused(), 1);
    ClickHead("IdNr");
    EXPECT_EQ(View->Column("Kat").SortOrder(), soNone);
    EXPECT_THAT(Column("IdNr", 3), ElementsAre("1", "2", "3"));
}

TEST_F(Grid, ClosingAGroupMovesTheFocusToItsRow) {
    View->Column("Kat").SetGroupIndex(0);
    EXPECT_EQ(View->RowCount(), 52);
    EXPECT_THAT(Column("Name", 3), ElementsAre("Kategorie: D21", "Team 2", "Team 4"));
    EXPECT_EQ(Focused(), 1);

    // If a group with the focus closes, the group's row gets the focus.
    const int men = View->FocusedRow() - 1;
    ClickCell(View->FocusedRow() + 2, "Name");
    View->SetExpanded(men, false);
    EXPECT_EQ(View->FocusedRow(), men);
    EXPECT_EQ(View->FocusedRecord(), TGridRecord::None);
    EXPECT_EQ(View->RowCount(), 27);
    View->DeleteFocusedRecord();
    EXPECT_EQ(Teams.RecordCount(), 50);
    Teams.Refresh();
    EXPECT_EQ(View->FocusedRow(), men);

    // Moving to a record opens its group.
    Teams.Locate("IdNr", 7);
    EXPECT_EQ(Focused(), 7);
    EXPECT_EQ(View->RowCount(), 52);

    ClickCell(View->FocusedRow() + 1, "Name");
    Press(&Window, "X");
    Refuses = true;
    EXPECT_THROW(View->SetExpanded(men, false), EAbort);
    EXPECT_EQ(View->RowCount(), 52);
}

TEST_F(Grid, ChangedRecordStaysUntilTheFilterIsAppliedAgain) {
    ClickCell(4, "Name");
    View->CommitAndSetColumnFilter(View->Column("Kat"), {"D21"});
    EXPECT_EQ(View->RowCount(), 25);
    EXPECT_EQ(Focused(), 6);
    EXPECT_EQ(View->FilterBarText(), "Kategorie = D21");
    Picture(&Window, "filter");

    // A changed record stays visible until the filter is applied again.
    Teams.Edit();
    Teams.FieldByName("Kat").SetValue("H21");
    Teams.Post();
    EXPECT_EQ(Focused(), 6);
    EXPECT_EQ(View->RowCount(), 25);
    Press(&Window, "Down");
    EXPECT_EQ(Focused(), 8);
    EXPECT_EQ(View->RowCount(), 25);
    View->ReapplyOrder();
    EXPECT_EQ(View->RowCount(), 24);

    View->OnFilterRecord = [](TGridRecord) { return false; };
    View->UpdateRowsAndTexts();
    EXPECT_EQ(View->RowCount(), 0);
    EXPECT_EQ(View->FocusedRow(), -1);
    View->OnFilterRecord = nullptr;
    View->CommitAndClearFilter();
    View->UpdateRowsAndTexts();
    EXPECT_EQ(View->RowCount(), 50);
    EXPECT_EQ(Focused(), 8);
}

TEST_F(Grid, FilterListShowsTheFocusedValue) {
    ClickCell(1, "Name");
    View->OnFilterPopup = [this](TZNGridColumn& column) {
        EXPECT_FALSE(View->SelectOnlyInOpenFilter("nothing"));
        EXPECT_TRUE(View->SelectOnlyInOpenFilter(View->DisplayText(View->FocusedRecord(), column)));
    };
    const QRect cell = View->CellRect(View->RecordAt(0), View->Column("Kat"));
    ClickOn(QPoint(cell.right() - 8, cell.top() - 10));
    EXPECT_EQ(View->ColumnFilter(View->Column("Kat")), QStringList("D21"));
    ASSERT_TRUE(QApplication::activePopupWidget());
    Picture(QApplication::activePopupWidget(), "filterlist");
    QApplication::activePopupWidget()->close();
}

TEST_F(Grid, FilterListStaysOnTheScreenAndItsTextsCanBeClicked) {
    const QRect screen = Window.screen()->availableGeometry();
    Window.move(screen.bottomRight() - QPoint(150, 100));
    Settle();
    const QRect cell = View->CellRect(View->RecordAt(0), View->Column("Kat"));
    ClickOn(QPoint(cell.right() - 8, cell.top() - 10));
    QWidget* const popup = QApplication::activePopupWidget();
    ASSERT_TRUE(popup);
    EXPECT_TRUE(screen.contains(popup->geometry()));
    auto* const list = popup->findChild<QListWidget*>("FilterList");
    const auto click = [list](int row) {
        ClickAt(list->viewport(), list->visualItemRect(list->item(row)).center());
    };
    click(1);
    EXPECT_EQ(View->ColumnFilter(View->Column("Kat")), QStringList("D21"));
    click(1);
    EXPECT_EQ(View->RowCount(), 50);
    popup->close();
}

TEST_F(Grid, FocusedRowStaysVisibleWhenTheGridShrinks) {
    const int last = View->FittingRowCount() - 1;
    ClickCell(last, "Name");
    WorkGrid->resize(400, 150); // as if a panel had opened below
    Settle();
    EXPECT_LT(View->FittingRowCount(), last);
    EXPECT_GT(View->TopRow() + View->FittingRowCount(), last);
}

// --- Selection ---

TEST_F(Grid, SelectionStaysWithItsRecords) {
    View->Options.MultiSelect = true;
    ClickCell(2, "IdNr");
    Press(&Window, "Esc", "Shift+Down", "Shift+Down");
    EXPECT_EQ(View->SelectedCount(), 3);
    View->Column("IdNr").SetSortOrder(soDescending);
    Teams.Refresh();
    QStringList selected;
    for (const TGridRecord record : View->SelectedRecords()) {
        selected += View->Value(record, "IdNr").toString();
    }
    EXPECT_THAT(selected, ElementsAre("5", "4", "3"));

    // A range keeps its first record even if others insert records above.
    Teams.SetIndexFieldNames("IdNr");
    Add(0, "H21");
    Teams.Locate("IdNr", 5);
    Press(&Window, "Shift+Up");
    EXPECT_EQ(View->SelectedCount(), 4);
}

// --- Columns of the view's own ---

TEST_F(Grid, ColumnsWithoutAFieldKeepTheirValues) {
    View->AddColumn({"Var1", "1", 40, cvShown, ftString});
    ClickCell(1, "Var1");
    Press(&Window, "A");
    EXPECT_EQ(Teams.State(), dsEdit);
    Teams.Post();
    Teams.Refresh();
    EXPECT_EQ(View->FocusedValue("Var1"), "A");
}

TEST_F(Grid, RowsCanBeSortedEditedAndDeletedWithoutADataset) {
    View->SetDataSet(nullptr);
    View->ClearRecords();
    {
        const TGridUpdate update(*View);
        for (int i = 0; i < 3; ++i) View->AddRecord({3 - i, "H21", QString("cba").mid(2 - i, 1)});
    }
    EXPECT_EQ(View->FocusedRow(), 0);
    View->Column("IdNr").SetSortOrder(soAscending);
    EXPECT_THAT(Column("Name"), ElementsAre("c", "b", "a"));
    EXPECT_EQ(View->FocusedValue("Name"), "a");
    View->DeleteRecord(View->FocusedRecord());
    EXPECT_EQ(View->FocusedValue("Name"), "b");
    ClickCell(0, "Name");
    Press(&Window, "x", "Enter");
    EXPECT_THAT(Column("Name"), ElementsAre("x", "b"));
}

// --- Options ---

TEST_F(Grid, EditorStaysOpenFromCellToCell) {
    View->Options.AlwaysShowEditor = true;
    ClickCell(0, "Name");
    Press(&Window, "A", "Down", "B");
    ASSERT_TRUE(OpenEdit(View));
    EXPECT_EQ(OpenEdit(View)->text(), "B");
    EXPECT_EQ(Teams.Lookup("IdNr", 1, "Name"), "A");

    // Leaving the grid stores the value; returning reopens the editor.
    QLineEdit other(&Window);
    other.setGeometry(0, 0, 50, 20);
    other.show();
    other.setFocus();
    Settle();
    EXPECT_EQ(Teams.FieldByName("Name").AsString(), "B");
    EXPECT_FALSE(View->Editor());
    WorkGrid->setFocus();
    EXPECT_TRUE(View->Editor());
}

TEST_F(Grid, TabMovesThroughTheRowAndThenToTheNextControl) {
    QLineEdit next(&Window);
    next.show();
    ClickCell(0, "IdNr");
    Press(&Window, "Tab");
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Kat"));
    Press(&Window, "Tab", "F2", "Tab");
    EXPECT_TRUE(next.hasFocus());
    EXPECT_EQ(Focused(), 1);
}

TEST_F(Grid, KeysInsertAndDeleteWhereAllowed) {
    Press(&Window, "Ins", "Ctrl+Del");
    EXPECT_EQ(View->RowCount(), 50);
    View->Options.Appending = View->Options.Inserting = View->Options.Deleting = true;
    Press(&Window, "Ctrl+End", "Ctrl+Del");
    EXPECT_EQ(Focused(), 49);
    Press(&Window, "Down");
    EXPECT_EQ(Teams.State(), dsInsert);
    Press(&Window, "Up");
    EXPECT_EQ(Teams.State(), dsBrowse);
    EXPECT_EQ(View->RowCount(), 49);
    Press(&Window, "Ins");
    EXPECT_EQ(Teams.State(), dsInsert);
}

TEST_F(Grid, SuspendedUpdatesKeepTheFocus) {
    ClickCell(4, "Name");
    {
        const TGridUpdate update(*View);
        const TPositionGuard position(Teams);
        for (Teams.First(); !Teams.Eof(); Teams.Next()) {
            if (Teams.FieldByName("IdNr").AsInteger() > 3) continue;
            Teams.Edit();
            Teams.FieldByName("Name").SetValue("x");
            Teams.Post();
        }
        EXPECT_EQ(Column("Name", 1).first(), "Team 1");
    }
    EXPECT_EQ(Column("Name", 4), QStringList({"x", "x", "x", "Team 4"}));
    EXPECT_EQ(Focused(), 5);
}

TEST_F(Grid, GridModeReadsOnlyVisibleRecords) {
    int calculated = 0;
    Teams.Close();
    Teams.AddCalculatedField({"Rang", ftInteger});
    Teams.OnCalcFields = [&](TDataSet& teams) {
        ++calculated;
        teams.FieldByName("Rang").SetValue(teams.FieldByName("IdNr").AsInteger() * 2);
    };
    View->Options.GridMode = true;
    View->AddColumn({"Rang"});
    Teams.SetIndexFieldNames("Name");
    Teams.Open();
    Settle();
    EXPECT_LT(calculated, 40);
    EXPECT_EQ(Column("Rang", 3), QStringList({"2", "20", "22"}));
    View->Column("Name").SetSortOrder(soDescending);
    EXPECT_EQ(Column("IdNr", 2), QStringList({"1", "10"})) << "the index decides";
    Press(&Window, "PgDown", "PgDown", "PgDown", "PgDown");
    EXPECT_EQ(Focused(), 9);
}

// Like work windows: Enter saves and begins the next new team, until Esc.
TEST_F(Grid, EnterSavesATeamAndBeginsTheNextUntilEsc) {
    bool wasInsert = false;
    View->Options.AlwaysShowEditor = true;
    View->Column("IdNr").SetSortOrder(soDescending);
    Teams.OnNewRecord = [](TDataSet& teams) { teams.FieldByName("Kat").SetValue("H21"); };
    Teams.BeforePost = [&](TDataSet& teams) { wasInsert = teams.State() == dsInsert; };
    Teams.AfterPost = [&](TDataSet& teams) {
        teams.Refresh();
        if (wasInsert) teams.Append();
    };
    View->OnKeyDown = [this](QKeyEvent* key, bool& handled) {
        handled = key->key() == Qt::Key_Return || key->key() == Qt::Key_Escape;
        if (key->key() == Qt::Key_Return) Teams.Post();
        if (key->key() == Qt::Key_Escape) Teams.Cancel();
    };
    Teams.Append();
    Press(&Window, "101", "Tab", "Tab", "Altdorf", "Enter");
    EXPECT_EQ(Teams.State(), dsInsert);
    EXPECT_EQ(View->RowCount(), 52);
    EXPECT_EQ(View->FocusedRow(), 51);
    EXPECT_EQ(View->FocusedColumn(), &View->Column("IdNr"));
    ASSERT_TRUE(OpenEdit(View));
    EXPECT_EQ(OpenEdit(View)->text(), "");
    Press(&Window, "102", "Enter", "103", "Esc");
    EXPECT_EQ(Teams.State(), dsBrowse);
    EXPECT_EQ(Column("IdNr").mid(49), QStringList({"1", "101", "102"}));
    EXPECT_EQ(Teams.Lookup("IdNr", 101, "Kat;Name"), QVariantList({"H21", "Altdorf"}));
    EXPECT_EQ(OpenEdit(View)->text(), QString::number(Focused()));
}

// --- Columns moved by people ---

TEST_F(Grid, HeadsCanBeDraggedAndResized) {
    const auto drag = [this](int from, int to) {
        QWidget* heads = View->childAt(from, 10);
        const auto send = [&](QEvent::Type type, int x, Qt::MouseButtons buttons) {
            const QPointF place = heads->mapFrom(View, QPoint(x, 10));
            QMouseEvent e(type, place, heads->mapToGlobal(place),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, buttons, {});
            QApplication::sendEvent(heads, &e);
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton);
        for (const int x : {from + 5, (from + to) / 2, to}) {
            send(QEvent::MouseMove, x, Qt::LeftButton);
        }
        send(QEvent::MouseButtonRelease, to, {});
    };
    const auto names = [this] {
        QStringList fields;
        for (const TZNGridColumn* column : View->VisibleColumns()) fields += column->FieldName();
        return fields;
    };
    int changes = 0;
    View->OnColumnsChanged = [&] { ++changes; };
    drag(30, 250); // moves the first column behind the last
    EXPECT_EQ(names(), QStringList({"Kat", "Name", "IdNr"}));
    const int edge = 12 + 80;
    drag(edge, edge + 40);
    EXPECT_EQ(View->Column("Kat").Width(), 120);
    EXPECT_GE(changes, 2);
    EXPECT_EQ(View->Column("Kat").SortOrder(), soNone);
    ClickCell(1, "Name");
    EXPECT_EQ(View->FocusedColumn(), &View->Column("Name"));
}

// --- Levels and routines ---

TEST_F(Grid, LevelsShowOneViewEach) {
    TZNGridView* clubs = WorkGrid->AddView("tvClubDB");
    WorkGrid->AddLevel("ClubLevel", "Vereine", clubs);
    int changes = 0;
    WorkGrid->OnActiveViewChanged = [&] { ++changes; };
    WorkGrid->CommitAndActivateLevel(1);
    EXPECT_EQ(WorkGrid->ActiveView(), clubs);
    EXPECT_TRUE(clubs->isVisible());
    EXPECT_FALSE(View->isVisible());
    EXPECT_TRUE(clubs->isAncestorOf(QApplication::focusWidget()));
    EXPECT_EQ(changes, 1);
    EXPECT_ANY_THROW(WorkGrid->CommitAndActivateLevel(2));
}

TEST_F(Grid, IncrementalSearchFocusesMatchesInTheSortedColumn) {
    const int beeps = BeepCount();
    EXPECT_FALSE(GridIncrementalSearch(*View, "Team", 0, true));
    EXPECT_EQ(BeepCount(), beeps + 1);
    View->Column("Name").SetSortOrder(soAscending);
    EXPECT_TRUE(GridIncrementalSearch(*View, "team 4", 0, true));
    EXPECT_EQ(Focused(), 4);
    EXPECT_TRUE(GridIncrementalSearch(*View, "team 4", 0, false));
    EXPECT_EQ(Focused(), 40);
    EXPECT_NEAR(View->FocusedRow() - View->TopRow(), View->FittingRowCount() / 2, 1);
    EXPECT_FALSE(GridIncrementalSearch(*View, "x", 0, true));
    EXPECT_EQ(Focused(), 40);
    View->FocusRow(48);
    EXPECT_TRUE(GridIncrementalSearch(*View, "team 9", 0, false)) << "the last row counts";
    EXPECT_TRUE(GridIncrementalSearch(*View, "", 0, false));
    EXPECT_EQ(View->FocusedRow(), 0);
}

} // namespace
