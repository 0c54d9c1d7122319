// Tests editing records by keys and menu, and the marks at invalid fields.
#include "SampleWork.h"
#include "base/Abort.h"
#include "framework/controls/edits/InputControl.h"
#include "platform/system/System.h"
#include "support/engine/DiskLimit.h"

namespace {

class WorkRecords : public WorkTest {
protected:
    WorkRecords() { AddTeams(); }

    QString Enabled() const {
        QStringList names;
        for (const TZNMenuItem* item : {window->miRefresh, window->miInsert, window->miDelete,
                                        window->miPost, window->miCancel}) {
            if (item->isEnabled()) names += item->text();
        }
        return names.join(' ');
    }
    // Returns the visible error marks in the grid.
    QStringList Marks() const {
        QStringList texts;
        for (QWidget* panel : window->tvWorkGridDB->findChildren<QWidget*>("FehlerHintPanel")) {
            const auto* mark = dynamic_cast<TZNFehlerHintPanel*>(panel);
            if (mark && mark->isVisible()) texts += mark->LastFehlertext;
        }
        return texts;
    }
    QPoint MarkPlace() const {
        for (QWidget* panel : window->tvWorkGridDB->findChildren<QWidget*>("FehlerHintPanel")) {
            if (panel->isVisible()) return panel->pos();
        }
        return {-1, -1};
    }
    void ClickCell(int row, const QString& column) {
        TZNGridView* view = window->tvWorkGridDB;
        const QPoint place = view->CellRect(view->RecordAt(row), view->Column(column)).center();
        QWidget* at = view->childAt(place);
        ClickAt(at, at->mapFrom(view, place));
    }
    void ClickHeader(const QString& column) {
        TZNGridView* view = window->tvWorkGridDB;
        const QRect cell = view->CellRect(view->RecordAt(0), view->Column(column));
        const QPoint place(cell.center().x(), cell.top() - 10);
        QWidget* head = view->childAt(place);
        ClickAt(head, head->mapFrom(view, place));
    }
    int Focused() const { return window->tvWorkGridDB->FocusedValue("IdNr").toInt(); }

    // Opens the table as another PC.
    TKarteiTable& OpenOther() {
        Engine.OpenSession("PC 2");
        TKarteiTable& other = Table("Teiln");
        other.SetSessionName("PC 2");
        other.Open();
        return other;
    }
    static void Rename(TKarteiTable& table, int id, const QString& name) {
        ASSERT_TRUE(table.Locate("IdNr", id));
        table.Edit();
        table.FieldByName("Name").SetValue(name);
        table.Post();
    }
};

const QString SaveOrReset = "Bitte Aenderungen Speichern (Eingabe) oder Zuruecksetzen (Esc)!";
const QString SaveOrEnd = "Bitte Aenderungen Speichern (Eingabe) oder Neueingabe beenden (Esc)!";

} // namespace

// --- States ---

