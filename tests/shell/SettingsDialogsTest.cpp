#include "DialogsFromMenu.h"
#include "data/backup/LogCopy.h"
#include "framework/dialogs/ZNMLOverrideDlg.h"
#include "platform/files/IniFile.h"
#include "shell/OLCfgFormat.h"
#include "shell/OLCfgSettingsPath.h"
#include "shell/OLCfgUI.h"
#include "shell/OLInfoDlg.h"

#include <gmock/gmock.h>

namespace {

class SettingsDialogs : public DialogsFromMenu {
protected:
    const QString Root = QFileInfo(Verz).path() + '/';
    const QString Before = AppCfg().AppSettingsVerz;

    void SetUp() override {
        Register<TOLCfgSettingsPathForm>("TOLCfgSettingsPathForm");
        Register<TMLOverrideForm>("TMLOverrideForm");
        Register<TOLCfgUIForm>("TOLCfgUIForm");
        Register<TOLCfgFormatForm>("TOLCfgFormatForm");
        Register<TOLInfoForm>("TOLInfoForm");
        AppCfg().aktDatenVerz = Root;
    }
    void TearDown() override { // restores the settings folder
        AppCfg().AppSettingsVerz = Before;
        AppCfg().WriteAppSettingsVerz();
    }

    void MoveSettings(const QString& verz, const QStringList& answers = {}) {
        In<TOLCfgSettingsPathForm>(
            "miCfgSettingsPath",
            [&](TOLCfgSettingsPathForm* form) {
                form->fld_AppSettingsVerz->SetVerz(verz);
                Press(form, "Enter");
            },
            answers);
    }
    QString MakeFolder(const QString& name) const {
        QDir(Root).mkpath(name);
        return Root + name + '/';
    }
    static QString PathInBootstrap() {
        return ToForwardSlashes(
            IniFile(AppCfg().GetAppRootIniDateiname()).ReadString("Paths", "SettingsPath"));
    }
};

} // namespace

// The card logs are copied, too, because they contain race data. They are in subfolders of "Logs".
TEST_F(SettingsDialogs, NewFolderGetsAllSettings) {
    Start();
    ReplaceFile(AktWK()->GetAktLogVerz() + "ChipLog.dat", "cards");
    const QString verz = MakeFolder("Neu");
    MoveSettings(verz);
    EXPECT_EQ(AppCfg().AppSettingsVerz, verz);
    EXPECT_EQ(PathInBootstrap(), verz);
    EXPECT_EQ(ReadWholeFile(verz + "Logs/Pokal/ChipLog.dat"), "cards");
    EXPECT_EQ(Main->windowTitle(), "Pokal  -  QV12");
    FreeAppCfg();
    EXPECT_EQ(AppCfg().LastWKVerz, Verz);
}

TEST_F(SettingsDialogs, ExistingSettingsInANewFolderAreUsedOrReplaced) {
    const QString verz = MakeFolder("Alt");
    AppCfg().ErgAnz = 7;
    AppCfg().Sprache = 3;
    AppCfg().LastWKBackupFile = "/of another PC/Staffel.znb";
    AppCfg().LastWKRestoreFile = verz + "Staffel.znb";
    AppCfg().CopyAppSettings(verz);
    AppCfg().WriteAppCfg();
    QFile::remove(verz + "Cfg/" + QFileInfo(AppCfg().GetIniDateiName()).fileName());
    CopyFileSafely(AppCfg().GetIniDateiName(),
                   verz + "Cfg/" + QFileInfo(AppCfg().GetIniDateiName()).fileName());
    AppCfg().ErgAnz = 5;
    AppCfg().Sprache = 1;
    Start();
    const auto answer = [&](const std::function<void(TOLCfgSettingsCopyForm*)>& use) {
        In<TOLCfgSettingsPathForm>("miCfgSettingsPath", [&](TOLCfgSettingsPathForm* form) {
            form->fld_AppSettingsVerz->SetVerz(verz);
            InNextDialog(
                [&](TZNForm* question) { use(dynamic_cast<TOLCfgSettingsCopyForm*>(question)); });
            Press(form, "Enter");
        });
    };
    answer([](TOLCfgSettingsCopyForm* form) { Press(form, "Esc"); });
    EXPECT_EQ(AppCfg().AppSettingsVerz, Before);
    answer([](TOLCfgSettingsCopyForm* form) {
        Picture(form, "CfgSettingsCopy");
        Press(form, "Enter");
    });
    EXPECT_EQ(AppCfg().AppSettingsVerz, verz);
    EXPECT_EQ(AppCfg().ErgAnz, 7);
    EXPECT_EQ(AppCfg().Sprache, 1);
    EXPECT_EQ(AppCfg().LastWKBackupFile, "");
    EXPECT_EQ(AppCfg().LastWKRestoreFile, verz + "Staffel.znb");

    MoveSettings(MakeFolder("Leer"));
    AppCfg().ErgAnz = 9;
    AppCfg().WriteAppCfg();
    answer([](TOLCfgSettingsCopyForm* form) {
        Click(form->fld_CopyCfg);
        Press(form, "Enter");
    });
    EXPECT_EQ(AppCfg().AppSettingsVerz, verz);
    EXPECT_EQ(AppCfg().ErgAnz, 9);
}

