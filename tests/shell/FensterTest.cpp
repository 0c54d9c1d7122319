#include "MainWindow.h"

namespace {

class Fenster : public MainWindowTest {
protected:
    Fenster() {
        Register<TSampleForm>("TQVMldTeilnehmerForm");
        Register<TSampleReportForm>("TQVRptErgKategorienForm");
    }
    void AddFavorit(const char* entry) { Main->Fenster->AddFavorit(Main->MenuItem(entry)); }
    QStringList Favoriten() const { return Lines(Main->Fenster->fld_Favoriten); }
    bool ShowsOpen(int favorit) const {
        return !LineAt(Main->Fenster->fld_Favoriten, favorit)->btnClose->isHidden();
    }
};

} // namespace

TEST_F(Fenster, FavouriteShowsWhetherItsWindowIsOpen) {
    Start();
    Choose("miRptErgKatVorl");
    Choose("miRptErgKatVorl");
    TZNFensterMenuItem* const line = LineAt(Main->Fenster->fld_OpenReports, 0);
    Click(line->btnFav);
    EXPECT_EQ(Favoriten(), QStringList("Kategorien"));
    EXPECT_TRUE(ShowsOpen(0));
    Choose("miMldTeilnehmer");
    Main->ChangeFensterItemStatus(Main->FindOpenForms()[1], IFensterListe::faReport, true);
    Picture(Main->Fenster, "list-of-windows");
    Click(line->btnClose);
    EXPECT_TRUE(ShowsOpen(0)); // the other window is still open
    Click(Main->Fenster->miCloseReportForms);
    EXPECT_EQ(OpenWindows(), "Staffeln");
    EXPECT_FALSE(ShowsOpen(0));

    Click(LineAt(Main->Fenster->fld_Favoriten, 0)->btnForm);
    EXPECT_EQ(OpenWindows(), "Staffeln, Bericht 5500001");
    Click(LineAt(Main->Fenster->fld_Favoriten, 0)->btnFav);
    EXPECT_EQ(Favoriten(), QStringList());
}

TEST_F(Fenster, HasUpToTenFavouritesWithoutDuplicates) {
    Start();
    const int beeps = BeepCount();
    AddFavorit("miMldTeilnehmer");
    AddFavorit("miMldTeilnehmer");
    EXPECT_EQ(BeepCount(), beeps + 1);
    for (const char* entry :
         {"miMldImport", "miBahnBahnen", "miBahnKategorien", "miStlNotstart", "miStlNeustart",
          "miRptZielChips", "miZielChipsLesen", "miSpSpeaker", "miSpPrewarn"}) {
        AddFavorit(entry);
    }
    EXPECT_EQ(Favoriten().size(), 10);
    AnswerNextBox("OK");
    AddFavorit("miRptErgKatVorl");
    EXPECT_EQ(Favoriten().size(), 10);
}

// Without a competition the favourites are visible, but disabled.
TEST_F(Fenster, FavouritesAreRestored) {
    Start();
    AddFavorit("miRptErgKatVorl");
    AddFavorit("miMldTeilnehmer");
    ASSERT_TRUE(Main->Close());
    FreeForm(Main);
    {
        IniFile ini(AppCfg().GetIniDateiName());
        EXPECT_EQ(ini.ReadString("Favourites", "1"),
                  "miMldTeilnehmer;Meldungen;Meldungen bearbeiten");
        ini.WriteString("Favourites", "2", "miGone;Gone;");
        ini.WriteString("Favourites", "3", "miMldTeilnehmer"); // a duplicate
        ini.Save();
    }
    AppCfg().LastWKVerz.clear();
    Start();
    EXPECT_EQ(Favoriten(), QStringList({"Kategorien", "Meldungen"}));
    EXPECT_FALSE(LineAt(Main->Fenster->fld_Favoriten, 0)->isEnabled());
}

TEST_F(Fenster, ClosesWithTheProgramOnly) {
    Start();
    EXPECT_FALSE(Main->Fenster->close());
    EXPECT_TRUE(Main->Fenster->isVisible());
}
