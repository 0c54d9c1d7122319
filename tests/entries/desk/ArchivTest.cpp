#include "Desk.h"
#include "support/archive/Archive.h"

namespace {

class DeskArchive : public Desk {
protected:
    const Archive archiv{wk};

    DeskArchive() {
        archiv.AddClub("Altdorf", "OLG");
        archiv.AddClub("Bern", "OLG", {{"ClubNr", 7}});
        archiv.AddClub("Cham");
        archiv.Add("ArAdress", {{"IdNr", 5}, {"Ort", "Flüelen"}});
        AddRunner(1, "Zeller", 1, {{"ChipNr", 11}, {"AdressIdNr", 5}});
        AddRunner(2, "Moser", 7);
        AddRunner(3, "Huber", 8, {{"ChipNr", 33}, {"MietChip", true}});
        TQVAppCfg& cfg = AppCfg();
        cfg.MldQuickEnter = cfg.UseArchivClubNr = true;
        cfg.MldAutoArchiv = false;
        Tick("SetRented");
    }
    void AddRunner(int idNr, const QString& name, int clubNr, Competition::TValues values = {}) {
        values.insert(values.end(),
                      {{"IdNr", idNr}, {"Name", name}, {"ClubNr", clubNr}, {"Maennlich", false}});
        archiv.Add("ArTeiln", values);
    }
    void OpenArchive(bool quick = false) {
        Open();
        window->spWorkBottom->SetIsOpen(true);
        Settle();
        if (quick) {
            window->fld_ArchivQuickLoad->click();
            AnswerNextBox("Nein"); // it is too small for that
        }
        Click(window->Archiv->miArchivOeffnen);
        ShownBoxes();
    }
    template <class... Keys>
    void Search(const Keys&... keys) {
        Click(window->Archiv->fld_ArchivSuchen);
        Press(window, "Ctrl+A", keys...);
    }
    TZNGridView& Grid() const { return *window->Archiv->tvArchiv; }
    QString NameAt(int row) const { return Grid().Value(Grid().RecordAt(row), "Name").toString(); }
};

TEST_F(DeskArchive, RunnersCanBeAddedWithKeysInBothModes) {
    wk.Set("TeilnSt", 1, {{"AdressIdNr", wk.Add("Adress", {{"Ort", "Alt"}})}});
    OpenArchive();
    Picture(window, "archive");
    Search("ze", "Enter");
    EXPECT_TRUE(Grid().isAncestorOf(QApplication::focusWidget()) || Grid().hasFocus());
    window->fld_ArchivQuickLoad->click();
    Search("mo", "Enter");
    EXPECT_THAT(Stored("TeilnSt", "Name;ChipNr;ArchivIdNr").toStdString(),
                testing::StartsWith("Zeller 11 1, Moser  2, N.N."));
    EXPECT_EQ(wk.Value("TeilnSt", 1, "MietChip"), false);
    EXPECT_EQ(wk.Value("TeilnSt", 2, "MietChip"), true);
    EXPECT_EQ(Stored("Adress", "Ort;Name"), "Flüelen Zeller");
    EXPECT_EQ(wk.Value("Adress", wk.Value("TeilnSt", 1, "AdressIdNr").toInt(), "Ort"), "Flüelen");

    AnswerNextBox("Nein");
    Search("hu", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("ueberschrieben")));
    EXPECT_FALSE(window->Geaendert());
}

// An additional Enter would add the runner to another leg.
TEST_F(DeskArchive, AddingARunnerToASecondLegNeedsAnAnswer) {
    OpenArchive();
    AnswerNextBox("Enter");
    Search("ze", "Enter", "Enter");
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("Zeller laeuft in dieser Staffel schon Strecke 1.")));
    EXPECT_EQ(Stored("TeilnSt", "Name;ChipNr"), "Zeller 11, N.N. , N.N. , N.N. ");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(Stored("TeilnSt", "Name;ChipNr"), "Zeller 11, Zeller 11, N.N. , N.N. ");
}

