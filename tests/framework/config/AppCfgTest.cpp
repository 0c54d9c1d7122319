#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"

#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <gtest/gtest.h>

class AppCfgTest : public testing::Test {
protected:
    // Each test begins as a new user.
    void SetUp() override {
        QCoreApplication::setApplicationName("QV12");
        QCoreApplication::setApplicationVersion("V.12.1");
        for (const QString& folder : {RoamingAppDataFolder(), ParentOfDataFolders()}) {
            QDir(folder).removeRecursively();
        }
        FreeAppCfg();
    }

    static void Restart() { FreeAppCfg(); }
    static QByteArray MainFile() { return ReadWholeFile(AppCfg().GetIniDateiName()); }
};

TEST_F(AppCfgTest, NewUserGetsFoldersAndDefaults) {
    const TQVAppCfg& cfg = AppCfg();
    const QString root = ParentOfDataFolders() + "TessarivandelV12/";
    EXPECT_FALSE(cfg.VerzRegKeyFound);
    EXPECT_EQ(cfg.AppSettingsVerz, root + "QV12/");
    const QString visible = QDir::homePath() + "/Documents/TessarivandelV12/";
    EXPECT_EQ(cfg.aktDatenVerz, visible + "QV12/EventData/");
    EXPECT_EQ(cfg.aktArchivDatenVerz, visible + "ArchiveData/");
    EXPECT_EQ(BackupDefaultVerz(), visible + "QV12/Backup/");
    for (const QString& folder :
         {root + "QV12/Cfg", root + "QV12/Logs", root + "QV12/Report", root + "QV12/Backup",
          visible + "QV12/EventData", visible + "ArchiveData"}) {
        EXPECT_TRUE(QDir(folder).exists()) << folder.toStdString();
    }
    EXPECT_EQ(cfg.Sprache, 3);
    EXPECT_EQ(cfg.ReportStdZeitFormat, SSMMSS);
    EXPECT_EQ(cfg.LastSMTPPort, 25);
    EXPECT_EQ(cfg.LastEvInstallId, eviSWE);
    EXPECT_EQ(cfg.WKImportTeilnIdentField, "StartNr");
    EXPECT_EQ(cfg.FindUnwritableSettings(), "");
}

TEST_F(AppCfgTest, FormerFoldersWithDataStayInUse) {
    const QString root = ParentOfDataFolders() + "TessarivandelV12/";
    QDir().mkpath(root + "QV12/EventData/Pokal");
    QDir().mkpath(root + "QV12/Backup/Samples");
    EXPECT_EQ(AppCfg().aktDatenVerz, root + "QV12/EventData/");
    EXPECT_NE(BackupDefaultVerz(), root + "QV12/Backup/"); // contains only shipped files
    ReplaceFile(root + "QV12/Backup/Pokal.znb", "x");
    EXPECT_EQ(BackupDefaultVerz(), root + "QV12/Backup/");
}

TEST_F(AppCfgTest, EverySettingComesBackAndNoPasswordCanBeRead) {
    TQVAppCfg& cfg = AppCfg();
    cfg.Sprache = 2;
    cfg.CSVDelimiterChar = '|';
    cfg.ReportStdZeitFormat = MMMSSZ;
    cfg.dazeLeseGeraet = 5;
    cfg.LastWKVerz = "/daten/Österreich Dvořák/";
    cfg.aktDatenVerz = "/daten/";
    cfg.LastWKBackupFile = "/backup/a.znb";
    cfg.LastWebPassword = "geheim1";
    cfg.LastSMTPPassword = "geheim2";
    cfg.MldQuickEnter = false;
    cfg.ErgLiveAnzFenster = 4;
    cfg.LastEvInstallId = eviAUS;
    cfg.EvPassword[eviAUS] = "geheim3";
    cfg.LastOrisClubShort = "ABC";
    cfg.WriteAppCfg();
    cfg.WriteAppCfgStdFormat();
    cfg.WriteAppCfgEventor();
    cfg.WriteAppCfgOris();

    const QByteArray file = MainFile();
    EXPECT_FALSE(file.contains("geheim")) << file.toStdString();
    EXPECT_FALSE(file.contains("/daten"));

    Restart();
    const TQVAppCfg& again = AppCfg();
    EXPECT_EQ(again.Sprache, 2);
    EXPECT_EQ(again.CSVDelimiterChar, '|');
    EXPECT_EQ(again.ReportStdZeitFormat, MMMSSZ);
    EXPECT_EQ(again.dazeLeseGeraet, 5);
    EXPECT_EQ(again.LastWKVerz, "/daten/Österreich Dvořák/");
    EXPECT_EQ(again.aktDatenVerz, "/daten/");
    EXPECT_EQ(again.LastWKBackupFile, "/backup/a.znb");
    EXPECT_EQ(again.LastWebPassword, "geheim1");
    EXPECT_EQ(again.LastSMTPPassword, "geheim2");
    EXPECT_FALSE(again.MldQuickEnter);
    EXPECT_EQ(again.ErgLiveAnzFenster, 4);
    EXPECT_EQ(again.LastEvInstallId, eviAUS);
    EXPECT_EQ(again.EvPassword[eviAUS], "geheim3");
    EXPECT_EQ(again.LastOrisClubShort, "ABC");

    AppCfg().WriteAppCfg();
    EXPECT_EQ(MainFile(), file);
}

