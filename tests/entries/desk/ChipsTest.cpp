#include "Desk.h"
#include "data/rules/StaffelTables.h"
#include "support/chips/Devices.h"

namespace {

class Chips : public Desk {
protected:
    void Deliver(int chipNr) {
        window->ChipTreiber->ControlcardListe.emplace_back().ChipNr = chipNr;
        PostMsg<TChipReadMsg>(window.data());
    }
    void Read(int chipNr) {
        Deliver(chipNr);
        Settle();
    }
    QString ChipNrs() { return Stored("TeilnSt", "ChipNr"); }
    void Search(const char* text) {
        Click(window->fld_ChipSuchen);
        Press(window, "Ctrl+A", text, "Enter");
    }
};

TEST_F(Chips, CardsAreAssignedToTheRunnersInTurn) {
    Open();
    for (const int chipNr : {11, 12, 13}) Read(chipNr);
    EXPECT_EQ(ChipNrs(), "11, 12, 13, ");
    EXPECT_EQ(FocusedRunner(), 4);
    EXPECT_EQ(window->stf_Hint->Caption(), "13: N.N., 2  OLG Bern");
    EXPECT_EQ(window->tvTeilnSt->FocusedColumn()->FieldName(), "ChipNr");
    EXPECT_FALSE(window->Geaendert());
}

// After a team's last card, the focus moves to the next team. The user may not notice this and type
// on, so typing has no effect until he clicks on a cell.
TEST_F(Chips, AfterTheLastRunnerTheNextTeamFollows) {
    Open();
    for (const int chipNr : {11, 12}) Read(chipNr);
    EXPECT_EQ(FocusedRunner(), 3);
    EXPECT_EQ(window->stf_Hint->Caption(), "12: N.N., 1  OLG Altdorf");
    Press(window, "5"); // without looking
    EXPECT_EQ(ChipNrs(), "11, 12, , ");
    AnswerNextBox("Enter"); // Enter means No
    Read(12);               // the same card again
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("hat schon: N.N., 1  OLG Altdorf")));
    Read(13);
    EXPECT_EQ(ChipNrs(), "11, 12, 13, ");
}

TEST_F(Chips, AssignedCardsAreRentedIfTheOptionIsSet) {
    wk.Daten().MietChipPreis = 2;
    wk.Daten().WriteWKCfg(0);
    wk.Set("Teiln", 1, {{"Bezahlt", true}});
    wk.Set("TeilnSt", 3, {{"ChipNr", 5}});
    Tick("SetRented");
    Open();
    Read(11);
    EXPECT_EQ(window->stf_Hint->Caption(), "11: N.N., 1  OLG Altdorf    Bezahlt: 22,00 €, vorher "
                                           "20,00 €: 2,00 € kassieren");
    Press(window, "12", "Enter");
    EXPECT_EQ(window->stf_Hint->Caption(),
              "Bezahlt: 24,00 €, vorher 20,00 €: 4,00 € kassieren"); // for both cards
    View().FocusRow(1);
    AnswerNextBox("Enter");
    Read(13);
    Press(window, "Enter");
    EXPECT_EQ(Stored("TeilnSt", "ChipNr;MietChip"), "11 True, 12 True, 5 False,  False");
}

TEST_F(Chips, ARunnerWithHisOwnCardDoesNotRentTheFormerOne) {
    for (const int runner : {1, 2}) {
        wk.Set("TeilnSt", runner,
               {{"Name", "Meier"}, {"Vorname", "Ida"}, {"ChipNr", runner}, {"MietChip", true}});
    }
    Open();
    Type(*window->tvTeilnSt, "Name", "Huber", "Tab", "Eva");
    Type(*window->tvTeilnSt, "ChipNr", "11", "Enter");
    Type(*window->tvTeilnSt, "ChipNr", "12", "Enter"); // corrects a typing error
    EXPECT_EQ(Stored("TeilnSt", "Name;ChipNr;MietChip").section(", ", 0, 1),
              "Huber 11 False, Meier 12 True");
}

TEST_F(Chips, FirstCardGoesToTheSelectedTeam) {
    Open();
    View().FocusRow(1);
    Read(13);
    EXPECT_EQ(ChipNrs(), ", , 13, ");
}

TEST_F(Chips, CardsAreAssignedAfterATeamWasDeleted) {
    wk.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    Open();
    AnswerNextBox("Ja");
    Click(window->miVakant);
    Read(11);
    EXPECT_EQ(Stored("TeilnSt", "ChipNr", "StLNr"), "11, , , ");
    AnswerNextBox("Ja");
    Press(window, "F8", "Ctrl+Del");
    Read(13);
    EXPECT_EQ(Stored("TeilnSt", "ChipNr", "StLNr"), "13, ");
}

