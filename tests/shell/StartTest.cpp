#include "MainWindow.h"
#include "data/competition/WKFolders.h"
#include "data/schema/ArchivTables.h"
#include "platform/files/Zip.h"
#include "shell/OLCfgSettingsPath.h"
#include "support/framework/Dialogs.h"
#include "support/framework/Has.h"

namespace {

class MainStart : public MainWindowTest {
protected:
    QString Missing(const QString& name) const { return QFileInfo(Verz).path() + "/gone/" + name; }
};

} // namespace

TEST_F(MainStart, LastCompetitionIsReopened) {
    Start();
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    EXPECT_EQ(Main->stf_WKVerz->text(), ToSystemPath(Verz));
    EXPECT_TRUE(Main->mnHauptMenue->isEnabled());
    EXPECT_TRUE(Main->Fenster->isVisible());
    EXPECT_FALSE(Main->lbl_Init->isVisible());
}

// Other files beside the tables don't count as conflict copies.
TEST_F(MainStart, ConflictCopiesOfASynchronisingServiceAreReported) {
    for (const char* name : {"Teiln (1).pdf", "Teilnehmer.dat", "Karte (1).dat", "Teiln~47.dat"}) {
        ReplaceFile(WithSlash(Verz) + name, "x");
    }
    Start();
    EXPECT_THAT(ShownBoxes(), testing::IsEmpty());
    FreeForm(Main);
    for (const char* name : {"Kat (1).dat", "TeilnSt-LAPTOP-JAN.dat", "TeilnSt-LAPTOP-JAN.idx"}) {
        ReplaceFile(WithSlash(Verz) + name, "x");
    }
    AnswerNextBox("OK");
    Start();
    EXPECT_THAT(ShownBoxes().last(), Has("\nKat (1).dat, TeilnSt-LAPTOP-JAN.dat\n"));
}

// If the user doesn't try again, the program starts without the competition. The next start tries
// again.
TEST_F(MainStart, UnreachableLastCompetitionCanBeTriedAgain) {
    const QString archiv = QFileInfo(Verz).path() + "/Archiv";
    CreateNeuesArchiv(archiv);
    const struct {
        const char* Name;
        QString Last, LastRemote, LastLocal, Open;
    } Cases[]{
        {"local folder gone", Missing("local"), "", "", ""},
        {"an archive lies there now", archiv, "", "", ""},
        {"network gone", Missing("net"), Missing("net"), Verz, Verz},
        {"network gone, nothing local", Missing("net"), Missing("net"), "", ""},
        {"network and local folder gone", Missing("net"), Missing("net"), Missing("local"), ""},
    };
    for (const auto& c : Cases) {
        SCOPED_TRACE(c.Name);
        AppCfg().PreservesStoredLastWK = false;
        AppCfg().LastWKVerz = c.Last;
        AppCfg().LastWKVerzRemote = c.LastRemote;
        AppCfg().LastWKVerzLokal = c.LastLocal;
        AnswerNextBox("Ja");
        AnswerNextBox("Nein");
        if (!c.LastRemote.isEmpty()) AnswerNextBox("OK");
        Start();
        const QStringList boxes = ShownBoxes();
        ASSERT_EQ(boxes.size(), c.LastRemote.isEmpty() ? 2 : 3);
        const QString question = "Zuletzt bearbeiteter Wettkampf wurde nicht gefunden:\n";
        EXPECT_TRUE(boxes[0].startsWith(question + ToSystemPath(c.Last))) << boxes[0].toStdString();
        EXPECT_EQ(boxes[1], boxes[0]);
        EXPECT_EQ(AppCfg().LastWKVerz, c.Open);
        EXPECT_EQ(Main->IsWKOpen(), !c.Open.isEmpty());
        EXPECT_EQ(Main->MenuItem("miMld")->isEnabled(), !c.Open.isEmpty());
        EXPECT_TRUE(Main->MenuItem("miWK")->isEnabled());
        FreeForm(Main);
        Settle();
        FreeAppCfg();
        EXPECT_EQ(AppCfg().LastWKVerz, c.Last);
    }
}

TEST_F(MainStart, LastCompetitionMayBecomeReachableDuringTheQuestion) {
    const QString away = QFileInfo(Verz).path() + "/away";
    ASSERT_TRUE(QDir().rename(Verz, away));
    InNextDialog([&](TZNForm* box) {
        ASSERT_TRUE(QDir().rename(away, Verz));
        Press(box, "Enter");
    });
    Start();
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    EXPECT_FALSE(AppCfg().PreservesStoredLastWK);
}

TEST_F(MainStart, LastCompetitionOpensIfTheFaultIsFixedDuringTheMessage) {
    TQVWKDaten wk;
    wk.Create(Verz);
    const QString version = std::exchange(wk.DBVersion, "V999AA");
    wk.WriteWKCfg(0);
    InNextDialog([&](TZNForm* box) {
        wk.DBVersion = version;
        wk.WriteWKCfg(0);
        Press(box, "Enter");
    });
    AnswerNextBox("Ja");
    Start();
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
}

