#include "ArchiveWindow.h"
#include "platform/system/System.h"

namespace {

class Search : public ArchiveWindow, public testing::WithParamInterface<bool> {
protected:
    Search() {
        archiv.AddClub("Zug");
        archiv.AddClub("Bern");
        archiv.AddRunner("Zeller", "Kim", {{"ChipNr", 7}, {"ClubNr", 1}});
        archiv.AddRunner("Meier", "Eva", {{"ClubNr", 1}});
        archiv.AddRunner("Abt", "Kim", {{"ChipNr", 7}, {"ClubNr", 1}});
        archiv.AddRunner("MEIER", "eva", {{"ClubNr", 2}});
        archiv.AddRunner("Meier", "Urs", {{"ChipNr", 3}});
        archiv.AddRunner("Zeller", "Kim");
        archiv.AddRunner("Zeller", "Kim");
        Open();
        if (GetParam()) window->fld_ArchivQuickLoad->click();
    }
    // Goes to the first row, and presses F12 `count` times. F12 goes to the next duplicate. Returns
    // the IdNr of each duplicate.
    QList<int> Doublets(int count) {
        View().FocusRow(0);
        QList<int> found;
        for (int i = 0; i < count; ++i) {
            Press(window, "F12");
            found += View().FocusedValue("IdNr").toInt();
        }
        AnswerNextBox("OK");
        Press(window, "F12");
        EXPECT_THAT(ShownBoxes(), ElementsAre("Keine weiteren Doubletten gefunden"));
        return found;
    }
};

TEST_P(Search, DoubletsAreSearchedInTheSortedColumn) {
    EXPECT_THAT(Doublets(3), ElementsAre(4, 6, 7));
    ClickHead("ChipNr");
    EXPECT_THAT(Doublets(1), ElementsAre(3)); // a missing card is no doublet
    ClickHead("IdNr");
    EXPECT_THAT(Doublets(0), IsEmpty());

    View().ClearSorting();
    const int beeps = BeepCount();
    Press(window, "F12");
    EXPECT_EQ(BeepCount(), beeps + 1);
}

TEST_P(Search, DoubletSearchContinuesAfterDeletingAndChanging) {
    Press(window, "F12");
    Delete();
    EXPECT_EQ(Shown("Vorname"), "Urs");
    Press(window, "F12");
    Type("Name", "Aal", "F12"); // ignored during a change
    Press(window, "Enter");
    ShownBoxes();
    EXPECT_THAT(Doublets(1), ElementsAre(7));
}

// Users sort to find runners without a card. Typed numbers must not move the rows.
TEST_P(Search, TypingCardNumbersDoesNotReorderTheRunners) {
    ClickHead("ChipNr");
    View().FocusRow(0);
    View().FocusColumn(&View().Column("ChipNr"));
    const int first = View().FocusedValue("IdNr").toInt();
    for (const char* chipNr : {"9", "8", "5", "2"}) Press(window, chipNr, "Enter", "Down");
    EXPECT_EQ(first, 2);
    EXPECT_EQ(archiv.Stored("ArTeiln", "ChipNr"), "7, 9, 7, 8, 3, 5, 2");
    Press(window, "F5");
    EXPECT_EQ(View().Value(View().RecordAt(0), "ChipNr"), 2);
}

TEST_P(Search, SearchBoxUsesTheSortedColumn) {
    const auto search = [&](const char* text) {
        TypeIn("miSuchen", text);
        return View().FocusedValue("IdNr").toInt();
    };
    EXPECT_EQ(search("ze"), 1);
    ClickHead("ClubNr");
    EXPECT_EQ(search("be"), 4);
    ClickHead("ChipNr");
    EXPECT_EQ(search("3"), 5);
}

TEST_P(Search, SortingSavesAChangedRunner) {
    Type("Vorname", "Toni");
    ClickHead("ChipNr");
    Press(window, "Enter");
    EXPECT_EQ(archiv.Value("ArTeiln", 3, "Vorname"), "Toni");
    if (GetParam()) EXPECT_THAT(Doublets(3), ElementsAre(4, 6, 7));
}

INSTANTIATE_TEST_SUITE_P(, Search, testing::Bool(),
                         [](const auto& info) { return info.param ? "Quick" : "Usual"; });

TEST_F(ArchiveWindow, QuickModeRemovesTheGroups) {
    for (const char* club : {"Zug", "Bern"}) archiv.AddClub(club);
    for (const int club : {1, 2, 2}) archiv.AddRunner("Abt", {}, {{"ClubNr", club}});
    Open();
    window->fld_GroupBy->setFocus();
    Press(window, "Down");
    EXPECT_EQ(View().RowCount(), 5);
    ClickAt(View().Site(), View().RowRect(1).center());
    ClickHead("Name");
    Press(window, "F12");
    EXPECT_EQ(View().FocusedValue("IdNr"), 3);

    window->fld_ArchivQuickLoad->click();
    EXPECT_EQ(View().RowCount(), 3);
    EXPECT_EQ(window->fld_GroupBy->currentIndex(), 0);
    EXPECT_FALSE(window->miGroupBy->isEnabled());
}

TEST_F(ArchiveWindow, QuickModeIsRememberedButNotAdvisedForFewRunners) {
    archiv.AddRunner("Abt");
    Open();
    window->fld_ArchivQuickLoad->click();
    for (const bool agrees : {false, true}) {
        AnswerNextBox(agrees ? "Ja" : "Nein");
        ReOpen();
        EXPECT_THAT(ShownBoxes(), ElementsAre(Has("zu deaktivieren")));
        EXPECT_EQ(View().Options.GridMode, !agrees);
        EXPECT_EQ(Shown("Name"), "Abt");
    }
}

} // namespace
