// The window of courses and controls, with its dialog of control lists.
#include "courses/Courses.h"
#include "courses/windows/QVBahnBahnen.h"
#include "support/framework/Dragging.h"

namespace {

class BahnenWindow : public CoursesTest {
protected:
    void Open() { window = CoursesTest::Open<TQVBahnBahnenForm>(); }
    void GoToPosten() { ClickAt(window->WorkTabs, window->WorkTabs->tabRect(1).center()); }
    void InPostenDialog(const std::function<void(TOLBahnPostenForm&)>& action) {
        InNextDialog([=](TZNForm* dialog) { action(*static_cast<TOLBahnPostenForm*>(dialog)); });
        const bool isInParts = window->tvBahnteil->Grid().isAncestorOf(window->focusWidget());
        if (!isInParts) Press(window, "F8");
        Press(window, "End", "Space");
        Settle();
    }
    static void TypePosten(TOLBahnPostenForm& dialog, const QList<int>& codes) {
        Press(&dialog, "Tab");
        for (const int code : codes) Press(&dialog, QString::number(code), "Enter");
        Press(&dialog, "Tab", "Enter");
    }

    TQVBahnBahnenForm* window = nullptr;
};

TEST_F(BahnenWindow, ControlsAndCoursesAreDefinedWithKeys) {
    Open();
    Press(window, "Ctrl+Tab", "Ins", "Enter", "Enter", "45", "Tab", "Fels", "Enter");
    Press(window, "50", "Enter", "Esc"); // the name is set from the number
    EXPECT_EQ(Stored("PosBes", "CodeNr;PTyp;PBes"),
              "31 0 Posten 31, 32 0 Posten 32, 45 0 Fels, 50 0 Posten 50");

    Press(window, "Ctrl+Tab", "Ins", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt", "Eingabe fehlt"));
    EXPECT_FALSE(window->BottomPanel->isVisible());
    Press(window, "2", "Tab", "3", "Enter");
    Press(window, "Tab", "Kurz", "Tab", "Space", "Tab", "12", "Enter", "Esc");
    EXPECT_THAT(Rows(View()), ElementsAre("1 Bahn 1 Nein 2 3 8", "2 Kurz Ja 12 1 12"));
    EXPECT_EQ(Rows(*window->tvBahnteil).last(), "#12 [0]");

    Press(window, "Up", "F8", "Down", "Tab", "Tab", "2,45", "Tab", "60", "F8");
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        EXPECT_EQ(dialog.fld_BahnBez->Caption(), "Bahn 1   1B");
        TypePosten(dialog, {31, 45, 32, 31});
    });
    EXPECT_FALSE(window->Geaendert());
    Open();
    EXPECT_THAT(Rows(*window->tvBahnteil), ElementsAre("1A [0]", "1B 2,450 60 [4] 31 45 32 31",
                                                       "2A [0]", "2B [0]", "3A [0]", "3B [0]"));
}

TEST_F(BahnenWindow, F8OpensThePartsOfTheCourseJustSaved) {
    Open();
    Press(window, "Ins", "Tab", "Lang", "Tab", "Tab", "2", "Tab", "1", "Enter", "F8");
    Press(window, "Tab", "Tab", "4,5", "Enter");
    EXPECT_THAT(Rows(*window->tvBahnteil), ElementsAre("1A 4,500 [0]", "1B [0]"));
    Press(window, "F8", "Ins", "Tab", "Kurz", "F8"); // starts a new course
    EXPECT_TRUE(window->Geaendert());
    Press(window, "Enter", "Esc");
    EXPECT_EQ(Stored("Bahnen", "Bez"), "Lang, Kurz");
}

