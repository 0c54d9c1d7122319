// How a work window edits its records: by keys and menu, with marks at what is wrong.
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
    // The marks that can be seen in the grid.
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
    int Focused() const { return window->tvWorkGridDB->FocusedValue("IdNr").toInt(); }

    // Another PC.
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

TEST_F(WorkRecords, StatesAndWhatTheyAllow) {
    Open();
    const QString browsing = "Aktualisieren Neu LoeschenDel";
    const QString changed = "Speichern Zuruecksetzen";
    const struct {
        QString Do; // a key, or the name of a control to click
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
        {"Right", dsEdit, changed, "Geaendert", {SaveOrReset}}, // within the record
        {"Esc", dsBrowse, browsing, ""},
        {"9", dsEdit, changed, "Geaendert"},
        {"miSuchen", dsEdit, changed, "Geaendert", {SaveOrReset}},
        {"Esc", dsBrowse, browsing, ""},
        {"9", dsEdit, changed, "Geaendert"},
        {"Enter", dsBrowse, browsing, ""},
        {"Ins", dsInsert, changed, "EinfuegenStatus"},
        {"Up", dsBrowse, browsing, ""}, // nothing was typed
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
    Press(window, "Ins"); // it has begun already
    EXPECT_EQ(BeepCount(), beeps);
    EXPECT_EQ(window->WorkDB.State(), dsInsert);
    EXPECT_EQ(window->tvWorkGridDB->FocusedColumn(), &window->tvWorkGridDB->Column("IdNr"));
    Press(window, "5", "Esc");
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
    EXPECT_EQ(Focused(), 4);
    EXPECT_EQ(Stored("Teiln").section(", ", 3), "4 Cham H21 360000001");

    // What begins the next one may refuse; the window can be used all the same.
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

// Else what is typed next changes the field beside it.
TEST_F(WorkRecords, NewOneBeginsFromBesideTheGridToo) {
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
        Press(window, "X", "Esc"); // the keyboard is there
        EXPECT_EQ(Marks(), QStringList());
    }
    EXPECT_EQ(Stored("Teiln"), before);
    Press(window, "Ins");
    EXPECT_TRUE(window->close());
}

TEST_F(WorkRecords, DownBehindTheLastRowBeginsANewOne) {
    Open();
    Press(window, "Ctrl+End", "Down");
    EXPECT_EQ(window->WorkDB.State(), dsInsert);
    Press(window, "Esc");
    window->miInsert->hide(); // this window has no new records
    Press(window, "Down", "Ins");
    EXPECT_EQ(window->WorkDB.State(), dsBrowse);
}

// --- Nothing is saved by accident ---

TEST_F(WorkRecords, ChangedRecordIsOnlyLeftBySaveOrCancel) {
    Open();
    ClickCell(1, "Name");
    Press(window, "Neu");
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"click", [this] { ClickCell(0, "Kat"); }},
        {"key", [this] { Press(window, "Down"); }},
        {"closing", [this] { EXPECT_FALSE(window->close()); }},
        {"code", [this] { EXPECT_THROW(window->WorkDB.First(), EAbort); }},
        {"refresh", [this] { EXPECT_THROW(window->WorkDB.Refresh(), EAbort); }},
        {"sorting",
         [this] {
             TZNGridView* view = window->tvWorkGridDB;
             const QRect cell = view->CellRect(view->RecordAt(0), view->Column("Kat"));
             QWidget* head = view->childAt(cell.center().x(), cell.top() - 10);
             ClickAt(head, head->mapFrom(view, QPoint(cell.center().x(), cell.top() - 10)));
         }},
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

// He takes himself to be in another row.
TEST_F(WorkRecords, WhatIsTypedBehindARefusalIsNobodys) {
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
        Press(window, "F2", "Enter"); // as the mark says
        EXPECT_EQ(stored(), "2 Neu D21 200");

        Press(window, "Alt");
        go();
        EXPECT_TRUE(isHeld());
        way == QString("Down") ? Press(window, "F2") : ClickCell(1, "Name");
        Press(window, "Jung", "Enter");
        EXPECT_EQ(stored(), "2 Jung D21 200");
    }

    // Who has read the mark at once.
    ClickCell(0, "Kat");
    Press(window, "H35", "Down", "Enter", "Down", "D35", "Enter");
    EXPECT_EQ(Stored("Teiln"), "1 Altdorf 1 H35 100, 2 Jung D35 200, 3 Burgstadt H21 300");

    // With a forgotten Enter nothing reaches a wrong row further down.
    ClickCell(0, "Kat");
    Press(window, "D50", "Down", "D60", "Enter", "Down", "D70", "Enter");
    EXPECT_EQ(Focused(), 1);
    EXPECT_EQ(window->tvWorkGridDB->FocusedValue("Kat"), "D50");
}

// He takes himself to be still in the new row.
TEST_F(WorkRecords, WhatIsTypedBehindANewRowThatWasGivenUpIsNobodys) {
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
    Press(window, "Ins", "4", "Esc", "Up", "End", "Left", "H40", "Enter"); // he has chosen a row
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Altdorf 1 H40 100");
    Press(window, "Ins", "Esc", "End", "Left", "H50", "Enter"); // nothing was given up
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Altdorf 1 H50 100");
}

