#include "startlists/organisation/QVStlOrganisationKat.h"

#include "startlists/rules/StartPlan.h"
#include "support/startlists/Boards.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int HalfPast = 30 * Zeit::Minute;

TEST(DefaultVakant, HalvesAreRoundedToEvenAndAShareIsAtLeastOnePlace) {
    const struct {
        int Teams, Percent, Expected;
    } cases[] = {{25, 10, 2}, {35, 10, 4}, {26, 10, 3}, {4, 10, 1}, {0, 10, 1}, {25, 0, 0}};
    for (const auto& [teams, percent, expected] : cases) {
        EXPECT_EQ(DefaultVakant(teams, percent, vuPercent), expected) << teams << ' ' << percent;
    }
    EXPECT_EQ(DefaultVakant(25, 7, vuCount), 7);
}

class Organisation : public BoardTest<TQVStlOrganisationKatForm, 4010> {
protected:
    const int Bahn = wk.Add(Bahnen::Table, {{Bahnen::Bez, "Lang"}});
    const int H21 = AddKat("H21", {{Kat::Vakant, 2}, {Kat::BahnNr(1), Bahn}});
    const int DH21 = AddKat("DH21", {{Kat::Vakant, 0}});
    const int H210 = AddKat("H210", {{Kat::StartZ1, HalfPast}});
    const int D14 = AddKat("D14", {{Kat::StartZ1, Zeit::Keine}});
    const int D12 = AddKat("D12", {{Kat::StartZ1, Zeit::Keine}});

    Organisation() {
        AddTeams(H21, "- - - -v");
        AddTeams(D14, "- -");
    }
    QStringList Others() const { return Cells(*window->tvKat, window->tvKat->Columns(0)); }
    QString Panel() const {
        return QStringList{window->fld_KatKurz->text(), window->fld_Anz->text(),
                           window->fld_StartZ1->text(), window->fld_Vakant->text()}
            .join('|');
    }
    bool IsLocked() const {
        TKarteiTable kats = wk.Table(Kat::Table);
        kats.Open();
        return kats.TableIsLocked();
    }
};

TEST_F(Organisation, ShowsClassesByTheirStart) {
    AddKat("Reserve", {{Kat::KatNr, ReserveKatNr}, {Kat::StartZ1, Zeit::Stunde}});
    Open();
    Picture(window, "organisation");
    EXPECT_THAT(Columns(), ElementsAre("10:00:00 (5): DH21 (0), H21 (5) Lang",
                                       "10:30:00 (0): H210 (0)", "11:00:00 (0): "));
    EXPECT_THAT(Others(), ElementsAre("D12", "D14"));

    ClickCell(window->tvOrg, 1);
    EXPECT_EQ(Panel(), "H21|3|10:00:00|2");
    Press(window, "Right");
    EXPECT_EQ(Panel(), "|||");
    EXPECT_FALSE(window->btn_ResetKat->isEnabled());
    ClickCell(window->tvKat, 1);
    EXPECT_EQ(Panel(), "D14|2||1");
    EXPECT_FALSE(window->miMoveStartZ1->isEnabled());
    EXPECT_TRUE(KatValue(D14, Kat::Vakant).isNull()); // the default is displayed, but not stored
}

TEST_F(Organisation, LaterStartsMoveAlongIfConfirmed) {
    wk.Set(Kat::Table, H21, {{Kat::NotStartZ1(2), Zeit::Stunde}});
    const auto massRestart = [this] { return KatValue(H21, Kat::NotStartZ1(2)).toInt(); };
    Open();
    ClickCell(window->tvOrg, 1);
    AnswerNextBox("Nein");
    Type(window->fld_StartZ1, "10:10:00", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Notstarts und Neustarts: H21 (11:00:00)"));
    EXPECT_EQ(massRestart(), Zeit::Stunde);
    AnswerNextBox("Esc");
    Type(window->fld_StartZ1, "11:15:00", "Enter");
    EXPECT_TRUE(ShownBoxes().last().contains("H21 (11:00:00 vor dem Start)"));
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), 10 * Zeit::Minute);
    EXPECT_EQ(massRestart(), Zeit::Stunde);
    AnswerNextBox("Ja");
    Type(window->fld_StartZ1, "11:15:00", "Enter");
    EXPECT_EQ(massRestart(), 125 * Zeit::Minute);

    // The window also asks about the mass restart if the user moves a whole column or drags a
    // class.
    Click(window->miMoveStartZ1);
    AnswerNextBox("Ja");
    Press(window, "11:00:00", "Enter");
    EXPECT_EQ(massRestart(), 110 * Zeit::Minute);
    const auto header = [this](int column) { return window->tvOrg->VisibleColumns().at(column); };
    AnswerNextBox("Esc");
    DragAndDrop(*window, CellPlace(*window->tvOrg, 0, 2), CellPlace(*window->tvOrg, 0, 0));
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), Zeit::Stunde);
    AnswerNextBox("Ja");
    DragAndDrop(*window, CellPlace(*window->tvOrg, 0, 2), CellPlace(*window->tvOrg, 0, 0));
    EXPECT_EQ(massRestart(), 50 * Zeit::Minute) << header(0)->Caption().toStdString();
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), 0);

    // If there are results, they change only after a question.
    AddTeams(H21, "z");
    AnswerNextBox("Ja"); // allows changed results
    AnswerNextBox("Enter");
    Type(window->fld_StartZ1, "10:05:00", "Enter");
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), 5 * Zeit::Minute);
    EXPECT_EQ(massRestart(), 50 * Zeit::Minute);
}

