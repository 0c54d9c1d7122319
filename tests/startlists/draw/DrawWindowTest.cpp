#include "startlists/draw/QVStlErstellenKat.h"

#include "support/startlists/Boards.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class DrawWindow : public BoardTest<TQVStlErstellenKatForm, 4070> {
protected:
    const int H = AddKat("H");
    const int H21 = AddKat("H21");
    const int D21 = AddKat("D21", {{Kat::StartZ1, 30 * Zeit::Minute}, {Kat::Vakant, 1}});

    void Run(TZNMenuItem* item) {
        Click(window->miStlStartNr);
        Click(item);
    }
    static void AnswerNumber(const QString& number) {
        InNextDialog([number](TZNForm* dialog) { Press(dialog, "Ctrl+A", number, "Enter"); });
    }
    void ShowTab(int tab) { ClickAt(window->WorkTabs, window->WorkTabs->tabRect(tab).center()); }
    QStringList Marked() const {
        QStringList kats;
        for (const TBoardCell& cell : window->Board.Cells()) {
            if (cell.Right.Ground.isValid()) kats += cell.Left.Text.section(' ', 0, 0);
        }
        return kats;
    }
    QString Status() const {
        return window->fld_StlStatus->isVisible() ? window->fld_StlStatus->Caption() : QString();
    }
    QString Enabled() const {
        QStringList names;
        for (const TZNMenuItem* item :
             {window->miStlStartNrAlle, window->miStlStartNrKat, window->miStlStartNrClub,
              window->miStlVerschiebenKat, window->miStlAnpassen}) {
            if (item->isEnabled()) names += item->text().section(' ', 0, 0);
        }
        return names.join(' ');
    }
    TQVWKDaten& Stored() const {
        wk.Daten().ReadWKCfg();
        return wk.Daten();
    }
};

TEST_F(DrawWindow, DrawsAllClassesThenOneAndShiftsIt) {
    AddTeams(H21, "- - -");
    AddTeams(D21, "- -");
    Open();
    EXPECT_THAT(Columns(), ElementsAre("10:00:00 (0): H (0) -----, H21 (0) -----",
                                       "10:30:00 (0): D21 (0) -----"));
    EXPECT_THAT(Marked(), ElementsAre("H21", "D21"));
    AnswerNumber("101");
    Run(window->miStlStartNrAlle);
    EXPECT_THAT(Columns(), ElementsAre("10:00:00 (3): H (0) -----, H21 (3) 101-103",
                                       "10:30:00 (3): D21 (3) 104-106"));
    EXPECT_THAT(Marked(), IsEmpty());
    EXPECT_EQ(SortedNumbers(D21), "104 105 106v");
    EXPECT_EQ(Stored().StlStartNr1, 101);

    // Shifts the bib numbers of the class whose cell has the focus.
    ClickCell(window->tvOrg, 1);
    EXPECT_EQ(window->fld_StartNrL->text(), "103"); // no vacant places are planned
    AnswerNumber("104");
    Run(window->miStlVerschiebenKat);
    EXPECT_EQ(SortedNumbers(H21), "104 105 106");
    EXPECT_THAT(Marked(), ElementsAre("H21", "D21"));
    Picture(window, "draw-overview");
    AnswerNextBox("Enter");
    Run(window->miStlAnpassen);
    EXPECT_TRUE(ShownBoxes().last().endsWith("3 Startnummern"));
    EXPECT_EQ(SortedNumbers(D21), "104 105 106v");
    AnswerNextBox("Ja");
    Run(window->miStlAnpassen);
    EXPECT_EQ(SortedNumbers(D21), "107 108 109v");

    wk.Set(Kat::Table, D21, {{Kat::Vakant, 0}});
    ClickCell(window->tvAuswKat, 0);
    AnswerNumber("201");
    AnswerNextBox("Enter"); // the teams have numbers
    Run(window->miStlStartNrKat);
    EXPECT_TRUE(ShownBoxes().last().endsWith("3 Startnummern"));
    EXPECT_EQ(SortedNumbers(D21), "107 108 109v");
    AnswerNumber("201");
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Run(window->miStlStartNrKat);
    EXPECT_EQ(SortedNumbers(D21), "201 202");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Kategorie D21 lang\n1 Vakantplaetze wurden gel"));
    EXPECT_EQ(Stored().StlStartNr1, 101);
}