TEST_F(AppCfgTest, PlainEntriesOfOlderVersionsAreReadAndHidden) {
    const QString name = AppCfg().GetIniDateiName();
    ReplaceFile(name, "[Files]\nDataFolder=\nEvent=C:\\Events\\Pokal 2024\\\n"
                      "[Web]\nSMTPPassword=geheim1\n[Eventor]\nPassword_IOF=geheim2\n");
    Restart();
    for (int start = 0; start < 2; ++start, Restart()) {
        EXPECT_EQ(AppCfg().LastWKVerz, "C:/Events/Pokal 2024/");
        EXPECT_EQ(AppCfg().LastSMTPPassword, "geheim1");
        EXPECT_EQ(AppCfg().EvPassword[eviIOF], "geheim2");
        EXPECT_FALSE(MainFile().contains("Events"));
        EXPECT_FALSE(MainFile().contains("geheim"));
    }
}

TEST_F(AppCfgTest, SecureConnectionsAreOnUnlessAnOlderVersionHadNone) {
    EXPECT_TRUE(AppCfg().LastWebUseSSL && AppCfg().LastSMTPUseSSL);
    const QString name = AppCfg().GetIniDateiName();
    ReplaceFile(name, "[Web]\nLastURL=ftp.example.org\nSMTPHost=mail.example.org\nSMTPUseSSL=1\n");
    Restart();
    EXPECT_FALSE(AppCfg().LastWebUseSSL);
    EXPECT_TRUE(AppCfg().LastSMTPUseSSL);
    ReplaceFile(name, "[Web]\nLastUseSSL=0\n");
    Restart();
    EXPECT_FALSE(AppCfg().LastWebUseSSL);
    EXPECT_TRUE(AppCfg().LastSMTPUseSSL);
}

TEST_F(AppCfgTest, DamagedEntriesBecomeDefaults) {
    const QString name = AppCfg().GetIniDateiName();
    ReplaceFile(name,
                "[General]\nLanguage=x\nSheetMode=2\n[GeneralReport]\nTimeFormat=99\n"
                "[Files]\nEvent=0123456789ABCDEF0123456789ABCDEF01\nArchive=ABC\n"
                "CSVDelim=-1\nCSVStringDelim=-1\nCSVDelimChar=\n[Eventor]\nLastInstallId=7\n");
    Restart();
    EXPECT_EQ(AppCfg().Sprache, 3);
    EXPECT_EQ(AppCfg().SchnellwModus, 2);
    EXPECT_EQ(AppCfg().ReportStdZeitFormat, SSMMSS);
    EXPECT_EQ(AppCfg().LastWKVerz, "");
    EXPECT_EQ(AppCfg().LastArchivVerz, "");
    EXPECT_EQ(GetCSVDelimiter(), ';');
    EXPECT_EQ(GetCSVStringDelimiter(), "\"");
    EXPECT_EQ(AppCfg().CSVDelimiterChar, '\\');
    EXPECT_EQ(AppCfg().LastEvInstallId, eviSWE);
}

TEST_F(AppCfgTest, PasswordOfAnotherUserStaysUntilANewOneIsEntered) {
    AppCfg().LastWebPassword = "geheim";
    AppCfg().WriteAppCfg();
    const QByteArray file = MainFile();
    QDir(RoamingAppDataFolder()).removeRecursively();
    Restart();
    EXPECT_EQ(AppCfg().LastWebPassword, "");
    AppCfg().WriteAppCfg();
    EXPECT_EQ(MainFile(), file);
    AppCfg().LastWebPassword = "neu";
    AppCfg().WriteAppCfg();
    Restart();
    EXPECT_EQ(AppCfg().LastWebPassword, "neu");
}