// Another PC deletes the runner or his team.
TEST_F(Chips, CardOfADeletedRunnerIsAssignedToNobody) {
    for (const bool isWholeTeam : {false, true}) {
        Open();
        View().FocusRow(0);
        const int team = View().FocusedValue("IdNr").toInt();
        TStaffelTables staffeln(*AktWK());
        if (isWholeTeam) {
            ASSERT_TRUE(staffeln.Teiln.Locate("IdNr", team));
            staffeln.DeleteStaffel();
        } else {
            ASSERT_TRUE(staffeln.TeilnSt.Locate("StIdNr", team));
            staffeln.TeilnSt.Delete();
        }
        Press(window, "F5");
        AnswerNextBox("OK");
        Read(11);
        EXPECT_THAT(ShownBoxes(), ElementsAre(Has("anderer Datensatz")));
        EXPECT_FALSE(ChipNrs().contains("11"));
        Read(11); // the user has read the message
        EXPECT_TRUE(ChipNrs().contains("11"));
        Close();
        wk.Set("TeilnSt", wk.Find("TeilnSt", "ChipNr", 11), {{"ChipNr", {}}});
    }
}

TEST_F(Chips, OfTwoCardsInQuickSuccessionTheLastCounts) {
    Open();
    Deliver(11);
    Read(12);
    EXPECT_EQ(ChipNrs(), "12, , , ");
}

// Runners insert a card again if they missed the beep. But runners on legs 1 and 3 may share a
// card.
TEST_F(Chips, ACardReadTwiceIsNotAssignedToTheNextRunner) {
    wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 3}, {"Maennlich", true}});
    Open();
    Read(11);
    AnswerNextBox("Enter");
    Read(11);
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("hat schon: N.N., 1  OLG Altdorf")));
    EXPECT_EQ(Stored("TeilnSt", "ChipNr", "StLNr"), "11, , , , ");
    EXPECT_FALSE(window->Geaendert());
    window->tvTeilnSt->FocusRow(2);
    Read(11);
    EXPECT_EQ(Stored("TeilnSt", "ChipNr", "StLNr"), "11, , 11, , ");
}

// A card belongs to two runners of a leg only if both are the same person.
TEST_F(Chips, ACardReadTwiceIsNotAssignedToAnotherRunnerOfTheLeg) {
    const int other =
        wk.Add("TeilnSt", {{"StIdNr", 1}, {"LNr", 101}, {"Xtra", true}, {"Maennlich", true}});
    Open();
    Read(11);
    AnswerNextBox("Enter");
    Read(11);
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("hat schon: N.N., 1  OLG Altdorf")));
    EXPECT_EQ(Stored("TeilnSt", "LNr;ChipNr", "StLNr"), "1 11, 2 , 101 , 1 , 2 ");
    Close();
    for (const int runner : {1, other}) {
        wk.Set("TeilnSt", runner, {{"Name", "Meier"}, {"Vorname", "Ida"}, {"ChipNr", {}}});
    }
    Open();
    for (int i = 0; i < 2; ++i) Read(12);
    EXPECT_EQ(Stored("TeilnSt", "LNr;ChipNr", "StLNr"), "1 12, 2 , 101 12, 1 , 2 ");
}

// The runner is still entered in another team, so two runners would start with the same card.
TEST_F(Chips, ARunnerEnteredInTwoTeamsIsReported) {
    for (const int team : {1, 2}) wk.Set("Teiln", team, {{"ClubNr", 1}});
    wk.Set("TeilnSt", 1, {{"Name", "Meier"}, {"Vorname", "Ida"}, {"ChipNr", 11}});
    Open();
    View().FocusRow(1);
    Settle();
    Type(*window->tvTeilnSt, "Name", "Meier", "Tab", "Ida");
    window->tvTeilnSt->CommitAndCloseEditor();
    AnswerNextBox("Ja");
    Type(*window->tvTeilnSt, "ChipNr", "11", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("hat schon: Ida Meier, 1  OLG Altdorf")));
    EXPECT_EQ(Stored("TeilnSt", "ChipNr", "StLNr"), "11, , 11, ");
}