TEST_F(DrawWindow, AClassWithoutNumbersGetsThoseAfterTheOthers) {
    AddTeams(H21, "3 4");
    AddTeams(D21, "- -");
    Open();
    ClickCell(window->tvAuswKat, 0);
    InNextDialog([](TZNForm* dialog) { Press(dialog, "Enter"); });
    Run(window->miStlStartNrKat);
    EXPECT_EQ(SortedNumbers(D21), "5 6 7v");
}

TEST_F(DrawWindow, AnsweringCancelOrNoChangesNothing) {
    AddTeams(D21, "2 1");
    Stored().StlStartNr1 = 1;
    wk.Daten().WriteWKCfg(4070);
    Open();
    for (TZNMenuItem* item :
         {window->miStlStartNrAlle, window->miStlStartNrKat, window->miStlVerschiebenKat}) {
        AnswerNextBox("Esc");
        Run(item);
    }
    AnswerNextBox("Nein");
    Run(window->miStlStartNrClub);
    AnswerNextBox("Ja");
    AnswerNextBox("Esc");
    Run(window->miStlStartNrClub);
    EXPECT_EQ(Numbers(D21), "2 1");
    EXPECT_TRUE(Stored().StlStartNrKat);
}

TEST_F(DrawWindow, DrawingByClubAllowsOnlyAllClassesTogether) {
    AddTeams(D21, "- -");
    AddTeams(H21, "-");
    Open();
    AnswerNumber("1");
    AnswerNextBox("Ja");
    Run(window->miStlStartNrClub);
    EXPECT_EQ(Numbers(D21), "1 2 4v");
    EXPECT_THAT(Marked(), IsEmpty());
    EXPECT_TRUE(window->fld_StlStartNrClub->isVisible());
    EXPECT_EQ(Enabled(), "Alle Vereine");
    EXPECT_FALSE(Stored().StlStartNrKat);
}

TEST_F(DrawWindow, DuplicateNumbersMarkTheirClasses) {
    AddTeams(H, "1 2");
    AddTeams(H21, "11 12");
    AddTeams(D21, "2 3v");
    Open();
    EXPECT_THAT(Marked(), ElementsAre("H", "D21"));
    ClickCell(window->tvOrg, 0);
    EXPECT_EQ(Status(), "Startnummern lueckenhaft oder doppelt vergeben");
    Press(window, "Down");
    EXPECT_EQ(Status(), "");
    EXPECT_EQ(window->fld_StartNr1->text(), "11");
    Press(window, "Right"); // an empty cell
    EXPECT_EQ(window->fld_KatKurz->text(), "");
    EXPECT_EQ(Enabled(), "Alle Vereine Konflikte");
}

TEST_F(DrawWindow, FinishTimesPreventANewDraw) {
    AddTeams(D21, "1z 2 3v");
    AddTeams(H21, "11");
    wk.Set(Kat::Table, H, {{Kat::StartZ1, Zeit::Keine}});
    AnswerNextBox("Enter");
    Open();
    EXPECT_THAT(ShownBoxes(),
                ElementsAre("Die Startlisten-Organisation ist fehlerhaft.\n"
                            "Einige Teilnehmer haben bereits Zielzeiten.\n"
                            "Die Startlisten-Auslosung ist deshalb nur eingeschraenkt moeglich."));
    EXPECT_EQ(Columns().value(0), "Ohne Startzeit (0): H (0) -----");
    EXPECT_EQ(Enabled(), "");
    ShowTab(1);
    DragAndDrop(*window, CellPlace(*window->tvKat, 1), CellPlace(*window->tvKat, 2));
    EXPECT_EQ(Numbers(D21), "1 2 3v");
    ClickCell(window->tvAuswKat, 2);
    EXPECT_EQ(Enabled(), "Nur Kategorie");
}