TEST_F(BahnenWindow, StatusLineStillShowsTheKeysAfterSaving) {
    const auto hint = [this] { return window->stf_Hint->Caption(); };
    Open();
    EXPECT_EQ(hint(), "<F8>: Bahnen<->Teilbahnen");
    Press(window, "Ins", "Tab", "Lang", "Tab", "Tab", "2", "Tab", "1", "Enter", "Esc");
    EXPECT_EQ(Stored("Bahnen", "Bez"), "Lang");
    EXPECT_EQ(hint(), "<F8>: Bahnen<->Teilbahnen");
    GoToPosten();
    EXPECT_EQ(hint(), "");
    Press(window, "Ctrl+Tab");
    EXPECT_EQ(hint(), "<F8>: Bahnen<->Teilbahnen");
}

TEST_F(BahnenWindow, PartsAreCreatedAndDeletedWithTheirCourse) {
    AddBahn("Lang", 2, 3);
    SetTeil(1, "1A", {31});
    SetTeil(1, "2B", {32});
    SetTeil(1, "2C", {33});
    Open();
    const struct {
        const char *Column, *Typed, *Teile;
        const char* Lost = ""; // the question
    } steps[]{
        {"AnzTb", "3", "1A 31, 1B, 1C, 2A, 2B 32, 2C 33, 3A, 3B, 3C"},
        {"AnzVar", "2", "1A 31, 1B, 2A, 2B 32, 3A, 3B", "1 Postenliste"},
        {"SimpleModus", "", "1A 31, 2A", "1 Postenliste"},
        {"AnzVar", "4", "1A 31, 2A, 3A, 4A"},
        {"SimpleModus", "", "1A 31, 1B, 1C, 1D"},
    };
    for (const auto& step : steps) {
        if (*step.Lost) {
            const QString before = Teile(1);
            AnswerNextBox("Enter");
            Type(step.Column, step.Typed, "Enter");
            EXPECT_TRUE(ShownBoxes().last().endsWith(step.Lost));
            EXPECT_EQ(Teile(1), before);
            AnswerNextBox("Ja");
            Press(window, "Enter");
        } else {
            Type(step.Column, step.Typed, "Enter");
        }
        EXPECT_EQ(Teile(1), step.Teile);
        EXPECT_EQ(window->tvBahnteil->RowCount(), wk.Count("BahnTeil"));
    }
    Type("BahnNr", "7", "Enter");
    EXPECT_EQ(Teile(7), "1A 31, 1B, 1C, 1D");
    EXPECT_EQ(wk.Count("BahnTeil"), 4);
    EXPECT_EQ(window->tvBahnteil->RowCount(), 4);
}

TEST_F(BahnenWindow, RemovingAVariantNamesRunnersWithItsMap) {
    AddBahn("Lang", 1, 3);
    SetTeil(1, "1C", {33});
    AddStaffel(AddKat("H21", {1, 1}), {"A", "C"});
    Open();
    AnswerNextBox("Enter"); // Enter means No
    Type("AnzVar", "2", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Laeufer, deren gedruckte Karte dann nicht mehr "
                                               "gilt: 1\nLang C: 1/2\nDie Bahn hat danach "));
    EXPECT_EQ(Teile(1), "1A, 1B, 1C 33");
}

TEST_F(BahnenWindow, InvalidCoursesAreMarked) {
    AddBahn("Lang", 1, 1);
    AddBahn("Kurz", 1, 1);
    AddKat("H21", {2, 2, 2}, {{"BahnNr10", 1}});
    Open();
    const struct {
        const char *Column, *Typed, *Mark;
    } cases[]{
        {"BahnNr", "2", "Bahn-Nr. schon vorhanden"},    {"BahnNr", "3", "Bahn wird noch verwendet"},
        {"Bez", "kURZ", "Bezeichnung schon vorhanden"}, {"AnzVar", "11", "Erlaubte Werte: 1 - 10"},
        {"AnzTb", "0", "Erlaubte Werte: 1 - 10"},
    };
    for (const auto& c : cases) {
        Type(c.Column, c.Typed, "Enter");
        EXPECT_THAT(Marks(), ElementsAre(c.Mark));
        EXPECT_EQ(Focused(), c.Column);
        Press(window, "Esc");
    }
    EXPECT_EQ(Stored("Bahnen", "BahnNr;Bez;AnzTb;AnzVar"), "1 Lang 1 1, 2 Kurz 1 1");
}