// The time would be on the next day, and nobody would have a result.
TEST_F(Organisation, AStartBeforeTheZeroTimeNeedsConfirmation) {
    Open();
    ClickCell(window->tvKat, 1);
    AnswerNextBox("Enter"); // Enter means No
    Type(window->fld_StartZ1, "9:45:00", "Enter");
    EXPECT_TRUE(ShownBoxes().last().startsWith("Die Startzeit ist mehr als 12 Stunden"));
    EXPECT_TRUE(Columns().filter("D14").isEmpty());
}

TEST_F(Organisation, TypedTimeStaysOnTheSecondDay) {
    wk.Daten().ChipOptions.WKDauerSI = WKDauerUeber24h;
    wk.Daten().WriteWKCfg(0);
    wk.Set(Kat::Table, H210, {{Kat::StartZ1, Zeit::Tag}});
    Open();
    ClickCell(window->tvOrg, 0, 1);
    Type(window->fld_StartZ1, "10:15:00", "Enter");
    EXPECT_EQ(KatValue(H210, Kat::StartZ1), Zeit::Tag + 15 * Zeit::Minute);
}

TEST_F(Organisation, ATypedTimeAddsAColumnAndRemovingItDeletesTheColumn) {
    Open();
    ClickCell(window->tvKat, 1);
    Type(window->fld_Vakant, "3", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Eingabe fehlt"));
    Press(window, "10:15:00", "Enter");
    EXPECT_EQ(Columns().value(1), "10:15:00 (5): D14 (5)");
    EXPECT_EQ(Panel(), "D14|2|10:15:00|3");
    EXPECT_FALSE(IsLocked());

    AnswerNextBox("Enter");
    Click(window->btn_ResetKat);
    EXPECT_TRUE(ShownBoxes().last().startsWith("Damit gehen verloren: D14 (10:15:00)"));
    EXPECT_EQ(Panel(), "D14|2|10:15:00|3");
    AnswerNextBox("Ja");
    Click(window->btn_ResetKat);
    EXPECT_EQ(Columns().size(), 2);
    EXPECT_THAT(Others(), ElementsAre("D12", "D14"));
    EXPECT_EQ(Panel(), "D14|2||3");
}

TEST_F(Organisation, DraggingSetsTheTimeAndTheDefaultVacantPlaces) {
    Open();
    THeldMouse mouse(*window, CellPlace(*window->tvKat, 1));
    mouse.MoveTo(CellPlace(*window->tvOrg, 1, 1));
    EXPECT_EQ(window->Drag.Text(), "D14");
    EXPECT_TRUE(IsLocked());
    mouse.Release();
    EXPECT_EQ(Columns().value(1), "10:30:00 (3): D14 (3), H210 (0)");
    EXPECT_FALSE(IsLocked());

    // Drops DH21 and then H21 on the header of the second column. DH21 keeps its 0 vacant places
    // instead of getting the default number.
    const QPoint head = CellPlace(*window->tvOrg, 0, 1) - QPoint(0, window->tvOrg->RowHeight());
    DragAndDrop(*window, CellPlace(*window->tvOrg, 0), head);
    DragAndDrop(*window, CellPlace(*window->tvOrg, 0), head);
    EXPECT_THAT(Columns(), ElementsAre("10:30:00 (8): D14 (3), DH21 (0), H21 (5) Lang, H210 (0)"));
    EXPECT_EQ(Panel(), "H21|3|10:30:00|2");
}

TEST_F(Organisation, AStartWithResultsMovesOnlyAfterConfirmation) {
    wk.Set(Teiln::Table, 1, {{Teiln::Ziel(1), Zeit::Stunde}});
    Open();
    ClickCell(window->tvOrg, 1);
    AnswerNextBox("Enter");
    Click(window->btn_ResetKat);
    AnswerNextBox("Enter");
    DragAndDrop(*window, CellPlace(*window->tvOrg, 1), CellPlace(*window->tvOrg, 0, 1));
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), 0);
    EXPECT_FALSE(IsLocked());
    EXPECT_EQ(ShownBoxes().size(), 2);

    // Without a start time, a class has no results yet, even with finish times.
    wk.Set(Teiln::Table, 5, {{Teiln::Ziel(1), Zeit::Stunde}});
    ClickCell(window->tvKat, 1);
    Type(window->fld_StartZ1, "10:15:00", "Enter");
    EXPECT_EQ(KatValue(D14, Kat::StartZ1), 15 * Zeit::Minute);
    EXPECT_THAT(ShownBoxes(), IsEmpty());
}