TEST_F(SettingsDialogs, FailedCopyKeepsTheFormerFolder) {
    Start();
    const QString verz = MakeFolder("Voll");
    ReplaceFile(verz + "Report", "a file where the folder should be");
    MoveSettings(verz, {"OK"});
    EXPECT_EQ(ShownBoxes().last(), "Programm-Einstellungen konnten nicht kopiert werden.");
    EXPECT_EQ(AppCfg().AppSettingsVerz, Before);
    EXPECT_EQ(PathInBootstrap(), Before);
}

TEST_F(SettingsDialogs, AnotherDataFolderClosesTheCompetition) {
    Start();
    In<TOLCfgSettingsPathForm>("miCfgSettingsPath", [&](TOLCfgSettingsPathForm* form) {
        Picture(form, "CfgSettingsPath");
        form->fld_aktDatenVerz->SetVerz(MakeFolder("2025"));
        Press(form, "Enter");
    });
    EXPECT_FALSE(Main->IsWKOpen());
    EXPECT_EQ(Main->windowTitle(), "QV12  - kein Wettkampf ausgewaehlt -");
}

TEST_F(SettingsDialogs, CancelRemovesTheFoldersOfAPreset) {
    Start();
    const QString standard = RoamingAppDataFolder() + "Tessarivandel";
    ASSERT_TRUE(QDir(standard).removeRecursively());
    In<TOLCfgSettingsPathForm>("miCfgSettingsPath", [&](TOLCfgSettingsPathForm* form) {
        Click(form->rb_Win);
        Click(form->btn_Preset);
        EXPECT_TRUE(QFileInfo::exists(standard));
        Press(form, "Esc");
    });
    EXPECT_FALSE(QFileInfo::exists(standard));
}

TEST_F(SettingsDialogs, TheFirstStartRequiresAChoiceOfFolders) {
    const QString standard = RoamingAppDataFolder() + "Tessarivandel/";
    const QString offered = ParentOfDataFolders() + "TessarivandelV12";
    QFile::remove(AppCfg().GetAppRootIniDateiname());
    ASSERT_TRUE(QDir(offered).removeRecursively());
    InNextDialog([](TZNForm* language) { Press(language, "Esc"); });
    Use<TOLCfgSettingsPathForm>([&](TOLCfgSettingsPathForm* form) {
        Picture(form, "FirstStart");
        Press(form, "Esc");
        form->Close();
        Settle();
        EXPECT_TRUE(form->isVisible()); // OK is the only way out
        Click(form->rb_Win);
        Click(form->btn_Preset);
        EXPECT_EQ(form->fld_AppSettingsVerz->Verz(), standard + "QV12/");
        EXPECT_EQ(form->fld_aktDatenVerz->Verz(), standard + "QV12/EventData/");
        EXPECT_EQ(form->fld_aktArchivDatenVerz->Verz(), standard + "ArchiveData/");
        Click(form->btn_OK);
    });
    FreeAppCfg();
    Main = CreateForm<TQVMainForm>(nullptr);
    Settle();
    EXPECT_EQ(PathInBootstrap(), standard + "QV12/");
    EXPECT_TRUE(QFileInfo(AppCfg().aktDatenVerz).isDir());
    EXPECT_FALSE(QFileInfo::exists(offered)); // this folder wasn't chosen
    EXPECT_FALSE(Main->IsWKOpen());
    // After the first start, the dialog can be cancelled.
    In<TOLCfgSettingsPathForm>("miCfgSettingsPath", [](TOLCfgSettingsPathForm* form) {
        EXPECT_TRUE(form->btn_Cancel->isEnabled());
    });
}

