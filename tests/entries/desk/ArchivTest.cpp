#include "Desk.h"
#include "data/schema/ArchivTables.h"

namespace {

class Archive : public Desk {
protected:
    const QString Verz = QFileInfo(wk.Verz()).path() + "/Archiv";

    Archive() {
        CreateNeuesArchiv(Verz);
        Add("ArClub", {{"ClubNr", 1}, {"Ort", "Altdorf"}, {"Abk", "OLG"}});
        Add("ArClub", {{"ClubNr", 7}, {"Ort", "Bern"}, {"Abk", "OLG"}});
        Add("ArClub", {{"ClubNr", 8}, {"Ort", "Cham"}});
        Add("ArAdress", {{"IdNr", 5}, {"Ort", "Flüelen"}});
        AddRunner(1, "Zeller", 1, {{"ChipNr", 11}, {"AdressIdNr", 5}});
        AddRunner(2, "Moser", 7);
        AddRunner(3, "Huber", 8, {{"ChipNr", 33}, {"MietChip", true}});
        TQVAppCfg& cfg = AppCfg();
        cfg.LAstArchivVerz = Verz;
        cfg.MldQuickEnter = cfg.UseArchivClubNr = cfg.SetArchivGemietet = true;
        cfg.MldAutoArchiv = false;
    }
    void Add(const char* name, const Competition::TValues& values) {
        TKarteiTable table(Verz, name);
        table.Open();
        table.Append();
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
        table.Post();
    }
    void AddRunner(int idNr, const QString& name, int clubNr, Competition::TValues values = {}) {
        values.insert(values.end(),
                      {{"IdNr", idNr}, {"Name", name}, {"ClubNr", clubNr}, {"Maennlich", false}});
        Add("ArTeiln", values);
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

TEST_F(Archive, RunnersAreTakenByKeyboardInBothModes) {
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

TEST_F(Archive, NextNameIsTypedStraightIntoTheGrid) {
    for (const bool quick : {false, true}) {
        for (const int runner : {1, 2}) wk.Set("TeilnSt", runner, {{"Name", "N.N."}});
        OpenArchive(quick);
        Search("ze", "Enter", "mo", "Enter");
        EXPECT_EQ(Stored("TeilnSt", "Name"), "Zeller, Moser, N.N., N.N.") << quick;
        Close();
    }
}

TEST_F(Archive, CancelledRunnerKeepsHisAddress) {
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

TEST_F(Archive, ClubFilterFollowsTheTeam) {
    OpenArchive();
    window->fld_ArchivFilterClub->click();
    EXPECT_EQ(Grid().RowCount(), 1);
    EXPECT_EQ(NameAt(0), "Zeller");
    View().FocusRow(1); // Bern has another number in the archive
    EXPECT_EQ(Grid().RowCount(), 0);
    window->fld_UseArchivClubNr->click();
    EXPECT_EQ(NameAt(0), "Moser");
    window->fld_ArchivFilterClub->click();
    EXPECT_EQ(Grid().RowCount(), 3);
}

TEST_F(Archive, OnlyANewClubIsInserted) {
    OpenArchive();
    for (const auto& [name, box] : {std::pair{"ze", "bereits"}, {"mo", "unterscheidet sich"}}) {
        Search(name);
        AnswerNextBox("OK");
        Click(window->Archiv->miArchivClub);
        EXPECT_THAT(ShownBoxes(), ElementsAre(Has(box)));
    }
    Search("hu", "Ctrl+Enter");
    EXPECT_EQ(Stored("Club", "ClubNr;Ort"), "1 Altdorf, 2 Bern, 8 Cham");

    GoTo(TQVMldTeilnehmerForm::vwClub);
    Press(window, "Ins");
    EXPECT_EQ(View().FocusedValue("ClubNr"), 90001);
    Press(window, "Esc");
}

TEST_F(Archive, RentalChipIsAskedFor) {
    OpenArchive();
    AnswerNextBox("Ja");
    Type(*window->tvTeilnSt, "ChipNr", "33", "Enter");
    EXPECT_EQ(wk.Value("TeilnSt", 1, "MietChip"), true);
}

TEST_F(Archive, QuickModeFindsAnyRowWithoutReadingAll) {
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

TEST_F(Archive, MissingOneIsForgotten) {
    AppCfg().LAstArchivVerz = Verz + "2";
    AnswerNextBox("OK");
    Open();
    EXPECT_EQ(AppCfg().LAstArchivVerz, "");
    EXPECT_EQ(window->spWorkBottom->Caption(), "- Kein Archiv ausgewaehlt -");
    EXPECT_TRUE(window->Archiv->mnArchiv->isHidden());
}

} // namespace