TEST_F(Organisation, DroppingElsewhereChangesNothing) {
    Open();
    const QStringList before = Columns();
    const QPoint from = CellPlace(*window->tvOrg, 1);
    for (const QPoint to : {CellPlace(*window->tvOrg, 0), CellPlace(*window->tvKat, 0),
                            CellPlace(*window->tvOrg, 1, 1) + QPoint(0, 100)}) {
        DragAndDrop(*window, from, to);
        EXPECT_EQ(Columns(), before);
        EXPECT_EQ(Panel(), "H21|3|10:00:00|2");
        EXPECT_FALSE(IsLocked());
    }
}

TEST_F(Organisation, UnsavedInputIsKeptUntilSavedOrCancelled) {
    Open();
    ClickCell(window->tvOrg, 1);
    Type(window->fld_Vakant, "9");
    DragAndDrop(*window, CellPlace(*window->tvOrg, 1), CellPlace(*window->tvOrg, 0, 1));
    DragAndDrop(*window, CellPlace(*window->tvKat, 0), CellPlace(*window->tvOrg, 0, 1));
    ClickCell(window->tvOrg, 0);
    Press(window, "F5");
    EXPECT_FALSE(window->close());
    EXPECT_EQ(Panel(), "H21|3|10:00:00|9");
    EXPECT_THAT(Marks(),
                ElementsAre("Bitte Aenderungen Speichern (Eingabe) oder Zuruecksetzen (Esc)!"));
    EXPECT_FALSE(IsLocked());

    Press(window, "Esc");
    EXPECT_EQ(Panel(), "H21|3|10:00:00|2");
    EXPECT_THAT(Marks(), IsEmpty());
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), 0);
    EXPECT_EQ(KatValue(D12, Kat::StartZ1), Zeit::Keine);
}

TEST_F(Organisation, MovingATimeMovesItsClasses) {
    Open();
    ClickCell(window->tvOrg, 1);
    Click(window->miMoveStartZ1);
    EXPECT_TRUE(window->lbl_MoveStartZ1->text().endsWith("speichern Sie sie!\nEs gehen mit: DH21"));
    Press(window, "10:45:00", "Esc");
    EXPECT_FALSE(window->lbl_MoveStartZ1->isVisible());
    Type(window->fld_StartZ1, "10:05:00", "Enter"); // moves only H21
    EXPECT_EQ(KatValue(DH21, Kat::StartZ1), 0);

    Type(window->fld_StartZ1, "10:00:00", "Enter");
    Click(window->miMoveStartZ1);
    Press(window, "10:45:00", "Enter");
    EXPECT_THAT(Columns(),
                ElementsAre("10:30:00 (0): H210 (0)", "10:45:00 (5): DH21 (0), H21 (5) Lang"));
}

TEST_F(Organisation, SearchFindsTheExactClass) {
    Open();
    Type(window->miSuchen, "h21", "Enter");
    EXPECT_EQ(window->fld_KatKurz->text(), "H21");
    Type(window->miSuchen, "d14", "Enter", "Up");
    EXPECT_EQ(window->fld_KatKurz->text(), "D12");
    AnswerNextBox("Enter");
    Type(window->miSuchen, "H2", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre("Kategorie unbekannt"));
}

TEST_F(Organisation, AnEmptyBoardExplainsHowToBegin) {
    for (const int kat : {H21, DH21, H210}) wk.Set(Kat::Table, kat, {{Kat::StartZ1, Zeit::Keine}});
    Open();
    AnswerNextBox("Enter");
    DragAndDrop(*window, CellPlace(*window->tvKat, 0), window->tvOrg->mapToGlobal(QPoint(50, 50)));
    EXPECT_TRUE(ShownBoxes().value(0).startsWith("Um eine neue Spalte"));
    EXPECT_FALSE(IsLocked());
}

