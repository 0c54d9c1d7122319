/*
 * Tests the runners' view of the archive's window with its panels for address and club. A runner's
 * row and the panels are saved together: addresses and clubs are created, changed or deleted along
 * with him, and if one part is refused, none of them may be stored. Some tests start a second
 * process that holds a record in edit, as another PC would. The last two tests cover closing the
 * window and opening it on an archive that is damaged or missing.
 */
#include "ArchiveWindow.h"
#include "base/Abort.h"
#include "data/competition/DatenVerz.h"
#include "platform/files/Files.h"
#include "support/engine/SecondProcess.h"

namespace {

// Another PC edits the first record of a table.
const TPeerAction editFirst("editFirst", [](const TPeerArguments& arguments) {
    // Static, so that the table stays in edit after the function has returned. The record is
    // locked until the process ends, and the returned text tells the test that the lock is in
    // place.
    static TKarteiEngine engine;
    static TKarteiTable table(QString::fromStdString(arguments[0]),
                              QString::fromStdString(arguments[1]));
    InitDBEngine();
    table.Open();
    table.Edit();
    return "locked";
});

class Runners : public ArchiveWindow {
protected:
    // Abt is runner 1 and has a club, a class and address 1, which has a street but no name.
    // Zeller is runner 2 and has none of these.
    Runners() {
        archiv.AddKat("H21");
        archiv.AddKat("D21");
        archiv.AddClub("Altdorf", "OLG");
        archiv.AddClub("Bern");
        archiv.AddRunner("Abt", "Kim",
                         {{"ClubNr", 1},
                          {"KatNr", 2},
                          {"Maennlich", false},
                          {"AdressIdNr", archiv.Add("ArAdress", {{"Strasse", "Gasse 1"}})}});
        archiv.AddRunner("Zeller", "Toni");
    }
    QString Addresses() const { return archiv.Stored("ArAdress", "IdNr;Name;Strasse"); }
    QString Clubs() const { return archiv.Stored("ArClub", "ClubNr;Ort"); }
};

TEST_F(Runners, NewRunnerCopiesClassClubAndSexOfThePreviousOne) {
    Open();
    Press(window, "Ins", "Tab", "4711", "Tab", "Moser", "Tab", "Eva", "Tab", "1990", "Enter",
          "Esc");
    EXPECT_EQ(archiv.Value("ArTeiln", 3, "Maennlich"), false);
    // The last two numbers, class 2 and club 1, were not typed but come from Abt.
    EXPECT_THAT(archiv.Stored("ArTeiln", "IdNr;ChipNr;Name;Vorname;Jgg;KatNr;ClubNr"),
                Has("3 4711 Moser Eva 1990 2 1"));
    ReOpen();
    // The rows are in order of name, so Moser, though added last, follows Abt.
    Press(window, "Down");
    EXPECT_EQ(Shown("Name") + ' ' + Shown("ClubNr"), "Moser Altdorf, OLG");
}

TEST_F(Runners, InvalidRunnersAreNotSaved) {
    // A club that does not exist, as the window itself would not store it.
    archiv.Set("ArTeiln", 2, {{"ClubNr", 9}});
    Open();
    ExpectRefused("ArTeiln", "IdNr;Name;Jgg",
                  {{1, "Name", "Del", "Eingabe fehlt"},
                   {1, "Jgg", "1899", "Jahrgang unzulaessig"},
                   {1, "Jgg", "2101", "Jahrgang unzulaessig"}});
    // The limits themselves are valid: 1900 and 2100 are saved, while 1899 and 2101 are refused
    // above. The year may also be empty.
    for (const char* year : {"1900", "2100", "Del"}) {
        Type("Jgg", year, "Enter");
        EXPECT_FALSE(window->Geaendert()) << year;
    }
    FocusOn("IdNr", 2);
    // Only the name is changed, but the whole runner is checked. The focus goes to the column at
    // fault, not to the one just typed in.
    Type("Name", "Meier", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Verein unbekannt"));
    EXPECT_EQ(Focused(), "ClubNr");
}

TEST_F(Runners, AddressIsCreatedChangedAndClearedWithKeys) {
    Open();
    Press(window, "F8");
    // Entering the panel is not yet a change. If it were, every look at an address would ask for
    // saving.
    EXPECT_FALSE(window->Geaendert());
    Press(window, "Weg 2", "Enter", "F8", "Down", "F8", "Platz 3", "Enter");
    // An address without a name gets the runner's name when it is saved.
    EXPECT_EQ(Addresses(), "1 Abt Weg 2, 2 Zeller Platz 3");
    EXPECT_THAT(Shown("AdressIdNr"), Has("Platz 3"));
    Press(window, "Ctrl+A", "Del", "Enter");
    EXPECT_EQ(Addresses(), "1 Abt Weg 2");
    // With its only text gone, the address of Zeller is deleted, and his link must be cleared with
    // it.
    EXPECT_EQ(archiv.Stored("ArTeiln", "AdressIdNr"), "1, ");
}

TEST_F(Runners, MissingAddressIsCreatedAgain) {
    // The link leads to no address, and typing in the panel must still work.
    archiv.Set("ArTeiln", 1, {{"AdressIdNr", 7}});
    Open();
    Press(window, "F8", "Weg 2", "Enter");
    EXPECT_THAT(Shown("AdressIdNr"), Has("Weg 2"));
}

TEST_F(Runners, ClearedAddressIsKeptIfTheRunnerIsInvalid) {
    archiv.Set("ArTeiln", 1, {{"ClubNr", 9}});
    Open();
    // Clearing would delete the address. As the runner cannot be saved, the deletion must not
    // happen either, and Esc brings the street back into the panel.
    Press(window, "F8", "Del", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Verein unbekannt"));
    Press(window, "Esc");
    EXPECT_EQ(Addresses(), "1  Gasse 1");
    EXPECT_EQ(archiv.Value("ArTeiln", 1, "AdressIdNr"), 1);
    EXPECT_EQ(Edit("fld_AdresseStrasse")->text(), "Gasse 1");
}

TEST_F(Runners, NothingIsStoredWhileAnotherPCEditsTheAddress) {
    TSecondProcess peer;
    // The lock must be in place before the window saves. Only the address is locked, yet the valid
    // change to the club must not be stored either.
    ASSERT_EQ(peer.Call("editFirst", {archiv.Verz.toStdString(), "ArAdress"}), "locked");
    Open();
    Click(window->miClubEdit);
    TypeIn("fld_ClubOrt", "Uri");
    Click(window->miAdresse);
    AnswerNextBox("Esc");
    TypeIn("fld_AdresseStrasse", "Weg 2", "Enter");
    EXPECT_EQ(Clubs(), "1 Altdorf, 2 Bern");
    EXPECT_EQ(Addresses(), "1  Gasse 1");
}

TEST_F(Runners, ClubIsChangedAndCreatedInItsPanel) {
    Open();
    Click(window->miClubEdit);
    // Without its abbreviation and with the place Bern, club 1 would have the same name as club 2.
    TypeIn("fld_ClubAbk", "Del", "Tab", "Bern", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Verein schon vorhanden"));
    Press(window, "Ctrl+A", "Uri", "Enter");
    EXPECT_EQ(Shown("ClubNr"), "Uri");

    Type("ClubNr", "Be", "Tab");
    // The row completes "Be" to Bern, and the panel follows before anything is saved.
    EXPECT_EQ(Edit("fld_ClubOrt")->text(), "Bern");
    Press(window, "Esc", "Down");
    // Zeller has no club that could be changed, and typing alone must not create one. A new club
    // needs the button.
    TypeIn("fld_ClubOrt", "Cham", "Enter"); // has no club yet
    EXPECT_THAT(Marks(), ElementsAre("Verein unbekannt"));
    EXPECT_EQ(Focused(), "ClubNr");
    Press(window, "Esc");
    EXPECT_EQ(Clubs(), "1 Uri, 2 Bern");

    Click(window->spClub->btn_NeuerClub);
    TypeIn("fld_ClubClubNr", "2", "Enter");
    EXPECT_THAT(Marks(), ElementsAre("Club-Nr. schon vorhanden"));
    Press(window, "Ctrl+A", "3");
    Click(window->miPost);
    // The new club was given a number but no place, so it gets a name made from the number.
    EXPECT_EQ(Clubs(), "1 Uri, 2 Bern, 3 Verein 3");
    EXPECT_EQ(Shown("ClubNr"), "Verein 3");
    // After saving, the focus is back in the row, whose editor must already show the new club.
    const auto* editor = dynamic_cast<const TZNCustomEdit*>(window->focusWidget());
    ASSERT_TRUE(editor && window->WorkGrid->isAncestorOf(editor));
    EXPECT_EQ(editor->text(), "Verein 3");
    GoTo(Form::vwClub);
    EXPECT_EQ(Shown("Ort"), "Verein 3");
    EXPECT_TRUE(window->spClub->isHidden());
}

TEST_F(Runners, RunnerIsDeletedWithHisAddressUnlessAnotherPCHasChangedHim) {
    archiv.AddRunner("Moser");
    Open();
    {
        TSecondProcess peer;
        ASSERT_EQ(peer.Call("editFirst", {archiv.Verz.toStdString(), "ArTeiln"}), "locked");
        Delete({"Ja", "Enter"});
    }
    archiv.Set("ArTeiln", 1, {{"ChipNr", 5}});
    // The record is free again but differs from what the window has read. Deleting it now would
    // discard a change that the user has not seen.
    Delete({"Ja", "Enter"}); // another PC has changed him
    EXPECT_EQ(archiv.Count("ArTeiln"), 3);
    EXPECT_EQ(Addresses(), "1  Gasse 1");

    // This time the window knows the present record, and one "Ja" is enough.
    Delete();
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Zeller, Moser");
    EXPECT_EQ(Addresses(), "");
    EXPECT_EQ(Shown("Name"), "Moser");
}

TEST_F(Runners, NameAndDateOfTheArchiveAreStoredWhenItCloses) {
    Open();
    window->spWorkLeft->SetIsOpen(true);
    Settle();
    TypeIn("fld_WKBez", "Del");
    window->spWorkLeft->SetIsOpen(false);
    AnswerNextBox("OK");
    EXPECT_FALSE(window->close());
    // The refused closing puts the focus back into the name, although its panel had been closed,
    // so the text goes there without a click.
    Press(window, "Uri");
    window->fld_nzDatum->SetDate({2025, 3, 1});
    Close();
    TArchivDaten stored;
    stored.Create(archiv.Verz);
    EXPECT_EQ(stored.Bez, "Uri");
    EXPECT_EQ(stored.NzDatum.date(), QDate(2025, 3, 1));
    EXPECT_FALSE(HasOpenTables(archiv.Verz));
}

TEST_F(Runners, MissingArchiveIsForgottenButADamagedOneIsNot) {
    CloseAllTables();
    ReplaceFile(PathAsOnDisk(archiv.Verz + "/ArKat.idx"), QByteArray(5000, 'x'));
    // The damaged archive comes first and stays selected, so that it can be repaired. The second
    // folder does not exist, and the setting is emptied. Both times the window does not open.
    for (const QString& verz : {archiv.Verz, archiv.Verz + "2"}) {
        AppCfg().LastArchivVerz = verz;
        AnswerNextBox("OK");
        EXPECT_THROW(Open(), EAbort);
        EXPECT_EQ(AppCfg().LastArchivVerz, verz == archiv.Verz ? verz : "");
    }
}

} // namespace