// A refused Save is no permission for the click that follows it.
TEST_F(WorkRecords, RefusedSaveIsForgotten) {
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

TEST_F(WorkRecords, CodeSavesWhenItSaysSo) {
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

// The main window can ask it to close too; then it must be seen why it doesn't.
TEST_F(WorkRecords, HiddenWindowShowsItsChangedRecord) {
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

TEST_F(WorkRecords, MarksStandAtTheirCellsAndScrollWithThem) {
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
    Press(window, "Enter"); // the row comes back with its mark
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_TRUE(isBelowCell());
    Press(window, "Esc");
    EXPECT_EQ(Marks(), QStringList());
}

TEST_F(WorkRecords, HiddenColumnIsShownWhenSomethingIsWrongInIt) {
    Open();
    window->tvWorkGridDB->Column("Name").SetVisible(false);
    Press(window, "Ins", "4", "Enter");
    EXPECT_EQ(Marks(), QStringList("Eingabe fehlt"));
    EXPECT_EQ(window->tvWorkGridDB->FocusedColumn(), &window->tvWorkGridDB->Column("Name"));
}

TEST_F(WorkRecords, WhatCountsAsEmpty) {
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

// Of the fields that the record needs too, and of those that can't be read.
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

TEST_F(WorkRecords, DeletesOnlyWhatWasAsked) {
    Open();
    Press(window, "Down");
    AnswerNextBox("Nein");
    Press(window, "Ctrl+Del");
    EXPECT_TRUE(ShownBoxes().value(0).startsWith("Datensatz wirklich loeschen?\n")); // and its name
    EXPECT_EQ(window->WorkDB.RecordCount(), 3);

    // The window follows the race and goes to another record while the question is open.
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

TEST_F(WorkRecords, RecordChangedElsewhereIsFreshBeforeItIsEdited) {
    Open();
    TKarteiTable& other = OpenOther();
    Rename(other, 1, "Neuburg");
    ClickCell(0, "Kat");
    Press(window, "D35", "Enter");
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neuburg D35 100");
}

TEST_F(WorkRecords, SecondWindowIsToldOrGetsTheFreshRecord) {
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

TEST_F(WorkRecords, RecordChangedElsewhereIsNotDeletedUnseen) {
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

// However people meet it, what they type next must not get into the record that follows.
TEST_F(WorkRecords, RecordDeletedElsewhereIsNamedAndLeavesItsPlaceToNobody) {
    const QString deleted =
        "Dieser Datensatz wurde inzwischen geloescht.\n1  Altdorf 1  H21  10:00:01";
    const struct {
        const char* By;
        const char* Keys; // the first ones after it
        QStringList Told;
    } cases[] = {{"typing", "x", {deleted}},
                 {"refreshing", "F5", {}},
                 {"deleting", "Ctrl+Del", {"question", deleted}}};
    Open();
    TKarteiTable& other = OpenOther();
    for (const auto& [by, keys, told] : cases) {
        SCOPED_TRACE(by);
        Press(window, "F5"); // the one that came back is the first again
        ClickCell(0, "Name");
        ASSERT_EQ(Focused(), 1);
        ASSERT_TRUE(other.Locate("IdNr", 1));
        other.Delete();
        if (told.size() > 1) AnswerNextBox("Ja");
        if (!told.isEmpty()) AnswerNextBox("Enter");
        Press(window, keys);
        EXPECT_EQ(ShownBoxes().mid(told.size() > 1), told.mid(told.size() > 1));
        EXPECT_EQ(Focused(), 2);
        Press(window, "By", "Enter", "z", "Enter"); // nor does "B" search for Burgstadt
        EXPECT_EQ(Stored("Teiln"), "2 Altdorf 2 D21 200, 3 Burgstadt H21 300");
        Press(window, "F2", "neu", "Enter");
        EXPECT_EQ(Stored("Teiln"), "2 neu D21 200, 3 Burgstadt H21 300");

        other.Refresh();
        Rename(other, 2, "Altdorf 2");
        Add(other, {{1, "Altdorf 1", "H21", 100}});
    }
}

TEST_F(WorkRecords, AnotherNameIsAnotherRecordToPeople) {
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

TEST_F(WorkRecords, FullDiskIsToldWhenTheRecordIsSaved) {
    Open();
    ClickCell(0, "Name");
    Press(window, "Neuburg");
    {
        const TDiskLimit full(0);
        AnswerNextBox("Enter");
        Press(window, "Enter");
    }
    EXPECT_TRUE(ShownBoxes().join("").startsWith("Platten-Speicher zu klein"));
    EXPECT_EQ(window->WorkDB.State(), dsEdit); // nothing is lost
    EXPECT_EQ(Enabled(), "Speichern Zuruecksetzen");
    Press(window, "Enter");
    EXPECT_EQ(Stored("Teiln").section(", ", 0, 0), "1 Neuburg H21 100");
}

// Of a table that nobody else uses the records only go to the disk after they were saved.
TEST_F(WorkRecords, FullDiskIsToldWhenTheTableIsFlushed) {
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

TEST_F(WorkRecords, FailingDefaultsEndTheNewRecord) {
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
