#include "data/competition/WKFolders.h"
#include "base/Abort.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/SharedFiles.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

// Returns the data folder that contains the competition.
QString DatenVerz(const Competition& wk) {
    return QFileInfo(wk.Verz()).path();
}

// Returns "folder|name|date|zero time|stages" of each listed competition.
QStringList List(const QString& datenVerz, const QString& app) {
    TMemTable list("WKListe", {{"WKOrdner", ftString, 255},
                               {"WKBez", ftString, 60},
                               {"WKNzDatum", ftDateTime},
                               {"WKNullzeit", ftString, 20},
                               {"WKIstEtappenAnz", ftInteger}});
    ReadWKList(datenVerz, app, list);
    QStringList lines;
    for (; !list.Eof(); list.Next()) {
        QStringList values;
        for (int i = 0; i < list.FieldCount(); ++i) values << list.Fields(i).AsString();
        lines << values.join('|');
    }
    lines.sort();
    return lines;
}

TEST(WKFolders, ListShowsCompetitionsOfTheApplication) {
    const Competition wk = Competition::With();
    const QString daten = DatenVerz(wk);
    wk.Daten().NullZeit = 9 * Zeit::Stunde + 30 * Zeit::Minute;
    wk.Daten().WriteWKCfg(0);
    CreateNeuenWK(daten + "/Archiv");
    TKarteiTable archiv(daten + "/Archiv", "WKCfg");
    archiv.Open();
    archiv.Edit();
    archiv.FieldByName("WKApp").SetValue("AM");
    archiv.Post();
    archiv.Close();
    QDir(daten).mkdir("Fotos");
    QDir(daten).mkdir("Kaputt");
    ReplaceFile(daten + "/Kaputt/WKCfg.dat", "no table");

    EXPECT_EQ(List(daten, "QV"), QStringList("Pokal|Pokal|2024-05-12 00:00:00|    9:30|-1"));
    EXPECT_EQ(List(daten, "AM"), QStringList("Archiv||||-1"));
    EXPECT_EQ(List(daten + "/none", "QV"), QStringList());
}

TEST(WKFolders, AZeroTimeDamagedOnDiskIsDetected) {
    const Competition wk = Competition::With();
    const QString file = wk.Verz() + "/WKCfg.dat";
    const auto write = [&](int nullzeit) {
        wk.Daten().NullZeit = nullzeit;
        wk.Daten().WriteWKCfg(0);
        GetDefaultSession().DropConnections();
        return ReadWholeFile(file);
    };
    const QByteArray former = write(9 * Zeit::Stunde);
    QByteArray table = write(10 * Zeit::Stunde);
    EXPECT_EQ(TidyAndInspectWKFolder(wk.Verz(), "QV", true), wiThisApp);
    GetDefaultSession().DropConnections();
    const auto last = std::mismatch(table.rbegin(), table.rend(), former.rbegin());
    ASSERT_NE(last.first, table.rend());
    *last.first = *last.second;
    ReplaceFile(file, table);
    EXPECT_EQ(TidyAndInspectWKFolder(wk.Verz(), "QV", true), wiUnreadable);
}

TEST(WKFolders, OnlyStaleLockFilesAreDeleted) {
    const Competition wk = Competition::With();
    const QDir daten(DatenVerz(wk));
    daten.mkdir("Fotos");
    ReplaceFile(daten.filePath("kartei.lck"), "");
    ReplaceFile(daten.filePath("Fotos/tessari.znlc"), "");
    const TFileLock inUse(daten.filePath("tessari.znlc"));
    List(daten.path(), "QV");
    EXPECT_TRUE(daten.exists("tessari.znlc"));
    EXPECT_FALSE(daten.exists("kartei.lck"));
    EXPECT_FALSE(daten.exists("Fotos/tessari.znlc"));
}

TEST(WKFolders, AReadableLockStaysWhileAnotherPCDeletesLeftovers) {
    const QTemporaryDir folder;
    const QString name = folder.filePath("open.lck");
    for (int i = 0; i < 200; ++i) {
        std::atomic<bool> isDone = false;
        std::thread other([&] {
            while (!isDone && !DeleteUnusedFile(name)) {
            }
        });
        TFileLock lock(name, 1000);
        EXPECT_NO_THROW(lock.AllowReading());
        isDone = true;
        other.join();
        ASSERT_TRUE(QFileInfo::exists(name)) << i;
    }
}

TEST(WKFolders, OnlyCompetitionsOfTheApplicationAreAccepted) {
    const Competition wk = Competition::With();
    EXPECT_TRUE(TidyAndTestWKOfApp(wk.Verz(), "QV", false));
    EXPECT_EQ(LastInspectedWK().Bez, "Pokal");
    EXPECT_EQ(LastInspectedWK().Nullzeit.RptText(), "10:00");
    EXPECT_FALSE(TidyAndTestWKOfApp(wk.Verz(), "AM", false));
    EXPECT_FALSE(TidyAndTestWKOfApp("", "QV", false));
    EXPECT_EQ(LastInspectedWK().Verz, "");
}

TEST(WKFolders, EmptyLogFoldersOfOtherCompetitionsAreDeleted) {
    const Competition wk = Competition::With();
    const QDir logs(AppCfg().GetAppSettingsSubVerz("Logs"));
    for (const char* name : {"Alt", "Pokal", "Voll/Ordner"}) logs.mkpath(name);
    EXPECT_EQ(GetLogVerzName("D:\\Daten\\Pokal\\").remove("_R"), logs.path() + "/Pokal/");
    RemoveObsoleteLogVerz("");
    EXPECT_TRUE(logs.exists("Alt"));
    RemoveObsoleteLogVerz(wk.Verz());
    EXPECT_FALSE(logs.exists("Alt"));
    EXPECT_TRUE(logs.exists("Pokal"));
    EXPECT_TRUE(logs.exists("Voll"));
}

} // namespace