TEST_F(SettingsDialogs, ChangingTheFontEndsTheProgram) {
    Start();
    In<TOLCfgUIForm>("miCfgUI", [&](TOLCfgUIForm* form) {
        Picture(form, "CfgUI");
        Press(form, "Enter");
    });
    EXPECT_TRUE(Main->isVisible());
    In<TOLCfgUIForm>("miCfgUI",
                     [&](TOLCfgUIForm* form) {
                         Click(form->fld_UseWindowsFont);
                         Click(form->btn_OK);
                     },
                     {"OK"});
    EXPECT_FALSE(Main && Main->isVisible());
    FreeAppCfg();
    EXPECT_TRUE(AppCfg().UseWindowsFont);
}

TEST_F(SettingsDialogs, SelectingClockTimesSelectsAFormatWithHours) {
    Start();
    In<TOLCfgFormatForm>("miCfgStdFormat", [&](TOLCfgFormatForm* form) {
        Picture(form, "CfgFormat");
        form->Work.UseStdFormat->click();
        form->Work.ZeitAbs->SetWKZeitAbs(false);
        form->Work.ZeitFormat->SetWKZeitFormat(MMMSSZ);
        form->Work.ZeitAbs->setFocus();
        Press(form, "Down");
        EXPECT_EQ(form->Work.ZeitFormat->WKZeitFormat(), SSMMSSZ);
        Click(form->btn_OK);
    });
    FreeAppCfg();
    EXPECT_TRUE(AppCfg().UseWorkStdFormat);
    EXPECT_EQ(AppCfg().WorkStdZeitFormat, SSMMSSZ);
    EXPECT_FALSE(AppCfg().UseReportStdFormat);
}

TEST_F(SettingsDialogs, TheHelpMenuShowsOnlyAvailableLinks) {
    Start();
    In<TOLInfoForm>("miHilfeInfo", [&](TOLInfoForm* form) {
        EXPECT_EQ(form->fld_AppTitel->text(), "QV12 V.12.1");
        EXPECT_FALSE(form->URLWeb || form->URLEMail || form->URLLicenses);
        Picture(form, "Info");
    });
    EXPECT_TRUE(Main->MenuItem("miHilfeWWW")->isHidden());
    AppCfg().AppInstallVerz = Verz + '/'; // contains no demos, but names a maker
    ReplaceFile(Verz + "/defaults.ini", "[Maker]\nEMail=help@maker.example\n");
    ASSERT_TRUE(QDir(Verz).mkdir("Licenses"));
    In<TOLInfoForm>("miHilfeInfo", [&](TOLInfoForm* form) {
        EXPECT_FALSE(form->URLWeb);
        ASSERT_TRUE(form->URLEMail);
        EXPECT_EQ(form->URLEMail->toolTip(), "mailto:help@maker.example");
        ASSERT_TRUE(form->URLLicenses);
        EXPECT_EQ(form->URLLicenses->text(), ToSystemPath(Verz + "/Licenses"));
    });
    const std::pair<const char*, const char*> boxes[]{
        {"miHilfeInhalt", "Kein Browser gefunden."},
        {"miHilfeUpdate", "Verbindung zu Tessarivandel online konnte nicht hergestellt werden.\n"},
    };
    for (const auto& [entry, text] : boxes) {
        AnswerNextBox("OK");
        Choose(entry);
        EXPECT_THAT(ShownBoxes().last().toStdString(), testing::StartsWith(text));
    }
    AnswerNextBox("Ja");
    AnswerNextBox("OK");
    Choose("miHilfeDemos");
    EXPECT_THAT(ShownBoxes().last().toStdString(), testing::StartsWith("Ordner nicht gefunden:\n"));
}

TEST_F(SettingsDialogs, TheChosenLanguageAppliesAtOnceAndIsStored) {
    AppCfg().Sprache = 2;
    Start();
    EXPECT_EQ(Main->MenuItem("miCfgLanguage")->text(), "Sprache");
    InNextDialog([](TZNForm* form) { Press(form, "Down", "Enter"); });
    Choose("miCfgLanguage");
    EXPECT_EQ(AppCfg().HelpFile, GetHelpDateiName(3));
    EXPECT_EQ(AppCfg().Sprache, 3);
    EXPECT_EQ(Main->MenuItem("miCfgLanguage")->text(), "Language");
    EXPECT_EQ(IniFile(AppCfg().GetIniDateiName()).ReadInteger("General", "Language", 0), 3);
}