// An assigned card moves the focus to the next runner. If the user is still typing a year of birth,
// the year would become the next runner's card number.
TEST_F(Chips, CardsAreNotAssignedWhileARunnerIsTyped) {
    Open();
    Press(window, "F8", "Meier", "Tab", "Ida", "Tab");
    Read(11);
    Press(window, "2014", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;Jgg;ChipNr").section(", ", 0, 1), "Meier 2014 , N.N.  ");
    Read(11);
    EXPECT_EQ(ChipNrs(), "11, , , ");
}

TEST_F(Chips, ACardIsAssignedWhenTheRunnersCardFieldHasTheFocus) {
    Open();
    const auto tabToChipNr = [&] {
        while (window->tvTeilnSt->FocusedColumn()->FieldName() != "ChipNr") Press(window, "Tab");
    };
    Press(window, "F8", "Meier", "Tab", "Ida", "Tab", "2014");
    tabToChipNr();
    Read(11);
    Press(window, "Huber", "Tab", "Eva", "Tab", "2015"); // without a pause
    tabToChipNr();
    Press(window, "3", "Home"); // is typing the card number
    Read(12);
    Press(window, "1", "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;Jgg;ChipNr").section(", ", 0, 1),
              "Meier 2014 11, Huber 2015 13");
}

// The user has clicked on a team's cell, or types an address.
TEST_F(Chips, CardsDoNotInterruptInputElsewhere) {
    Open();
    ClickAt(&View(), View().CellRect(View().RecordAt(1), View().Column("StBez")).center());
    Read(11);
    Press(window, "2", "Enter");
    EXPECT_EQ(Stored("Teiln", "StBez"), ", 2");
    Click(window->miAdresse);
    Click(FindPart(window, "fld_AdresseStrasse"));
    Press(window, "Weg 1");
    Read(11);
    Press(window, "2", "Enter");
    EXPECT_EQ(Stored("Adress", "Strasse"), "Weg 12");
    EXPECT_EQ(ChipNrs(), ", , , ");
}

TEST_F(Chips, AYearTypedAfterACardIsNotACardNumber) {
    wk.Set("TeilnSt", 2, {{"ChipNr", 12}});
    Open();
    Press(window, "F8");
    window->tvTeilnSt->FocusColumn(&window->tvTeilnSt->Column("Jgg"));
    Read(11);
    Press(window, "2013", "Enter");
    EXPECT_EQ(ChipNrs(), "11, 12, , ");
}

TEST_F(Chips, EachRunnerGetsTwoCardsIfBothColumnsAreVisible) {
    wk.Set("TeilnSt", 2, {{"ChipNr", 21}, {"ChipNrBck", 22}});
    Open();
    window->tvTeilnSt->Column("ChipNrBck").SetVisible(true);
    Read(11);
    EXPECT_EQ(FocusedRunner(), 1);
    Read(12);
    EXPECT_EQ(FocusedRunner(), 2);
    AnswerNextBox("OK");
    Read(13);
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("Vorhandene Chipnummern")));
    EXPECT_EQ(Stored("TeilnSt", "ChipNr;ChipNrBck"), "11 12, 21 22,  ,  ");
    EXPECT_FALSE(window->Geaendert());
}

TEST_F(Chips, RejectedReplacementKeepsTheOldNumberIfAnotherCardArrives) {
    wk.Set("TeilnSt", 1, {{"ChipNr", 5}, {"MietChip", true}});
    Open();
    InNextDialog([&](TZNForm* box) {
        Read(12);
        box->SetModalResult(mrNo);
    });
    Read(11);
    EXPECT_THAT(ShownBoxes(),
                ElementsAre("Die Chipnummer wird geaendert.\nN.N., 1  OLG Altdorf: 5 -> 11\n"
                            "Der neue Chip gilt nicht als gemietet."));
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("ChipNr"), 5);
    EXPECT_EQ(window->tvTeilnSt->FocusedValue("MietChip"), true);
    AnswerNextBox("Ja");
    Read(12);
    EXPECT_EQ(Stored("TeilnSt", "ChipNr;MietChip"), "12 False,  False,  False,  False");
}

TEST_F(Chips, ADazeCardLeftOnTheReaderCountsOnce) {
    wk.Daten().ChipSystem = TChipSystem::Daze;
    wk.Daten().WriteWKCfg(0);
    Open();
    for (const int chipNr : {11, 11, 12}) Read(chipNr);
    EXPECT_EQ(ChipNrs(), "11, 12, , ");
}

TEST_F(Chips, CardsAreIgnoredInTheViewOfClubs) {
    Open();
    GoTo(TQVMldTeilnehmerForm::vwClub);
    Read(11);
    EXPECT_EQ(ChipNrs(), ", , , ");
}