TEST_F(WorkRecords, EachStateEnablesItsCommands) {
    Open();
    const QString browsing = "Aktualisieren Neu LoeschenDel";
    const QString changed = "Speichern Zuruecksetzen";
    const struct {
        QString Do; // key, or name of a control to click
        TDataSetState State;
        QString Enabled;
        QString Status;
        QStringList Marks = {};
    } steps[] = {
        {"Down", dsBrowse, browsing, ""},
        {"Enter", dsBrowse, browsing, ""},
        {"Esc", dsBrowse, browsing, ""},
        {"9", dsEdit, changed, "Geaendert"},
        {"Ctrl+Del", dsEdit, changed, "Geaendert"},
        {"F5", dsEdit, changed, "Geaendert"},
        {"Ins", dsEdit, changed, "Geaendert", {SaveOrReset}},
        {"Up", dsEdit, changed, "Geaendert", {SaveOrReset}},
        {"Right", dsEdit, changed, "Geaendert", {SaveOrReset}}, // stays in the record
        {"Esc", dsBrowse, browsing, ""},
        {"9", dsEdit, changed, "Geaendert"},
        {"miSuchen", dsEdit, changed, "Geaendert", {SaveOrReset}},
        {"Esc", dsBrowse, browsing, ""},
        {"9", dsEdit, changed, "Geaendert"},
        {"Enter", dsBrowse, browsing, ""},
        {"Ins", dsInsert, changed, "EinfuegenStatus"},
        {"Up", dsBrowse, browsing, ""}, // an empty new record is dropped
        {"Ins", dsInsert, changed, "EinfuegenStatus"},
        {"Enter", dsInsert, changed, "EinfuegenStatus", {"Eingabe fehlt"}},
        {"Esc", dsBrowse, browsing, ""},
        {"Ins", dsInsert, changed, "EinfuegenStatus"},
        {"9", dsInsert, changed, "EinfuegenStatus"},
        {"Up", dsInsert, changed, "EinfuegenStatus", {SaveOrEnd}},
        {"Esc", dsBrowse, browsing, ""},
        {"miInsert", dsInsert, changed, "EinfuegenStatus"},
        {"miPost", dsInsert, changed, "EinfuegenStatus", {"Eingabe fehlt"}},
        {"miCancel", dsBrowse, browsing, ""},
        {"9", dsEdit, changed, "Geaendert"},
        {"miPost", dsBrowse, browsing, ""},
    };
    int number = 0;
    for (const auto& step : steps) {
        SCOPED_TRACE(QString("%1 %2").arg(++number).arg(step.Do).toStdString());
        if (auto* control = FindPart<QWidget>(window, step.Do)) {
            Click(control);
        } else {
            Press(window, step.Do);
        }
        EXPECT_EQ(window->WorkDB.State(), step.State);
        EXPECT_EQ(Enabled(), step.Enabled);
        EXPECT_EQ(window->stf_Geaendert->Caption(), step.Status);
        EXPECT_EQ(Marks(), step.Marks);
        EXPECT_EQ(window->miWorkGridColumns->isEnabled(), step.State == dsBrowse);
        EXPECT_EQ(window->miSuchen->isEnabled(), step.State == dsBrowse);
        EXPECT_TRUE(window->tvWorkGridDB->isAncestorOf(QApplication::focusWidget()));
    }
}

TEST_F(WorkRecords, NewRecordsFollowEachOtherUntilEsc) {
    Open();
    Press(window, "Ins", "4", "Tab", "Cham", "Enter");
    const int beeps = BeepCount();
    Press(window, "Ins"); // has already begun
    EXPECT_EQ(BeepCount(), beeps);
    EXPECT_EQ(window->WorkDB.State(), dsInsert);
    EXPECT_EQ(window->tvWorkGridDB->FocusedColumn(), &window->tvWorkGridDB->Column("IdNr"));
    Press(window, "5", "Esc");
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
    EXPECT_EQ(Focused(), 4);
    EXPECT_EQ(Stored("Teiln").section(", ", 3), "4 Cham H21 360000001");

    // If the next new record can't begin, the window must stay usable.
    class TLimited : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        void BeforeInsert() override {
            if (WorkDB.RecordCount() > 4) Abort();
        }
    };
    window->close();
    Settle();
    Open<TLimited>();
    Press(window, "Ins", "5", "Tab", "Dorf", "Enter");
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
    EXPECT_EQ(Enabled(), "Aktualisieren Neu LoeschenDel");
    EXPECT_EQ(Stored("Teiln").section(", ", 4), "5 Dorf H21 360000001");
}

// When the user adds a record, the focus moves into the grid. Otherwise his next input would change
// the field beside the grid.
TEST_F(WorkRecords, NewRecordCanBeginWithTheFocusBesideTheGrid) {
    Open();
    Click(window->fld_Club);
    Press(window, "Ins", "4", "Tab", "Cham", "Enter", "Esc");
    EXPECT_EQ(Stored("Teiln").section(", ", 3), "4 Cham H21 360000001");
    EXPECT_EQ(window->fld_Club->text(), "");
}

