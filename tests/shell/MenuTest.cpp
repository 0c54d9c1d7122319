#include "MainWindow.h"
#include "framework/controls/ZNCheckControls.h"

namespace {

class MainMenu : public MainWindowTest {
protected:
    bool IsEnabled(const char* entry) const { return Main->MenuItem(entry)->isEnabled(); }
    bool IsShown(const char* entry) const { return !Main->MenuItem(entry)->isHidden(); }
    void SetChipSystem(TChipSystem chipSystem) {
        AktWK()->ChipSystem = chipSystem;
        Main->SetMenuState();
    }
};

// A window that closes as soon as it is shown.
class TShortForm : public TSampleForm {
public:
    explicit TShortForm(QWidget* owner) : TSampleForm(owner) {}

protected:
    void ShowEvent(QShowEvent* e) override {
        TSampleForm::ShowEvent(e);
        PostCall(this, [this] { close(); });
    }
};

} // namespace

// Users' settings files contain these names.
TEST_F(MainMenu, EntriesHaveUniqueNamesAndPictures) {
    QSet<QString> names;
    std::vector<TMenu> menus = MainMenus();
    menus.insert(menus.end(), {CfgMenu(), HilfeMenu()});
    for (const TMenu& menu : menus) {
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                for (const TMenuEntry& entry : group.Entries) {
                    EXPECT_FALSE(names.contains(entry.Name)) << entry.Name;
                    names += entry.Name;
                    EXPECT_TRUE((ImageModul().*menu.Images).HasImage(entry.Image)) << entry.Name;
                }
            }
        }
    }
    EXPECT_GT(names.size(), 150);
}

TEST_F(MainMenu, EntriesDependOnWhatIsOpen) {
    AppCfg().LastWKVerz.clear();
    Start();
    const char* const always[]{"miWK", "miWKAuswaehlen", "miArchivNeu", "miExtras", "miCfg"};
    const char* const withWK[]{"miMld", "miErg", "miWeb", "miWKSichern", "miImportClubs"};
    const char* const withArchiv[]{"miArchivBearbeiten", "miRptArchivClubs"};
    const auto check = [&](bool wk, bool archiv) {
        for (const char* entry : always) EXPECT_TRUE(IsEnabled(entry)) << entry;
        for (const char* entry : withWK) EXPECT_EQ(IsEnabled(entry), wk) << entry;
        for (const char* entry : withArchiv) EXPECT_EQ(IsEnabled(entry), archiv) << entry;
        EXPECT_EQ(IsEnabled("miArchivClubKopieren"), wk && archiv);
    };
    check(false, false);
    AppCfg().LastArchivVerz = Verz;
    Main->SetMenuState();
    check(false, true);
    AppCfg().LastWKVerz = Verz;
    Main->OpenWK();
    Main->SetMenuState();
    check(true, true);

    const struct {
        const char* Entry;
        TChipSystem ChipSystem;
    } ofOneSystem[]{{"miZielSIStationenAuswerten", TChipSystem::SportIdent},
                    {"miRptZielChipsPruefstempel", TChipSystem::SportIdent},
                    {"miZielZeitnahmeSI", TChipSystem::SportIdent},
                    {"miRptZielchipsDaze99", TChipSystem::Daze},
                    {"miZielZeitnahmeDaze", TChipSystem::Daze}};
    for (const TChipSystem chipSystem : {TChipSystem::Daze, TChipSystem::SportIdent}) {
        SetChipSystem(chipSystem);
        for (const auto& e : ofOneSystem) EXPECT_EQ(IsShown(e.Entry), e.ChipSystem == chipSystem);
    }
}

// A derived class counts as another window.
TEST_F(MainMenu, ChoosingAnOpenWindowActivatesIt) {
    Register<TSampleForm>("TQVMldTeilnehmerForm");
    Register<TOtherSampleForm>("TQVBahnBahnenForm");
    Register<TSampleReportForm>("TQVRptErgKategorienForm");
    Start();
    for (const char* entry : {"miBahnBahnen", "miMldTeilnehmer", "miMldTeilnehmer",
                              "miRptErgKatVorl", "miRptErgKatVorl"}) {
        Choose(entry);
    }
    EXPECT_EQ(OpenWindows(), "Bahnen, Staffeln, Bericht 5500001, Bericht 5500001");

    QWidget* const entries = Main->FindOpenForms()[1];
    entries->hide(); // like the minimise button
    Main->ChangeFensterItemStatus(entries, IFensterListe::faWork, true);
    Choose("miMldTeilnehmer");
    EXPECT_TRUE(entries->isVisible());
}

TEST_F(MainMenu, WindowMayCloseBeforeItLoadsItsData) {
    Register<TShortForm>("TQVMldTeilnehmerForm");
    Start();
    Choose("miMldTeilnehmer");
    EXPECT_EQ(OpenWindows(), "");
    EXPECT_EQ(Lines(Main->Fenster->fld_OpenWorks), QStringList());
}