TEST_F(DrawWindow, AFinishStoredDuringTheQuestionPreventsTheDraw) {
    const int team = AddTeams(D21, "1 2").front();
    Open();
    InNextDialog([&](TZNForm* dialog) {
        wk.Set(Teiln::Table, team, {{Teiln::Ziel(1), 500}});
        Press(dialog, "Ctrl+A", "50", "Enter");
    });
    AnswerNextBox("Enter");
    Run(window->miStlStartNrAlle);
    EXPECT_EQ(Numbers(D21), "1 2");
    EXPECT_EQ(Enabled(), "");
}

TEST_F(DrawWindow, TeamsCanBeDraggedToOtherNumbers) {
    const std::vector<int> teams = AddTeams(D21, "1 2 3 9");
    wk.Set(Teiln::Table, teams[1], {{Teiln::AKKen, true}});
    wk.Set(Kat::Table, D21, {{Kat::Vakant, 0}});
    Open();
    ShowTab(1);
    TZNGridView& view = *window->tvKat;
    Picture(window, "draw-teams");
    EXPECT_EQ(view.IndicatorCaption(), "D21");
    EXPECT_THAT(Cells(view, view.Column("Staffel")),
                ElementsAre("Altdorf a", "AK_notclass Altdorf b", "Altdorf c", "", "Altdorf d"));
    EXPECT_TRUE(Status().contains("auf ihre Nummer"));

    DragAndDrop(*window, CellPlace(view, 0), CellPlace(view, 4)); // outside the range
    DragAndDrop(*window, CellPlace(view, 3), CellPlace(view, 0)); // no team
    EXPECT_EQ(Numbers(D21), "1 2 3 9");
    const auto ground = [this] {
        return window->fld_StartNrL->grab().toImage().pixelColor(50, 10);
    };
    EXPECT_EQ(ground(), Look::Error);
    DragAndDrop(*window, CellPlace(view, 4), CellPlace(view, 3));
    EXPECT_EQ(Status(), "");
    EXPECT_EQ(ground(), QColor(Qt::white));
    DragAndDrop(*window, CellPlace(view, 0), CellPlace(view, 2));
    EXPECT_EQ(Numbers(D21), "3 1 2 4");
    EXPECT_EQ(window->stf_Hint->Caption(), "Neue Startnummern: 1 -> 3, 3 -> 2, 2 -> 1");
    EXPECT_EQ(view.FocusedRow(), 2);

    wk.Set(Teiln::Table, teams[3], {{Teiln::StartNr, 9}}); // by another PC
    DragAndDrop(*window, CellPlace(view, 0), CellPlace(view, 3));
    EXPECT_EQ(Numbers(D21), "3 1 2 9");
    EXPECT_EQ(window->stf_Hint->Caption(), "");
}

TEST_F(DrawWindow, OnRaceDayTeamsThatLoseTheirNumberAreNamed) {
    AddTeams(D21, "1 2 3v 4");
    Stored().NzDatum = QDate::currentDate().startOfDay();
    wk.Daten().NullZeit = 0;
    wk.Daten().WriteWKCfg(0);
    Open();
    ShowTab(1);
    TZNGridView& view = *window->tvKat;
    DragAndDrop(*window, CellPlace(view, 1), CellPlace(view, 2)); // a vacant place
    EXPECT_EQ(Numbers(D21), "1 3 2v 4");
    AnswerNextBox("Enter");
    DragAndDrop(*window, CellPlace(view, 0), CellPlace(view, 3));
    EXPECT_THAT(ShownBoxes(), ElementsAre("Wollen Sie wirklich neue Startnummern vergeben?\n"
                                          "Auch diese Staffeln bekommen eine andere Startnummer:\n"
                                          "4 Altdorf d\n3 Altdorf b"));
    EXPECT_EQ(Numbers(D21), "1 3 2v 4");
}

TEST_F(DrawWindow, ClosingKeepsTheDrawModeSetByAnotherUser) {
    Open();
    window->fld_StlVakant->setFocus();
    Press(window, "Up");
    TQVWKDaten other;
    other.Create(wk.Verz());
    other.StlStartNrKat = false;
    other.WriteWKCfg(4070);
    Close();
    EXPECT_FALSE(Stored().StlStartNrKat);
    EXPECT_EQ(Stored().StlVakant, vpByLot);
}

} // namespace