TEST_F(BahnenWindow, ControlsCanBeSavedBeforeTheLength) {
    AddPosten({31, 32});
    AddBahn("Lang", 1, 2);
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) { TypePosten(dialog, {32, 31}); });
    EXPECT_EQ(Teile(1), "1A 32 31, 1B");
    Press(window, "3,2", "Enter");
    EXPECT_EQ(Rows(*window->tvBahnteil)[0], "1A 3,200 [2] 32 31");
    ClickCell(*window->tvBahnteil, 1, "BahnHm");
    Press(window, "60", "Enter"); // rows with input need a length
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt"));
    Press(window, "Esc", "Up");

    InPostenDialog([](TOLBahnPostenForm& dialog) { TypePosten(dialog, {31}); });
    Press(window, "7", "Enter"); // changes a length
    EXPECT_EQ(Stored("Bahnen", "BahnNr"), "1");
    EXPECT_FALSE(window->Geaendert());
}

TEST_F(BahnenWindow, PartAndCourseAreSavedAndCancelledTogether) {
    AddBahn("Lang", 1, 2);
    AddBahn("Kurz", 1, 1);
    Open();
    Press(window, "F8", "Tab", "Tab", "4", "F8", "Down");
    EXPECT_THAT(Marks(), ElementsAre(Says("Bitte Aenderungen Speichern")));
    Press(window, "Esc");
    EXPECT_FALSE(window->Geaendert());

    Type("Bez", "Mittel");
    ClickCell(*window->tvBahnteil, 0, "BahnKm");
    Press(window, "5", "Down");
    EXPECT_FALSE(window->Geaendert());
    EXPECT_EQ(Stored("Bahnen", "Bez"), "Mittel, Kurz");
    EXPECT_EQ(wk.Value("BahnTeil", 1, "BahnKm"), 5.0);
}

// Saving mustn't move the rows, which the table sorts by number.
TEST_F(BahnenWindow, TypingCourseNumbersDoesNotReorderTheRows) {
    for (const char* bez : {"Lang", "Mittel", "Kurz"}) AddBahn(bez, 1, 1);
    Open();
    ClickCell(View(), 0, "BahnNr");
    for (const char* number : {"9", "8", "7"}) Press(window, "Ctrl+A", number, "Enter", "Down");
    EXPECT_EQ(Stored("Bahnen", "BahnNr;Bez"), "7 Kurz, 8 Mittel, 9 Lang");
}

TEST_F(BahnenWindow, OnlyChangedControlsAndForksRequireAnotherCheckOfCards) {
    AddBahn("Lang", 1, 2);
    AddPosten({31});
    wk.Add("Chip", {{"ChipNr", 7}});
    Open();
    Type("Bez", "Mittel", "Enter");
    Press(window, "F8", "Tab", "Tab", "4,2", "Tab", "60", "Enter");
    Press(window, "Down", "Left", "5", "Enter", "F8");
    EXPECT_THAT(ShownBoxes(), IsEmpty());
    EXPECT_EQ(wk.Value("BahnTeil", 2, "BahnKm"), 5.0);

    AnswerNextBox("Enter");
    Type("AnzVar", "3", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Says("Es wurden bereits Chips eingelesen.")));
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        AnswerNextBox("Enter");
        TypePosten(dialog, {31});
    });
    EXPECT_THAT(ShownBoxes().last(), Says("Es wurden bereits Chips eingelesen."));
}