TEST_F(Chips, SearchFindsAllHoldersInTurn) {
    for (const int runner : {1, 2, 4}) wk.Set("TeilnSt", runner, {{"ChipNr", 7}});
    Open();
    for (const int runner : {2, 4}) {
        Search("7");
        EXPECT_EQ(FocusedRunner(), runner);
    }
    AnswerNextBox("OK");
    Search("7");
    EXPECT_THAT(ShownBoxes(), ElementsAre("Chip nicht gefunden"));
    Search("x");
    EXPECT_EQ(Marks(), QStringList{"Chip nicht gefunden"});
}

TEST_F(Chips, SearchStaysAtTheOnlyHolder) {
    wk.Set("TeilnSt", 3, {{"ChipNr", 7}});
    Open();
    for (int i = 0; i < 2; ++i) {
        Search("7");
        EXPECT_EQ(FocusedRunner(), 3);
        EXPECT_TRUE(window->TeilnStGrid->isAncestorOf(QApplication::focusWidget()));
    }
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
}

TEST_F(Chips, F12FindsTheNextRunnerWithoutACard) {
    wk.Set("TeilnSt", 3, {{"ChipNr", 7}});
    Open();
    for (const int runner : {1, 2, 4}) {
        Press(window, "F12");
        EXPECT_EQ(FocusedRunner(), runner);
    }
    AnswerNextBox("OK");
    Press(window, "F12");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("Kein weiterer")));
}

// Enter has already selected the next runner.
TEST_F(Chips, F12SkipsNoRunner) {
    Open();
    Press(window, "F12", "11", "Enter", "F12", "12", "Enter");
    EXPECT_EQ(ChipNrs(), "11, 12, , ");
}

TEST_F(Chips, F12SkipsVacantPlaces) {
    wk.Set("Teiln", 1, {{"ClubNr", 0}});
    Open();
    Press(window, "F12");
    EXPECT_EQ(FocusedRunner(), 3);
    Close();

    wk.Set("Teiln", 1, {{"ClubNr", 1}});
    wk.Set("Teiln", 2, {{"ClubNr", 0}});
    Open();
    AnswerNextBox("OK");
    Press(window, "F12", "F12", "F12");
    EXPECT_EQ(FocusedRunner(), 2);
}

// Another PC may have deleted the runners.
TEST_F(Chips, F12SkipsTeamsWithoutRunners) {
    for (const int runner : {1, 2}) wk.Set("TeilnSt", runner, {{"StIdNr", 9}});
    Open();
    Press(window, "F12");
    EXPECT_EQ(FocusedRunner(), 3);
}

TEST_F(Chips, ReaderWorksAgainAfterItWasUnplugged) {
    TSimStation reader;
    reader.Port.Unplug();
    Open();
    AnswerNextBox("OK");
    Click(window->CSLed);
    EXPECT_THAT(ShownBoxes(), ElementsAre("Kein Chip-Geraet angeschlossen"));

    reader.Port.Plug();
    ASSERT_TRUE(Eventually([&] { return window->fld_CSDevice->count() == 1; }));
    Click(window->CSLed);
    reader.Insert(SimCard("8123456"));
    ASSERT_TRUE(Eventually([&] { return reader.Confirmed == 1; }));

    AnswerNextBox("OK");
    reader.Port.Unplug();
    ASSERT_TRUE(Eventually([&] { return window->fld_CSDevice->count() == 0; }));
    EXPECT_EQ(window->CSLed->LedStatus(), ChipLSClosed);
    reader.Port.Plug();
    ASSERT_TRUE(Eventually([&] { return window->CSLed->LedStatus() == ChipLSReady; }));
    reader.Insert(SimCard("8123457"));
    ASSERT_TRUE(Eventually([&] { return reader.Confirmed == 2; }));
    EXPECT_EQ(ChipNrs(), "8123456, 8123457, , ");

    AnswerNextBox("OK");
    reader.Port.Unplug();
    reader.Port.Plug(); // loose contact
    ASSERT_TRUE(Eventually([&] { return window->CSLed->LedStatus() == ChipLSClosed; }));
    ASSERT_TRUE(Eventually([&] { return window->CSLed->LedStatus() == ChipLSReady; }));

    Close();
    Open();
    EXPECT_EQ(window->stf_Hint->Caption(), "Das Lesegeraet ist aus.");
    Click(window->CSLed);
    EXPECT_EQ(window->stf_Hint->Caption(), "<F8>: Staffeln<->Laeufer");
}

} // namespace