TEST_F(MainMenu, OpeningAReportAgainReplacesItOrAddsAWindow) {
    Register<TSampleForm>("TQVRptStlOrganisationKatForm");   // replaced each time
    Register<TOtherSampleForm>("TQVRptZielSIStationenForm"); // may be open several times
    Start();
    SendMsg(Main, TOpenReportMsg(4010001));
    const QPointer<QWidget> first = Main->FindOpenForms()[0];
    SendMsg(Main, TOpenReportMsg(4010001));
    Settle();
    EXPECT_FALSE(first);
    for (int i = 0; i < 2; ++i) SendMsg(Main, TOpenReportMsg(5090002));
    EXPECT_EQ(OpenWindows(), "Staffeln, Bahnen, Bahnen");

    AnswerNextBox("OK");
    SendMsg(Main, TOpenReportMsg(4711));
    EXPECT_TRUE(ShownBoxes()[0].startsWith("Please keep patient!"));
}

// The main window opens the chosen competition, and notices if the open one was deleted.
TEST_F(MainMenu, DialogsChangeTheOpenCompetition) {
    Register<TSampleDialog>("TQVWKAuswaehlenForm");
    Register<TSampleDialog>("TQVWKLoeschenForm");
    AppCfg().LastWKVerz.clear();
    Start();
    TSampleDialog::OnOK = [&] { AppCfg().LastWKVerz = Verz; };
    Choose("miWKAuswaehlen");
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    EXPECT_TRUE(IsEnabled("miMld"));
    TSampleDialog::OnOK = [] {
        AppCfg().LastWKVerz.clear();
        SetAktWK(nullptr);
    };
    Choose("miWKLoeschen");
    EXPECT_EQ(Main->windowTitle(), "QV12  - kein Wettkampf ausgewaehlt -");
    EXPECT_FALSE(IsEnabled("miMld"));

    TSampleDialog::OnOK = [&] { AppCfg().LastWKVerz = Verz + "/gone"; };
    AnswerNextBox("OK");
    Choose("miWKAuswaehlen");
    EXPECT_FALSE(IsEnabled("miMld"));
    EXPECT_EQ(AppCfg().LastWKVerz, "");
}

namespace {
struct TSamplePortal : IWebPortal {
    inline static bool Linked = false;
    bool HasCfgTable() const override { return true; }
    bool IsLinked() const override { return Linked; }
};
} // namespace

TEST_F(MainMenu, ServicesNeedAnEventAndAnArchive) {
    Register<TSampleDialog>("TOLEventorDownloadArchivClubsForm");
    SetPortalFactory(ptEventor, [](const QString&) { return std::make_unique<TSamplePortal>(); });
    int opened = 0;
    TSampleDialog::OnOK = [&] { ++opened; };
    Start();
    EXPECT_FALSE(FindPart(Main, "mpEventor")->isHidden());
    EXPECT_TRUE(FindPart(Main, "mpOris")->isHidden());
    FindPart<TZNCheckbox>(Main, "fld_UseOris")->click();
    EXPECT_FALSE(FindPart(Main, "mpOris")->isHidden());

    TSamplePortal::Linked = false;
    AnswerNextBox("OK");
    Choose("miEventorDownloadArchivClub");
    EXPECT_EQ(ShownBoxes(),
              QStringList("Bitte ordnen Sie den richtigen Wettkampf aus Eventor zu!"));
    TSamplePortal::Linked = true;
    AnswerNextBox("OK");
    Choose("miEventorDownloadArchivClub");
    EXPECT_TRUE(ShownBoxes()[0].startsWith("Waehlen Sie zuerst ein lokales Archiv"));
    EXPECT_EQ(opened, 0);
    AppCfg().LastArchivVerz = Verz;
    AnswerNextBox("OK"); // the protocol window is missing here
    Choose("miEventorDownloadArchivClub");
    EXPECT_EQ(opened, 1);
    SetPortalFactory(ptEventor, {});
}

TEST_F(MainMenu, WorksWithoutAMouse) {
    Register<TSampleForm>("TQVMldTeilnehmerForm");
    Register<TOtherSampleForm>("TQVBahnBahnenForm");
    Start();
    const TZNSubMenu* const entries = Main->MenuItem("miMld")->SubMenu();
    Press(Main, "F10", "Right", "Enter");
    EXPECT_TRUE(entries->isVisible());
    Press(Main, "Esc");
    EXPECT_FALSE(entries->isVisible());
    Press(Main, "Down", "Enter");
    EXPECT_EQ(OpenWindows(), "Staffeln");

    Main->activateWindow();
    Settle();
    Press(Main, "Right", "Enter"); // the menu has lost the focus
    EXPECT_EQ(OpenWindows(), "Staffeln");
    Press(Main, "F10", "Right", "Right", "Enter", "Enter");
    EXPECT_EQ(OpenWindows(), "Staffeln, Bahnen");
}

TEST_F(MainMenu, ClosedLiveResultsAreReopenedTogether) {
    Register<TSampleReportForm>("TQVRptErgLiveKategorienForm");
    Start();
    Choose("miErgLiveShow"); // opens the first one
    EXPECT_EQ(OpenWindows(), "Bericht 5530001");
    Choose("miErgLiveAdd");
    EXPECT_TRUE(IsShown("miErgLiveClose"));
    EXPECT_FALSE(IsShown("miErgLiveShow"));
    Choose("miErgLiveClose");
    EXPECT_EQ(OpenWindows(), "");
    EXPECT_TRUE(IsShown("miErgLiveShow"));
    Choose("miErgLiveShow");
    EXPECT_EQ(OpenWindows(), "Bericht 5530001, Bericht 5530001");
}