TEST_F(BahnenWindow, OnlyUnusedCoursesAreDeleted) {
    AddBahn("Lang", 1, 2);
    AddBahn("Kurz", 2, 1);
    AddKat("H21", {0, 0, 0}, {{"BahnNr10", 1}});
    Open();
    AnswerNextBox("Enter");
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_THAT(ShownBoxes(), ElementsAre("Bahn wirklich loeschen?\n1  Lang  2  1  2",
                                          "Bahn wird noch verwendet"));

    Press(window, "Down");
    {
        TKarteiTable other = wk.Table("Bahnen");
        other.Open();
        other.Last();
        other.Edit();
        AnswerNextBox("Enter");
        AnswerNextBox("Enter");
        Press(window, "Ctrl+Del");
        EXPECT_EQ(Teile(2), "1A, 2A");
    }
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(Stored("Bahnen", "Bez"), "Lang");
    EXPECT_EQ(wk.Count("BahnTeil"), 2);
    EXPECT_THAT(Rows(*window->tvBahnteil), ElementsAre("1A [0]", "1B [0]"));
}

TEST_F(BahnenWindow, CourseIsUnchangedIfItsPartsAreLocked) {
    AddBahn("Lang", 1, 2);
    Open();
    TKarteiTable other = wk.Table("BahnTeil");
    other.Open();
    other.Last();
    other.Edit();
    AnswerNextBox("Enter");
    Type("BahnNr", "7", "Enter");
    EXPECT_EQ(Stored("Bahnen", "BahnNr"), "1");
    EXPECT_EQ(Teile(1), "1A, 1B");
    other.Cancel();
    Press(window, "Enter");
    EXPECT_EQ(Teile(7), "1A, 1B");
}