TEST_F(SettingsDialogs, NamesOfExtraFieldsApplyImmediately) {
    AppCfg().Sprache = 2;
    Start();
    In<TMLOverrideForm>("miCfgMLOverride", [](TMLOverrideForm* form) {
        FindPart<TZNTextEdit>(form, "fld_Text1")->setText("Bus");
        Click(form->btn_OK);
    });
    EXPECT_EQ(MLText("Text1"), "Bus");
    QFile::remove(GetMLTranslatorIniName());
}

TEST_F(SettingsDialogs, NamesOfExtraFieldsBelongToTheSettingsFolder) {
    AppCfg().Sprache = 2;
    Start();
    const auto rename = [this](const QString& name) {
        In<TMLOverrideForm>("miCfgMLOverride", [&](TMLOverrideForm* form) {
            FindPart<TZNTextEdit>(form, "fld_Text1")->setText(name);
            Click(form->btn_OK);
        });
    };
    rename("Bus");
    MoveSettings(MakeFolder("Neu"));
    rename("Zelt");
    EXPECT_EQ(MLText("Text1"), "Zelt");
    In<TOLCfgSettingsPathForm>("miCfgSettingsPath", [this](TOLCfgSettingsPathForm* form) {
        form->fld_AppSettingsVerz->SetVerz(Before);
        InNextDialog([](TZNForm* question) { Press(question, "Enter"); });
        Press(form, "Enter");
    });
    EXPECT_EQ(MLText("Text1"), "Bus");
    QFile::remove(GetMLTranslatorIniName());
}

// While the settings move to another folder and back, cards are logged in both folders.
TEST_F(SettingsDialogs, CardLogsNeverLoseCards) {
    Start();
    const QString here = MakeFolder("LogsHere"), there = MakeFolder("LogsThere");
    const auto add = [](const QString& folder, int chipNr) {
        TKarteiTable log(folder, "Log");
        if (!log.Exists()) {
            log.FieldDefs().Add("IdNr", ftAutoInc);
            log.FieldDefs().Add("ChipNr", ftInteger);
            log.CreateTable();
        }
        log.Open();
        log.Append();
        log.FieldByName("ChipNr").SetValue(chipNr);
        log.Post();
    };
    const auto read = [](const QString& folder) { // the current log first
        QStringList logs;
        for (const QString& file : QDir(folder).entryList({"*.dat"}, QDir::Files, QDir::Name)) {
            TKarteiTable log(folder, QFileInfo(file).completeBaseName());
            log.Open();
            QString cards;
            for (log.First(); !log.Eof(); log.Next()) {
                cards += log.FieldByName("ChipNr").AsString() + ' ';
            }
            logs << cards.trimmed();
        }
        return logs.join(", ");
    };
    add(here, 11);
    MergeAllLogs(here, there);
    add(there, 12);
    MergeAllLogs(here, there);
    EXPECT_EQ(read(there), "11 12");
    MergeAllLogs(there, here);
    EXPECT_EQ(read(here), "11 12");

    add(there, 13);
    add(here, 14);
    add(here, 15);
    MergeAllLogs(there, here);
    EXPECT_EQ(read(here), "11 12 14 15, 11 12 13");
    MergeAllLogs(here, there);
    EXPECT_EQ(read(there), "11 12 14 15, 11 12 13, 11 12 13");
}

TEST_F(SettingsDialogs, TextLogsKeepTheirLines) {
    const QString here = MakeFolder("LogsHere"), there = MakeFolder("LogsThere");
    const auto take = [&](const QByteArray& ours, const QByteArray& theirs) {
        QFile::remove(there + "/Log.csv");
        ReplaceFile(here + "/Log.csv", ours);
        ReplaceFile(there + "/Log.csv", theirs);
        MergeAllLogs(here, there);
        return ReadWholeFile(there + "/Log.csv");
    };
    EXPECT_EQ(take("1\n", "1\n2\n"), "1\n2\n");
    EXPECT_EQ(take("1\n2\n", "1\n"), "1\n2\n");
    EXPECT_EQ(QDir(there).entryList(QDir::Files).size(), 1);
    EXPECT_EQ(take("1\n3\n4\n", "1\n2\n"), "1\n3\n4\n");
    const QStringList kept = QDir(there).entryList({"Log_*.csv"}, QDir::Files);
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(ReadWholeFile(there + '/' + kept[0]), "1\n2\n");
}