TEST_F(AppCfgTest, SettingsFolderIsFoundAgain) {
    const QString folder = ParentOfDataFolders() + "anderswo/";
    for (const char* key : {"SettingsPath", "SettingsPathZNV121_D12"}) {
        AppCfg().AppSettingsVerz = folder + key;
        AppCfg().CheckAppSettingsSubFolders();
        AppCfg().WriteAppSettingsVerz();
        const QString root = AppCfg().GetAppRootIniDateiname();
        EXPECT_TRUE(IniFile(root).ValueExists("Paths", key));
        Restart();
        EXPECT_TRUE(AppCfg().VerzRegKeyFound);
        EXPECT_EQ(AppCfg().AppSettingsVerz, folder + key + "/");
        EXPECT_TRUE(QDir(folder + key + "/Cfg").exists());

        IniFile ini(root);
        ini.WriteBool("ZN", "ZNCfgExtra", true);
        ini.Save();
    }
}

TEST_F(AppCfgTest, SettingsFolderThatCannotBeWrittenIsNamed) {
    TAppCfg& cfg = AppCfg();
    ReplaceFile(ParentOfDataFolders() + "file", "");
    cfg.AppSettingsVerz = ParentOfDataFolders() + "file/";
    AppCfg().CheckAppSettingsSubFolders();
    EXPECT_EQ(AppCfg().FindUnwritableSettings(), ParentOfDataFolders() + "file/Cfg/");
    EXPECT_THROW(AppCfg().WriteAppCfg(), EFileError);
}

TEST_F(AppCfgTest, SettingsAndSampleBackupsCanBeCopied) {
    AppCfg().WriteAppCfg();
    ReplaceFile(AppCfg().GetAppSettingsSubVerz("Report\\") + "L000000001.znrpt", "layout");
    const QString target = ParentOfDataFolders() + "neu";
    EXPECT_TRUE(AppCfg().CopyAppSettings(target));
    EXPECT_EQ(ReadWholeFile(target + "/Report/L000000001.znrpt"), "layout");
    EXPECT_EQ(QDir(target + "/Cfg").entryList(QDir::Files).size(), 1);
    EXPECT_FALSE(AppCfg().CopyAppSettings(target + "/Report/L000000001.znrpt"));

    const QString samples = AppCfg().GetAutoBackupVerz() + "Samples/";
    EXPECT_TRUE(AppCfg().CopySampleBackups());
    ReplaceFile(samples + "own.znb", "");
    EXPECT_TRUE(AppCfg().CopySampleBackups());
    EXPECT_TRUE(QFileInfo::exists(samples + "own.znb"));
}

TEST_F(AppCfgTest, BuildsNamesOfSettingsHelpAndBackupFiles) {
    const QString cfg = AppCfg().AppSettingsVerz + "Cfg/";
    EXPECT_EQ(GetFormIniDateiName(7), cfg + "Form000000007.ini");
    EXPECT_EQ(GetFormIniDateiName(1234567890), cfg + "Form1234567890.ini");
    EXPECT_EQ(GetReportIniDateiName("005500004"), cfg + "Report005500004.ini");
    EXPECT_EQ(AddIniSuffix("a/Report1.ini", "_X"), "a/Report1_X.ini");
    EXPECT_EQ(GetAppVersionText(), "QV12 V.12.1");
    AppCfg().Sprache = 2;
    EXPECT_TRUE(AppCfg().AssignHelpFile());
    EXPECT_EQ(AppCfg().HelpFile, ProgramFolder() + "Quarvelle1.html");
    AppCfg().Sprache = 4; // a language without a guide gets the English one
    EXPECT_FALSE(AppCfg().AssignHelpFile());
    EXPECT_EQ(AppCfg().HelpFile, ProgramFolder() + "Quarvelle2.html");

    AppCfg().LastWKVerz = "/daten/Pokal/";
    const QString backup = AppCfg().GetAutoBackupFile("/b", false);
    EXPECT_TRUE(backup.startsWith("/b/Pokal_2"));
    EXPECT_TRUE(TAppCfg::IsAutoBackupFile(backup));
    EXPECT_FALSE(TAppCfg::IsAutoBackupFile("/b/Pokal_2024.znb"));
}

TEST_F(AppCfgTest, CsvDelimiters) {
    EXPECT_EQ(GetCSVDelimiter(), ';');
    EXPECT_EQ(GetCSVDelimiter(0), '\t');
    EXPECT_EQ(GetCSVDelimiter(4, '#'), '#');
    AppCfg().CSVDelimiter = 4;
    AppCfg().CSVDelimiterChar = '|';
    EXPECT_EQ(GetCSVDelimiter(-1, '#'), '|');
    EXPECT_EQ(GetCSVStringDelimiter(), "\"");
}