TEST_F(BahnenWindow, UsedControlsCannotBeChangedOrDeleted) {
    AddPosten({5, 6, 35, 36});
    wk.Set("Bahnen", AddBahn("Lang", 2, 1), {{"StartCodeNr", 5}});
    SetTeil(1, "2A", {6, 35});
    Open();
    GoToPosten();
    EXPECT_FALSE(window->BottomPanel->isVisible());
    const QString inUse = "Code-Nr. wird noch in einer Bahn verwendet";
    for (int used = 0; used < 2; ++used) {
        Type("CodeNr", "99", "Enter");
        EXPECT_THAT(Marks(), ElementsAre(inUse));
        AnswerNextBox("Enter");
        AnswerNextBox("Enter");
        Press(window, "Esc", "Ctrl+Del");
        AnswerNextBox("Enter");
        Press(window, "Down", "Ctrl+Del");
        const QStringList boxes = ShownBoxes();
        ASSERT_EQ(boxes.size(), 3);
        EXPECT_TRUE(boxes[0].startsWith("Posten wirklich loeschen?\n"));
        EXPECT_EQ(boxes[1], inUse);
    }
    EXPECT_EQ(Stored("PosBes", "CodeNr"), "5, 35");
    Type("CodeNr", "5", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Code-Nr. schon vorhanden"));
    Type("CodeNr", "0", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Erlaubte Werte: 1 - 9999"));
}

TEST_F(BahnenWindow, CoursesAreDuplicatedAndPartsCopied) {
    AddBahn("Bahn 2", 3, 1);
    SetTeil(1, "2A", {31, 32}, {{"BahnHm", 40}});
    Open();
    Click(window->miBahnDuplizieren);
    EXPECT_EQ(Stored("Bahnen", "BahnNr;Bez;AnzTb"), "1 Bahn 2 3, 2 Bahn 2 (2) 3");
    EXPECT_EQ(Teile(2), "1A, 2A 31 32, 3A");

    EXPECT_FALSE(window->btn_BahnTeilPaste->isEnabled());
    Press(window, "F8", "Down");
    Click(window->btn_BahnteilCopy);
    Press(window, "F8", "Up", "F8", "Down", "Down");
    Click(window->btn_BahnTeilPaste);
    EXPECT_FALSE(window->btn_BahnTeilPaste->isEnabled());
    Press(window, "Enter");
    EXPECT_EQ(Rows(*window->tvBahnteil)[2], "3A 1,500 40 [2] 31 32");
    EXPECT_EQ(Teile(1), "1A, 2A 31 32, 3A 31 32");
    EXPECT_TRUE(window->btn_BahnTeilPaste->isEnabled());
}

// --- The dialog ---

class PostenDialog : public BahnenWindow {
protected:
    PostenDialog() {
        WindowsDetail::Modals::Instance().IsPatient = true;
        AddPosten({1}, 1);
        AddPosten({31, 32, 33, 34, 35});
        AddBahn("Lang", 1, 1);
        SetTeil(1, "1A", {31, 32, 33, 34});
    }
    static QString Codes(const TOLBahnPostenForm& dialog) {
        QStringList codes;
        for (const QString& row : Rows(*dialog.tvBahn)) {
            EXPECT_EQ(row.section(' ', 0, 0).toInt(), codes.size() + 1);
            codes += row.section(' ', 1);
        }
        return codes.join(' ');
    }
};

TEST_F(PostenDialog, ControlsAreDragged) {
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        TZNGridView &bahn = *dialog.tvBahn, &alle = *dialog.tvAlle;
        const auto drag = [&](QPoint from, QPoint to) {
            DragAndDrop(bahn, from, to);
            return Codes(dialog);
        };
        const QPoint below = bahn.mapToGlobal(bahn.rect().center() + QPoint(0, 60));
        EXPECT_EQ(drag(CellPlace(bahn, 2), CellPlace(bahn, 0)), "33 31 32 34");
        EXPECT_EQ(drag(CellPlace(bahn, 0), CellPlace(bahn, 2)), "31 33 32 34");
        EXPECT_EQ(drag(CellPlace(bahn, 1), CellPlace(bahn, 1, 1)), "31 33 32 34");
        EXPECT_EQ(drag(CellPlace(bahn, 0), below), "33 32 34 31");
        EXPECT_EQ(drag(CellPlace(bahn, 1), CellPlace(alle, 0)), "33 34 31");
        EXPECT_EQ(drag(CellPlace(alle, 4), CellPlace(bahn, 1)), "33 35 34 31");
        EXPECT_EQ(drag(CellPlace(alle, 4), below), "33 35 34 31 35");
        EXPECT_EQ(drag(CellPlace(alle, 0), CellPlace(alle, 2)), "33 35 34 31 35");
        ClickCell(bahn, 1, "CodeNr");
        Press(&dialog, "33"); // only to find a row: OK must not add it
        ClickAt(&alle, alle.mapFromGlobal(CellPlace(alle, 1)), Qt::LeftButton, 2);
        Click(dialog.btn_OK);
    });
    EXPECT_EQ(Teile(1), "1A 33 32 35 34 31 35");
}

TEST_F(PostenDialog, KeysAddAndRemoveControlsAndEscDiscardsTheChanges) {
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        EXPECT_THAT(Rows(*dialog.tvAlle), ElementsAre("31", "32", "33", "34", "35"));
        Press(&dialog, "End", "Enter", "Enter", "Shift+Tab", "Home", "Del", "Enter");
        EXPECT_EQ(Codes(dialog), "32 33 34 35");
        AnswerNextBox("Enter");
        Press(&dialog, "End", "Tab", "Tab", "1", "Enter");
        Press(&dialog, "31", "Enter", "32", "Enter");
        EXPECT_EQ(Codes(dialog), "32 33 34 35 31 32");
        Press(&dialog, "Esc");
    });
    EXPECT_THAT(ShownBoxes(), ElementsAre("Bahn definieren", "Code-Nr. unbekannt"));
    EXPECT_EQ(Teile(1), "1A 31 32 33 34");

    InPostenDialog([](TOLBahnPostenForm& dialog) {
        EXPECT_EQ(Codes(dialog), "31 32 33 34");
        Press(&dialog, "Shift+Tab", "Del", "Del", "Del", "Del", "Del");
        Click(dialog.btn_OK);
    });
    EXPECT_EQ(Teile(1), "1A");
}