TEST_F(MainStart, InterruptedUpgradeIsRepeated) {
    QDir(Verz).mkdir("Temp_alt");
    ASSERT_TRUE(QDir(Verz).rename("WKCfg.dat", "Temp_alt/WKCfg.dat"));
    Start();
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
}

TEST_F(MainStart, DamagedCompetitionIsReported) {
    ReplaceFile(Verz + "/WKCfg.Dat", "no table");
    AnswerNextBox("OK");
    Start();
    EXPECT_EQ(ShownBoxes().size(), 1);
    EXPECT_FALSE(Main->IsWKOpen());
    EXPECT_EQ(Main->windowTitle(), "QV12  - kein Wettkampf ausgewaehlt -");
}

TEST_F(MainStart, FirstStartAsksForLanguageAndFolders) {
    Register<TSampleDialog>("TOLCfgSettingsPathForm");
    bool asked = false;
    TSampleDialog::OnOK = [&] { asked = true; };
    QFile::remove(AppCfg().GetAppRootIniDateiname());
    InNextDialog([](TZNForm* dialog) {
        EXPECT_EQ(dialog->windowTitle(), "Waehlen Sie Ihre Sprache");
        dialog->SetModalResult(mrCancel);
    });
    Start();
    EXPECT_TRUE(asked);
}

// The folder's disk isn't connected.
TEST_F(MainStart, UnreachableSettingsFolderIsNamed) {
    Register<TOLCfgSettingsPathForm>("TOLCfgSettingsPathForm");
    const QString usual = AppCfg().AppSettingsVerz, disk = Missing("disk/");
    AppCfg().AppSettingsVerz = disk;
    AppCfg().CheckAppSettingsSubFolders();
    AppCfg().WriteAppSettingsVerz();
    AppCfg().WriteAppCfg();
    ASSERT_TRUE(QDir().rename(disk, Missing("away")));
    FreeAppCfg();
    InNextDialog([](TZNForm* dialog) { dialog->SetModalResult(mrCancel); }); // the language dialog
    AnswerNextBox("OK");
    Dialogs::Use<TOLCfgSettingsPathForm>([&](TOLCfgSettingsPathForm* form) {
        EXPECT_FALSE(QFileInfo::exists(disk));
        EXPECT_EQ(form->fld_AppSettingsVerz->Verz(), disk);
        Press(form, "Enter");
        EXPECT_EQ(Dialogs::Marked(form), MLText("Ordner nicht gefunden"));
        ASSERT_TRUE(QDir().rename(Missing("away"), disk));
        Press(form, "Enter");
    });
    Main = CreateForm<TQVMainForm>(nullptr);
    Settle();
    EXPECT_TRUE(ShownBoxes().join('|').contains(ToSystemPath(disk)));
    EXPECT_EQ(AppCfg().AppSettingsVerz, disk);
    EXPECT_TRUE(Main->windowTitle().startsWith("Pokal"));
    AppCfg().AppSettingsVerz = usual;
    AppCfg().WriteAppSettingsVerz();
}

// Demos are unpacked into numbered folders. An invalid ZIP file gets no number.
TEST_F(MainStart, DemosAreUnpacked) {
    Start();
    const TTempFolder program, data;
    AppCfg().AppInstallVerz = QString::fromStdString(program / "");
    const QString samples = AppCfg().AppInstallVerz + "Samples/";
    AppCfg().aktDatenVerz = QString::fromStdString(data / "");
    QDir().mkpath(samples);
    ReplaceFile(samples + "a.znb", "no archive");
    for (const char* name : {"b.znb", "c.znb"}) {
        TZipWriter zip;
        zip.AddFilesOfFolder(Verz);
        zip.Save(samples + name);
    }
    // Users look for backups here.
    const QString backups = AppCfg().GetAutoBackupVerz() + "Samples/";
    QDir().mkpath(backups);
    QFile::copy(samples + "b.znb", backups + "own.znb");
    EXPECT_TRUE(Main->CopyDemoWettkaempfe());
    EXPECT_EQ(QDir(AppCfg().aktDatenVerz).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name),
              QStringList({"Demo1", "Demo2"}));
    EXPECT_TRUE(TidyAndTestWKOfApp(AppCfg().aktDatenVerz + "Demo2", "QV", true));

    // The user has turned the demo into his own competition.
    TQVWKDaten own;
    own.Create(AppCfg().aktDatenVerz + "Demo1");
    own.Bez = "Frühlingslauf";
    own.WriteWKCfg(0);
    EXPECT_TRUE(Main->CopyDemoWettkaempfe());
    own.ReadWKCfg();
    EXPECT_EQ(own.Bez, "Frühlingslauf");
}