TEST_F(Organisation, AClassEditedByAnotherUserRejectsDraggingAndSaving) {
    Open();
    GetDefaultEngine().OpenSession("PC 2");
    TKarteiTable other = wk.Table(Kat::Table);
    other.SetSessionName("PC 2");
    other.Open();
    other.Edit();

    AnswerNextBox("Enter");
    DragAndDrop(*window, CellPlace(*window->tvKat, 0), CellPlace(*window->tvOrg, 0));
    AnswerNextBox("Enter");
    Type(window->fld_StartZ1, "11:00:00", "Enter");
    EXPECT_EQ(ShownBoxes().filter("exclusiver Zugriff").size(), 2);
    EXPECT_EQ(KatValue(D12, Kat::StartZ1), Zeit::Keine);

    other.Cancel();
    Press(window, "Enter"); // the input is kept
    EXPECT_EQ(KatValue(D12, Kat::StartZ1), Zeit::Stunde);
}

// The window shows old data, and another PC works on the same classes.
TEST_F(Organisation, OnlyTypedValuesAreStored) {
    Open();
    ClickCell(window->tvOrg, 1); // H21, at 10:00 with 2 vacant places
    wk.Set(Kat::Table, H21, {{Kat::StartZ1, HalfPast}});
    Type(window->fld_Vakant, "4", "Enter");
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), HalfPast);
    EXPECT_EQ(KatValue(H21, Kat::Vakant), 4);
    EXPECT_EQ(Panel(), "H21|3|10:30:00|4");
}

TEST_F(Organisation, AConflictingChangeIsReportedAndTheUserDecidesAgain) {
    Open();
    const auto refuses = [&](const QString& text, const std::function<void()>& change) {
        AnswerNextBox("Enter");
        change();
        EXPECT_THAT(ShownBoxes().join("|").toStdString(), testing::HasSubstr(text.toStdString()));
        EXPECT_FALSE(window->Geaendert());
    };
    // Another PC has changed the same field.
    ClickCell(window->tvOrg, 1);
    wk.Set(Kat::Table, H21, {{Kat::StartZ1, HalfPast}});
    refuses("inzwischen geaendert.", [&] { Type(window->fld_StartZ1, "10:15:00", "Enter"); });
    EXPECT_EQ(Panel(), "H21|3|10:30:00|2");
    // Another PC has changed the displayed time, so the button doesn't remove it.
    wk.Set(Kat::Table, H21, {{Kat::StartZ1, Zeit::Stunde}});
    AnswerNextBox("Ja");
    refuses("inzwischen geaendert.", [&] { Click(window->btn_ResetKat); });
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), Zeit::Stunde);
    wk.Set(Kat::Table, H21, {{Kat::StartZ1, HalfPast}});
    refuses("inzwischen geaendert.", [&] {
        DragAndDrop(*window, CellPlace(*window->tvOrg, 0, 2), CellPlace(*window->tvOrg, 0, 0));
    });
    EXPECT_EQ(KatValue(H21, Kat::StartZ1), HalfPast);
    // After a change of the zero time, the same text means another time.
    ClickCell(window->tvOrg, 0);
    const QString kat = window->fld_KatKurz->text();
    AktWK()->ReadWKCfg();
    AktWK()->NullZeit += Zeit::Stunde;
    AktWK()->WriteWKCfg(0);
    refuses("Nullzeit", [&] { Type(window->fld_StartZ1, "10:15:00", "Enter"); });
    EXPECT_EQ(window->fld_KatKurz->text(), kat);
    EXPECT_EQ(window->fld_StartZ1->text(), "11:00:00");
    TKarteiTable kats = wk.Table(Kat::Table);
    kats.Open();
    ASSERT_TRUE(kats.Locate(Kat::KatKurz, kat));
    kats.Delete();
    refuses("geloescht.\n" + kat, [&] { Type(window->fld_StartZ1, "11:15:00", "Enter"); });
    Press(window, "11:15:00", "Enter"); // must not change the next class
    EXPECT_FALSE(Columns().join("").contains("11:15:00"));
}

TEST_F(Organisation, DefaultsAreStoredForReportsAndOnClosing) {
    Open();
    Type(window->fld_StlDefVakant, "25", "Tab");
    Click(window->miStlPruefen);
    Click(window->miRptUebersicht);
    EXPECT_THAT(Main.Reports, ElementsAre(4010002, 4010001));
    wk.Daten().ReadWKCfg();
    EXPECT_EQ(wk.Daten().StlDefVakant, 25);

    window->fld_StlDefVakantUnit->setFocus();
    Press(window, "Down");
    const int listWidth = window->KatGrid->width();
    Close();
    Open();
    ClickCell(window->tvKat, 0);
    EXPECT_EQ(Panel(), "D12|0||25");
    EXPECT_EQ(window->KatGrid->width(), listWidth);
}

} // namespace