// Typing 35 in a list adds control 35, not the focused one.
TEST_F(PostenDialog, DigitsTypedInTheListsAreCodes) {
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        Press(&dialog, "35", "Enter", "32", "Enter", "Enter"); // the last Enter adds nothing
        EXPECT_EQ(Codes(dialog), "31 32 33 34 35 32");
        dialog.tvBahn->setFocus();
        Press(&dialog, "33", "Enter");
        Click(dialog.btn_OK);
    });
    EXPECT_EQ(Teile(1), "1A 31 32 33 34 35 32 33");
}

TEST_F(PostenDialog, OKAddsACodeTypedWithoutEnter) {
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        Click(dialog.fld_CodeNr);
        Press(&dialog, "99");
        AnswerNextBox("Enter"); // unknown code
        Click(dialog.btn_OK);
        EXPECT_EQ(dialog.ModalResult(), mrNone);
        Press(&dialog, "Ctrl+A", "32", "Enter", "35");
        Click(dialog.btn_OK);
    });
    EXPECT_EQ(ShownBoxes().last(), "Code-Nr. unbekannt");
    EXPECT_EQ(Teile(1), "1A 31 32 33 34 32 35");
}

TEST_F(PostenDialog, AcceptsOnlyAsManyControlsAsAPartCanStore) {
    SetTeil(1, "1A", QList<int>(63, 31));
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        const int beeps = BeepCount();
        TypePosten(dialog, {32, 33});
        EXPECT_EQ(BeepCount(), beeps + 1);
    });
    EXPECT_EQ(Teile(1), "1A" + QString(" 31").repeated(63) + " 32");
}

TEST_F(PostenDialog, StaysOpenWhileAnotherPCEditsTheCourse) {
    Open();
    InPostenDialog([this](TOLBahnPostenForm& dialog) {
        TKarteiTable other = wk.Table("Bahnen");
        other.Open();
        other.Edit();
        AnswerNextBox("Enter");
        TypePosten(dialog, {35});
        EXPECT_EQ(dialog.ModalResult(), mrNone);
        other.Cancel();
        Click(dialog.btn_OK);
    });
    EXPECT_EQ(Teile(1), "1A 31 32 33 34 35");
}

TEST_F(PostenDialog, ShowsTheCourseAsAnotherPCHasChangedIt) {
    Open();
    InPostenDialog([this](TOLBahnPostenForm& dialog) {
        SetTeil(1, "1A", {31, 35});
        AnswerNextBox("Enter");
        TypePosten(dialog, {32});
        EXPECT_TRUE(ShownBoxes().last().contains("Sie den neuen Inhalt"));
        EXPECT_EQ(Codes(dialog), "31 35");
        Click(dialog.fld_CodeNr);
        Press(&dialog, "Ctrl+A", "33", "Enter");
        Click(dialog.btn_OK);
    });
    EXPECT_EQ(Teile(1), "1A 31 35 33");
}

TEST_F(PostenDialog, ChangingControlsWarnsAboutRunnersWithOldMaps) {
    const int kat = AddKat("H21", {1, 1});
    AddStaffel(kat, {"A", "B"}); // from a former course with forks
    AddStaffel(kat, {"", "A"});
    Open();
    InPostenDialog([](TOLBahnPostenForm& dialog) {
        AnswerNextBox("Enter");
        TypePosten(dialog, {35});
    });
    EXPECT_EQ(ShownBoxes().last(),
              "Laeufer, deren gedruckte Karte dann nicht mehr gilt: 4\nLang: 2/1\nLang A: 1/1, "
              "2/2\nLang B: 1/2\nTrotzdem speichern?");
    EXPECT_EQ(Teile(1), "1A 31 32 33 34");
    AnswerNextBox("Ja");
    Click(window->miPost);
    EXPECT_EQ(Teile(1), "1A 31 32 33 34 35");
}

} // namespace