TEST_F(WorkRecords, NumbersNewRecords) {
    Open();
    window->UseAutoIncIdNr = true;
    Press(window, "Ins", "Tab", "Cham", "Enter", "Tab", "Dorf", "Enter", "Esc");
    EXPECT_EQ(Stored("Teiln").section(", ", 3), "4 Cham H21 360000001, 5 Dorf H21 360000001");
}

TEST_F(WorkRecords, ANewRowInWhichNothingWasTypedIsLeftWithoutAQuestion) {
    Open();
    const QString before = Stored("Teiln");
    for (int row = 0; row < 3; ++row) {
        SCOPED_TRACE(row);
        ClickCell(1, "Name");
        Press(window, "Ins");
        ASSERT_EQ(window->WorkDB.State(), dsInsert);
        const int beeps = BeepCount();
        ClickCell(row, "Kat");
        EXPECT_EQ(BeepCount(), beeps);
        EXPECT_EQ(Focused(), row + 1);
        EXPECT_EQ(window->tvWorkGridDB->FocusedColumn(), &window->tvWorkGridDB->Column("Kat"));
        EXPECT_FALSE(window->Geaendert());
        Press(window, "X", "Esc"); // typing still works
        EXPECT_EQ(Marks(), QStringList());
    }
    EXPECT_EQ(Stored("Teiln"), before);
    Press(window, "Ins");
    EXPECT_TRUE(window->close());
}

// The user would go on typing, and change the record that gets the focus.
TEST_F(WorkRecords, InputAfterAClickBesideAnEmptyNewRowIsDiscarded) {
    Open();
    const QString before = Stored("Teiln");
    for (const bool onHeader : {false, true}) {
        SCOPED_TRACE(onHeader);
        Press(window, "Ins", "Tab");
        onHeader ? ClickHeader("Kat") : Click(window->miSuchen);
        EXPECT_EQ(window->WorkDB.State(), dsBrowse);
        Press(window, "Bern", "Enter");
        EXPECT_EQ(Stored("Teiln"), before);
    }
}

TEST_F(WorkRecords, DownInTheLastRowBeginsANewRecord) {
    Open();
    Press(window, "Ctrl+End", "Down");
    EXPECT_EQ(window->WorkDB.State(), dsInsert);
    // Down in the empty new row doesn't keep the user from typing.
    Press(window, "Down", "4", "Tab", "Cham", "Enter", "Esc");
    EXPECT_EQ(Stored("Teiln").section(", ", 3), "4 Cham H21 360000001");
    window->miInsert->hide(); // new records are disabled
    Press(window, "Down", "Ins");
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
}

// --- Nothing is saved by accident ---

TEST_F(WorkRecords, ChangedRecordCanOnlyBeLeftBySaveOrCancel) {
    Open();
    ClickCell(1, "Name");
    Press(window, "Neu");
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"click", [this] { ClickCell(0, "Kat"); }},
        {"key", [this] { Press(window, "Down"); }},
        {"closing", [this] { EXPECT_FALSE(window->close()); }},
        {"code", [this] { EXPECT_THROW(window->WorkDB.First(), EAbort); }},
        {"refresh", [this] { EXPECT_THROW(window->WorkDB.Refresh(), EAbort); }},
        {"sorting", [this] { ClickHeader("Kat"); }},
    };
    for (const auto& [way, go] : ways) {
        SCOPED_TRACE(way);
        const int beeps = BeepCount();
        go();
        EXPECT_GT(BeepCount(), beeps);
        EXPECT_EQ(Focused(), 2);
        EXPECT_EQ(window->tvWorkGridDB->FocusedColumn(), &window->tvWorkGridDB->Column("Name"));
        EXPECT_EQ(Marks(), QStringList(SaveOrReset));
        EXPECT_EQ(window->WorkDB.State(), dsEdit);
    }
    EXPECT_EQ(Stored("Teiln").section(", ", 1, 1), "2 Altdorf 2 D21 200");
}