TEST_F(DeskArchive, AnUnknownNameAddsNobody) {
    AddRunner(4, "Lärchner", 1);
    AddRunner(5, "Sørensen", 1);
    for (const bool quick : {false, true}) {
        SCOPED_TRACE(quick);
        OpenArchive(quick);
        Press(window, "Enter"); // nothing is typed yet
        for (const char* name : {"Huberhofer", "Zz", "H uber"}) {
            Search(name, "Enter", "Ctrl+Enter");
            EXPECT_EQ(Marks(), QStringList("Keine Teilnehmer gefunden. "
                                           "Gesucht wird in der Spalte Nachname."))
                << name;
        }
        Search("ze", "Enter", "Huberhofer", "Enter"); // the second name is typed in the list
        EXPECT_EQ(Stored("TeilnSt", "Name"), "Zeller, N.N., N.N., N.N.");
        EXPECT_EQ(wk.Count("Club"), 2);
        if (quick) Search("Larchner ", "Enter");
        EXPECT_EQ(wk.Value("TeilnSt", 2, "Name"), quick ? "Lärchner" : "N.N.");
        if (quick) {
            AnswerNextBox("Ja"); // replaces Lärchner
            Search("Sorensen", "Enter");
            EXPECT_EQ(wk.Value("TeilnSt", 2, "Name"), "Sørensen");
        }
        Close();
        wk.Set("TeilnSt", 1, {{"Name", "N.N."}});
    }
}

// An import into the archive changes the ids of runners.
TEST_F(DeskArchive, RunnersOfTheTeamAreRecognisedByName) {
    archiv.Set("ArTeiln", 2, {{"Vorname", "Kim"}});
    wk.Set("TeilnSt", 2, {{"Name", "moser"}, {"Vorname", "Kim"}, {"ArchivIdNr", 1}});
    OpenArchive();
    AnswerNextBox("Nein");
    Search("mo", "Enter");
    EXPECT_THAT(ShownBoxes(),
                ElementsAre(Has("Kim Moser laeuft in dieser Staffel schon Strecke 2")));
    Search("ze", "Enter");
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
    EXPECT_EQ(wk.Value("TeilnSt", 1, "Name"), "Zeller");
}

// A runner whose name has changed keeps his id, and an address that only the competition has.
TEST_F(DeskArchive, AddingARunnerAgainKeepsHisData) {
    archiv.Set("ArTeiln", 2, {{"Vorname", "Kim"}, {"DBIdNr", "77"}});
    const int adresse = wk.Add("Adress", {{"Ort", "Luzern"}});
    const auto storedRunner = [&] {
        return wk.Value("TeilnSt", 1, "Name").toString() + ' ' +
               wk.Value("TeilnSt", 1, "DBIdNr").toString() + ' ' + Stored("Adress", "Ort");
    };
    for (const auto& [name, vorname, left] : {std::tuple("Moser", "Kim", "Moser 77 Luzern"),
                                              {"Ott", "Kim", "Moser 77 Luzern"},
                                              {"Ott", "Eva", "Moser 77 "}}) {
        wk.Set("TeilnSt", 1,
               {{"Name", name}, {"Vorname", vorname}, {"DBIdNr", "77"}, {"AdressIdNr", adresse}});
        OpenArchive();
        AnswerNextBox("Ja");
        Search("mo", "Enter");
        EXPECT_EQ(storedRunner(), left) << name << ' ' << vorname;
        Close();
    }
}

// The user replaces Ott by Moser from the archive, presses Escape, and then types the name Moser.
// The typed runner mustn't get Ott's id.
TEST_F(DeskArchive, ATypedRunnerGetsNoIdOfTheFormerOne) {
    AppCfg().MldQuickEnter = false;
    wk.Set("TeilnSt", 1, {{"Name", "Ott"}, {"DBIdNr", "77"}});
    OpenArchive();
    AnswerNextBox("Ja");
    Search("mo", "Enter");
    Press(window, "Esc");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "Name"), "Ott");
    Type(*window->tvTeilnSt, "Name", "Moser", "Enter");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "Name"), "Moser");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "DBIdNr").toString(), "");
}

TEST_F(DeskArchive, TheNextNameCanBeTypedInTheList) {
    for (const bool quick : {false, true}) {
        for (const int runner : {1, 2}) wk.Set("TeilnSt", runner, {{"Name", "N.N."}});
        OpenArchive(quick);
        Search("ze", "Enter", "mo", "Enter");
        EXPECT_EQ(Stored("TeilnSt", "Name"), "Zeller, Moser, N.N., N.N.") << quick;
        Close();
    }
}

// Runners from the archive take vacant start places that already have cards.
TEST_F(DeskArchive, RentedAndReadCardsAreKept) {
    wk.Set("TeilnSt", 1, {{"Name", "N.N."}, {"ChipNr", 900}, {"MietChip", true}});
    wk.Set("TeilnSt", 2, {{"Name", "N.N."}, {"ChipNr", 12}});
    wk.Add("Chip", {{"IdNr", 2}, {"TbNr", 1}, {"ChipNr", 12}, {"ChipCnt", 1}});
    OpenArchive();
    Search("ze", "Enter", "mo", "Enter");
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
    EXPECT_THAT(Stored("TeilnSt", "Name;ChipNr").toStdString(),
                testing::StartsWith("Zeller 900, Moser 12, "));
    EXPECT_EQ(wk.Value("TeilnSt", 1, "MietChip"), true);
}