// The user believes that the focus is in another row.
TEST_F(WorkRecords, InputAfterARefusedMoveIsDiscarded) {
    Open();
    const auto stored = [this] { return Stored("Teiln").section(", ", 1, 1); };
    const auto isHeld = [this] {
        const int beeps = BeepCount();
        Press(window, "xy", "Backspace", "Tab", "Enter", "Enter");
        return BeepCount() == beeps + 6;
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"Down", [this] { Press(window, "Down"); }},
        {"Ins", [this] { Press(window, "Ins"); }},
        {"click", [this] { ClickCell(0, "Name"); }},
    };
    for (const auto& [way, go] : ways) {
        SCOPED_TRACE(way);
        ClickCell(1, "Name");
        Press(window, "Neu");
        go();
        EXPECT_TRUE(isHeld());
        EXPECT_TRUE(isHeld()) << "until he looks";
        Press(window, "F2", "Enter"); // as the mark suggests
        EXPECT_EQ(stored(), "2 Neu D21 200");

        Press(window, "Alt");
        go();
        EXPECT_TRUE(isHeld());
        way == QString("Down") ? Press(window, "F2") : ClickCell(1, "Name");
        Press(window, "Jung", "Enter");
        EXPECT_EQ(stored(), "2 Jung D21 200");
    }

    // The first "Down" is refused, since the row isn't saved yet. If the user then saves the row
    // with Enter, all inputs are stored.
    ClickCell(0, "Kat");
    Press(window, "H35", "Down", "Enter", "Down", "D35", "Enter");
    EXPECT_EQ(Stored("Teiln"), "1 Altdorf 1 H35 100, 2 Jung D35 200, 3 Burgstadt H21 300");

    // If the user forgets Enter, no input reaches a wrong row further down.
    ClickCell(0, "Kat");
    Press(window, "D50", "Down", "D60", "Enter", "Down", "D70", "Enter");
    EXPECT_EQ(Focused(), 1);
    EXPECT_EQ(window->tvWorkGridDB->FocusedValue("Kat"), "D50");
}

// The user believes that the new row still has the focus.
TEST_F(WorkRecords, InputAfterACancelledNewRowIsDiscarded) {
    Open();
    const QString before = Stored("Teiln");
    for (const QStringList& typed : {QStringList{"4", "Tab", "Chan"}, {"4"}}) {
        ClickCell(1, "Name");
        Press(window, "Ins");
        for (const QString& keys : typed) Press(window, keys);
        Press(window, "Esc");
        EXPECT_EQ(Focused(), 2);
        Press(window, "Cham", "Tab", "H35", "Enter");
        EXPECT_EQ(Stored("Teiln"), before);
    }
    ClickCell(1, "Name");
    // After Esc, input is ignored until the user chooses a row, here with an arrow key.
    Press(window, "Ins", "4", "Esc", "Up", "End", "Left", "H40", "Enter");
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Altdorf 1 H40 100");
    Press(window, "Ins", "Esc", "End", "Left", "H50", "Enter"); // nothing typed was lost
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Altdorf 1 H50 100");
}

// A refused save must not allow the next click to leave the record.
TEST_F(WorkRecords, RecordCannotBeLeftAfterARefusedSave) {
    Open();
    TSampleWorkForm::ForbiddenName = "Altdorf 1";
    ClickCell(1, "Name");
    Press(window, "Altdorf 1", "Enter");
    EXPECT_EQ(Marks(), QStringList("Name schon vorhanden"));
    Press(window, "Neu");
    EXPECT_EQ(Marks(), QStringList());
    ClickCell(0, "Name");
    EXPECT_EQ(Focused(), 2);
    EXPECT_EQ(Marks(), QStringList(SaveOrReset));
    Press(window, "Enter");
    EXPECT_EQ(Marks(), QStringList());
    ClickCell(0, "Name");
    EXPECT_EQ(Focused(), 1);
    EXPECT_EQ(Stored("Teiln").section(", ", 1, 1), "2 Neu D21 200");
}

TEST_F(WorkRecords, CodeCanSaveOnlyWithPostPressed) {
    Open();
    window->WorkDB.Edit();
    window->WorkDB.FieldByName("Name").SetValue("Neu");
    EXPECT_THROW(window->WorkDB.Post(), EAbort);
    {
        const QScopedValueRollback wanted(window->PostPressed, true);
        window->WorkDB.Post();
    }
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neu H21 100");
}

// If a hidden window refuses to close, it must show why.
TEST_F(WorkRecords, HiddenWindowAppearsIfAChangedRecordPreventsClosing) {
    Open();
    Press(window, "7");
    Click(window->btn_MinForm);
    EXPECT_FALSE(window->isVisible());
    EXPECT_FALSE(window->close());
    Settle();
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(Marks(), QStringList(SaveOrReset));
    EXPECT_EQ(Main.Calls, QStringList({"minimized Staffeln", "shown Staffeln"}));
    EXPECT_FALSE(window->Closing);
}

// --- Marks ---

TEST_F(WorkRecords, MarksAreAtTheirCellsAndScrollWithThem) {
    TKarteiTable& table = Table("Teiln");
    table.Open();
    for (int i = 4; i < 60; ++i) Add(table, {{i, "Cham", "H21", 400}});
    Open();
    ClickCell(1, "Name");
    Press(window, "x", "Backspace", "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    TZNGridView* view = window->tvWorkGridDB;
    const auto isBelowCell = [&] {
        const QRect cell = view->CellRect(view->FocusedRecord(), view->Column("Name"));
        return std::abs(MarkPlace().x() - cell.left()) < 5 &&
               std::abs(MarkPlace().y() - cell.bottom()) < 5;
    };
    EXPECT_TRUE(isBelowCell());
    view->Column("IdNr").SetWidth(200);
    EXPECT_TRUE(isBelowCell());
    view->SetTopRow(1);
    EXPECT_TRUE(isBelowCell());
    view->SetTopRow(2);
    EXPECT_EQ(Marks(), QStringList());
    Press(window, "Enter"); // scrolls back to the row and its mark
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_TRUE(isBelowCell());
    Press(window, "Esc");
    EXPECT_EQ(Marks(), QStringList());
}

TEST_F(WorkRecords, HiddenColumnIsShownIfItHasAnError) {
    Open();
    window->tvWorkGridDB->Column("Name").SetVisible(false);
    Press(window, "Ins", "4", "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_EQ(window->tvWorkGridDB->FocusedColumn(), &window->tvWorkGridDB->Column("Name"));
}

TEST_F(WorkRecords, EmptyTextsNullsAndMissingTimesCountAsEmpty) {
    Open();
    TZNGridView* view = window->tvWorkGridDB;
    const struct {
        const char* Column;
        QVariant Value;
        bool IsEmpty;
    } cases[] = {
        {"Start", Zeit::Keine, true}, {"Start", 360000050, true}, {"Start", 0, false},
        {"Start", QVariant(), true},  {"IdNr", 0, false},         {"Name", "", true},
        {"Name", QVariant(), true},   {"Name", "Altdorf", false},
    };
    window->WorkDB.Edit();
    for (const auto& [column, value, isEmpty] : cases) {
        window->ClearFehler();
        window->WorkDB.FieldByName(column).SetValue(value);
        window->CheckSpalteEingabe(view->Column(column));
        EXPECT_EQ(!Marks().empty(), isEmpty) << column << ' ' << value.toString().toStdString();
    }
}

// A field is wrong if it is required and empty, or if its input is invalid.
TEST_F(WorkRecords, WrongFieldGetsTheFocusAlsoInAClosedPanel) {
    Open();
    auto* field = new TZNIntegerEdit;
    window->spWorkBottom->Items->addWidget(field);
    Settle();
    window->spWorkBottom->SetIsOpen(false);
    window->CheckEingabe(field);
    EXPECT_THROW(window->CheckFehler(), EAbort);
    EXPECT_TRUE(field->hasFocus());
    field->SetValue(5);
    window->ClearFehler();
    window->CheckEingabe(field);
    EXPECT_NO_THROW(window->CheckFehler());
    window->FocusForm();
    Press(window, "7");
    field->setText("x");
    window->spWorkBottom->SetIsOpen(false);
    Press(window, "Enter");
    EXPECT_TRUE(field->hasFocus());
    EXPECT_EQ(window->WorkDB.State(), dsEdit);
}

// --- Deleting ---

TEST_F(WorkRecords, DeletesOnlyTheRecordNamedInTheQuestion) {
    Open();
    Press(window, "Down");
    AnswerNextBox("Nein");
    Press(window, "Ctrl+Del");
    // The record's name follows.
    EXPECT_TRUE(ShownBoxes().value(0).startsWith("Datensatz wirklich loeschen?\n"));
    EXPECT_EQ(window->WorkDB.RecordCount(), 3);

    // The window changes the current record while the question is open.
    InNextDialog([this](TZNForm* box) {
        window->WorkDB.First();
        box->SetModalResult(mrYes);
    });
    Press(window, "Ctrl+Del");
    EXPECT_EQ(window->WorkDB.RecordCount(), 3);

    Press(window, "Down");
    AnswerNextBox("Ja");
    Click(window->miDelete);
    EXPECT_EQ(Stored("Teiln"), "1 Altdorf 1 H21 100, 3 Burgstadt H21 300");
    EXPECT_EQ(Focused(), 3);
}

// --- Others work on the table too ---

TEST_F(WorkRecords, RecordChangedElsewhereIsRefreshedBeforeEditing) {
    Open();
    TKarteiTable& other = OpenOther();
    Rename(other, 1, "Neuburg");
    ClickCell(0, "Kat");
    Press(window, "D35", "Enter");
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neuburg D35 100");
}

TEST_F(WorkRecords, RecordCannotBeEditedInTwoWindowsAtOnce) {
    Open();
    const TFormPtr second(CreateForm<TSampleWorkForm>(&Main));
    second->show();
    ClickCell(0, "Name");
    Press(window, "Neuburg");
    AnswerNextBox("Enter");
    Press(second.get(), "7");
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_EQ(second->WorkDB.State(), dsBrowse);
    Press(window, "Enter");
    Press(second.get(), "7", "Enter");
    EXPECT_EQ(Stored("Teiln"), "2 Altdorf 2 D21 200, 3 Burgstadt H21 300, 7 Neuburg H21 100");
    second->close();
}

TEST_F(WorkRecords, RecordChangedElsewhereIsShownInsteadOfDeleted) {
    Open();
    TKarteiTable& other = OpenOther();
    Rename(other, 1, "Neuburg");
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_TRUE(ShownBoxes().value(1).startsWith("Dieser Datensatz wurde inzwischen geaendert."));
    EXPECT_EQ(window->tvWorkGridDB->FocusedValue("Name"), "Neuburg");
    EXPECT_EQ(window->WorkDB.RecordCount(), 3);
}

// The next input must not reach the record that takes the deleted one's place.
TEST_F(WorkRecords, InputForARecordDeletedElsewhereReachesNoOtherRecord) {
    const QString deleted =
        "Dieser Datensatz wurde inzwischen geloescht.\n1  Altdorf 1  H21  10:00:01";
    const struct {
        const char* By;
        const char* Keys; // first keys after the deletion
        QStringList Told;
    } cases[] = {{"typing", "x", {deleted}},
                 {"refreshing", "F5", {}},
                 {"deleting", "Ctrl+Del", {"question", deleted}}};
    Open();
    TKarteiTable& other = OpenOther();
    for (const auto& [by, keys, told] : cases) {
        SCOPED_TRACE(by);
        Press(window, "F5"); // moves the restored record to the top
        ClickCell(0, "Name");
        ASSERT_EQ(Focused(), 1);
        ASSERT_TRUE(other.Locate("IdNr", 1));
        other.Delete();
        if (told.size() > 1) AnswerNextBox("Ja");
        if (!told.isEmpty()) AnswerNextBox("Enter");
        Press(window, keys);
        EXPECT_EQ(ShownBoxes().mid(told.size() > 1), told.mid(told.size() > 1));
        EXPECT_EQ(Focused(), 2);
        Press(window, "By", "Enter", "z", "Enter"); // "B" must not search for Burgstadt either
        EXPECT_EQ(Stored("Teiln"), "2 Altdorf 2 D21 200, 3 Burgstadt H21 300");
        Press(window, "F2", "neu", "Enter");
        EXPECT_EQ(Stored("Teiln"), "2 neu D21 200, 3 Burgstadt H21 300");

        other.Refresh();
        Rename(other, 2, "Altdorf 2");
        Add(other, {{1, "Altdorf 1", "H21", 100}});
    }
}

TEST_F(WorkRecords, FirstInputIsRefusedIfTheRecordWasRenamedElsewhere) {
    Open();
    window->tvWorkGridDB->Column("Name").IdentifiesRecord = true;
    TKarteiTable& other = OpenOther();
    ClickCell(0, "Kat");
    Rename(other, 1, "Neuburg");
    AnswerNextBox("Enter");
    Press(window, "D");
    EXPECT_EQ(ShownBoxes().size(), 1);
    Press(window, "D35", "Enter");
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neuburg D35 100");
}

// --- Failures ---

TEST_F(WorkRecords, FullDiskIsReportedWhenTheRecordIsSaved) {
    Open();
    ClickCell(0, "Name");
    Press(window, "Neuburg");
    {
        const TDiskLimit full(0);
        AnswerNextBox("Enter");
        Press(window, "Enter");
    }
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Platten-Speicher zu klein"));
    EXPECT_EQ(window->WorkDB.State(), dsEdit); // the input is kept
    EXPECT_EQ(Enabled(), "Speichern Zuruecksetzen");
    Press(window, "Enter");
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neuburg H21 100");
}

// Saving a record of an exclusive table doesn't write it to the disk yet. It is written when the
// table is flushed.
TEST_F(WorkRecords, FullDiskIsReportedWhenTheTableIsFlushed) {
    class TExclusive : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        void LinkTables() override {
            TSampleWorkForm::LinkTables();
            WorkDB.SetExclusive(true);
        }
    };
    Open<TExclusive>();
    ClickCell(0, "Name");
    Press(window, "Neuburg");
    {
        const TDiskLimit full(0);
        AnswerNextBox("Enter");
        Press(window, "Enter");
    }
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Platten-Speicher zu klein"));
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
    EXPECT_EQ(Enabled(), "Aktualisieren Neu LoeschenDel");
    window->close();
    Settle();
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neuburg H21 100");
}

TEST_F(WorkRecords, FailingDefaultsCancelTheNewRecord) {
    class TFailing : public TSampleWorkForm {
    public:
        using TSampleWorkForm::TSampleWorkForm;
        void InitNewRecord() override { WorkDB.FieldByName("Verein").SetValue("Altdorf"); }
    };
    Open<TFailing>();
    AnswerNextBox("Enter");
    Press(window, "Ins");
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
    EXPECT_EQ(Enabled(), "Aktualisieren Neu LoeschenDel");
}