TEST_F(DeskArchive, CancelledRunnerKeepsHisAddress) {
    AppCfg().MldQuickEnter = false;
    wk.Set("TeilnSt", 1, {{"AdressIdNr", wk.Add("Adress", {{"Ort", "Alt"}})}});
    OpenArchive();
    Click(window->miAdresse);
    Search("ze", "Enter");
    EXPECT_EQ(FindPart<TZNCustomEdit>(window, "fld_AdresseOrt")->text(), "Flüelen");
    Press(window, "Esc");
    Type(*window->tvTeilnSt, "Name", "Meier", "Enter");
    EXPECT_EQ(Stored("Adress", "Ort"), "Alt");

    AnswerNextBox("Ja");
    Search("ze", "Enter", "Enter");
    EXPECT_EQ(Stored("Adress", "Ort"), "Flüelen");
}

TEST_F(DeskArchive, ClubFilterShowsTheTeamsClub) {
    archiv.AddClub("Dorf", "", {{"ClubNr", 2}}); // Bern has this number in the competition
    AddRunner(4, "Kuster", 2);
    OpenArchive();
    window->fld_ArchivFilterClub->click();
    EXPECT_EQ(Grid().RowCount(), 1);
    EXPECT_EQ(NameAt(0), "Zeller");
    View().FocusRow(1);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Grid().RowCount(), 1);
        EXPECT_EQ(NameAt(0), "Moser");
        window->fld_UseArchivClubNr->click();
    }
    window->fld_ArchivFilterClub->click();
    EXPECT_EQ(Grid().RowCount(), 4);
}

TEST_F(DeskArchive, OnlyNewClubsAreAdded) {
    archiv.AddClub("Dorf", "", {{"ClubNr", 2}}); // Bern has this number in the competition
    AddRunner(4, "Kuster", 2);
    OpenArchive();
    for (const auto& [name, box] : {std::pair{"ze", "bereits im Wettkampf"},
                                    {"mo", "unterscheidet sich"},
                                    {"ku", "Ohne die Option \"Club-Nr. vom Archiv\""}}) {
        Search(name);
        AnswerNextBox("OK");
        Click(window->Archiv->miArchivClub);
        EXPECT_THAT(ShownBoxes(), ElementsAre(Has(box)));
    }
    window->fld_UseArchivClubNr->click();
    Click(window->Archiv->miArchivClub);
    window->fld_UseArchivClubNr->click();
    Search("hu", "Ctrl+Enter");
    EXPECT_EQ(Stored("Club", "ClubNr;Ort"), "1 Altdorf, 2 Bern, 3 Dorf, 8 Cham");

    GoTo(TQVMldTeilnehmerForm::vwClub);
    Press(window, "Ins");
    EXPECT_EQ(View().FocusedValue("ClubNr"), 90001);
    Press(window, "Esc");
}

TEST_F(DeskArchive, RentedCardNeedsAnAnswer) {
    Tick("SetRented", false);
    OpenArchive();
    AnswerNextBox("Ja");
    Type(*window->tvTeilnSt, "ChipNr", "33", "Enter");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "MietChip"), true);
}

TEST_F(DeskArchive, QuickModeFindsRowsWithoutReadingAll) {
    for (int i = 100; i < 400; ++i) AddRunner(i, "Läufer" + QString::number(499 - i), 1);
    OpenArchive(true);
    ASSERT_EQ(Grid().RowCount(), 303);
    Search("Läufer250");
    EXPECT_EQ(Grid().FocusedRow(), 151);
    for (const int row : {300, 1, 200, 150}) {
        EXPECT_EQ(NameAt(row), "Läufer" + QString::number(row + 99));
    }
    AddRunner(500, "Abt", 1); // on another PC
    Press(window, "F5");
    EXPECT_EQ(NameAt(0), "Abt");
    EXPECT_EQ(Grid().FocusedRow(), 152);
}

TEST_F(DeskArchive, MissingArchiveIsForgotten) {
    AppCfg().LastArchivVerz = archiv.Verz + "2";
    AnswerNextBox("OK");
    Open();
    EXPECT_EQ(AppCfg().LastArchivVerz, "");
    EXPECT_EQ(window->spWorkBottom->Caption(), "- Kein Archiv ausgewaehlt -");
    EXPECT_TRUE(window->Archiv->mnArchiv->isHidden());
}

} // namespace
