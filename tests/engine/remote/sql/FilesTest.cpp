/*
 * Checks which files a client may name when it exports, imports, backs up or restores on the
 * server. The fixture puts a text file beside the folder of the database and lists names that
 * belong to the engine. The tests try these names with different rights, through direct calls, SQL
 * statements and raw requests, and then read the files and tables to see that a refused request
 * changed nothing. The error expected for a refusal is 11288.
 */
#include "RemoteSql.h"
#include "engine/transfer/TextFiles.h"

#include <filesystem>
#include <fstream>

namespace kartei {
namespace {

// Binary mode keeps the line ends, so the tests can compare \r\n exactly.
std::string TextOf(const std::string& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

class RemoteFiles : public RemoteSql {
protected:
    RemoteFiles() {
        std::ofstream(Outside) << "7,Fremd\r\n";
        std::filesystem::create_directory(S.DatabaseFolder() + "Innen");
    }
    static TKarteiCursor& Table(TKarteiDatabaseManager& database) {
        TKarteiCursor& cursor = kartei::NewCursor(database);
        cursor.SetTableName("Teiln");
        cursor.OpenCursor();
        return cursor;
    }

    const std::string Outside = S.Folder / "fremd.txt";
    // Some of these differ from a plain engine name only in case, a trailing space or dot, or an
    // added suffix. Innen is the folder that the constructor creates, so it can't be a target
    // either.
    const std::vector<std::string> EngineFiles = {
        "Teiln.dat",     "teiln.IDX ", "Neu.blb", "Teiln.dbk",      "kartei.lck", "kartei.lck.jnl",
        "../server.scf", "andere.scb", "Innen",   "Teiln.dat~4711", "Teiln.dat."};
};

TEST_F(RemoteFiles, UsersExportAndImportInTheFolderOfTheDatabase) {
    TKarteiDatabaseManager& user = UserWith(AdminRights);
    TKarteiCursor& cursor = Table(user);
    // The backup must exist, since wk.bkp is among the refused names: an export may not replace
    // it.
    ASSERT_TRUE(user.Backup("wk.bkp", "", 0, {"Teiln"}));
    std::vector<std::string> refused = EngineFiles;
    refused.insert(refused.end(),
                   {Outside, "../fremd.txt", "..\\fremd.txt", "Innen/t.txt", "", "wk.bkp"});
    for (const std::string& name : refused) {
        SCOPED_TRACE(name);
        EXPECT_EQ(EngineErrorOf([&] { ExportTable(cursor, name, {1, 2}, {}); }), 11288);
        EXPECT_EQ(EngineErrorOf([&] { ImportTable(cursor, name, {1, 2}, {}); }), 11288);
        if (name.empty()) continue;
        EXPECT_EQ(ErrorOf(user, "EXPORT TABLE Teiln TO \"" + name + "\""), 11288);
        EXPECT_EQ(ErrorOf(user, "IMPORT TABLE Teiln FROM \"" + name + "\""), 11288);
    }
    // The 14 characters include the null. The whole name ends in .txt, but a C function would stop
    // at the null and open Teiln.dat.
    EXPECT_EQ(EngineErrorOf([&] { ExportTable(cursor, {"Teiln.dat\0.txt", 14}, {1}, {}); }), 11288);
    RunSql(user, "SELECT * INTO Memory\\Kopie FROM Teiln");
    // The name t.txt is refused for a table in Memory, although the same user may use it for Teiln
    // below.
    EXPECT_EQ(ErrorOf(user, "EXPORT TABLE Memory\\Kopie TO \"t.txt\""), 11288);
    EXPECT_EQ(TextOf(Outside), "7,Fremd\r\n");

    int percent = 0;
    cursor.OnProgress = [&](int done) { percent = done; };
    ExportTable(cursor, "t.txt", {2, 1}, {.Delimiter = ';', .Headers = true});
    EXPECT_EQ(percent, 100);
    EXPECT_EQ(TextOf(S.DatabaseFolder() + "t.txt"), "Name;Nr\r\n\"Berg\";1\r\n\"Altdorf\";2\r\n");
    ExportTable(*TestStatement(user, "SELECT Name, Nr + 2 FROM Teiln").Execute(), "q.txt", {1, 2},
                {});
    // The file holds Berg,3 and Altdorf,4. Column 0 skips the name and the number goes to field 1,
    // so the new rows have no name. An absolute path is accepted if it leads into the folder, and
    // Q.txt finds q.txt.
    ImportTable(cursor, S.DatabaseFolder() + "Q.txt", {0, 1}, {});
    EXPECT_EQ(RowsOf(cursor), Teams + std::string("|3,-|4,-"));
    EXPECT_EQ(EngineErrorOf([&] { ImportTable(Table(UserWith(0)), "t.txt", {2, 1}, {}); }), 11288);
}

TEST_F(RemoteFiles, AdministratorsExportAndImportAnywhere) {
    ImportTable(Table(Admin), Outside, {1, 2}, {});
    // Relative names start at the folder of the database, so this replaces the file just imported.
    // Its row 7 is now the third in the table.
    RunSql(Admin, "EXPORT TABLE Teiln TO \"../fremd.txt\" COLUMNS (Nr)");
    EXPECT_EQ(TextOf(Outside), "1\r\n2\r\n7\r\n");
}

TEST_F(RemoteFiles, BackupsLieAnywhereButReplaceOnlyBackups) {
    TKarteiDatabaseManager& saver = UserWith(RightsOf(drBackup));
    TKarteiDatabaseManager& restorer = UserWith(RightsOf(drRestore));
    const std::string backup = S.Folder / "wk.bkp";
    for (const std::string& name : EngineFiles) {
        SCOPED_TRACE(name);
        // Even the administrator may not write a backup over a file of the engine.
        for (TKarteiDatabaseManager* user : {&saver, &Admin})
            EXPECT_EQ(EngineErrorOf([&] { user->Backup(name, "", 0, {"Teiln"}); }), 11288);
        EXPECT_EQ(EngineErrorOf([&] { restorer.Restore(name, {"Teiln"}); }), 11288);
    }
    EXPECT_EQ(EngineErrorOf([&] { Admin.Backup(Outside, "", 0, {"Teiln"}); }), 11288);
    EXPECT_EQ(EngineErrorOf([&] { restorer.Backup(backup, "", 0, {"Teiln"}); }), 11288);
    // A file that is no backup gives an empty result or false here, not an exception.
    EXPECT_FALSE(restorer.BackupInfo(Outside));
    EXPECT_FALSE(restorer.Restore(Outside, {"Teiln"}));
    EXPECT_EQ(TextOf(Outside), "7,Fremd\r\n");

    std::vector<std::string> lines;
    const TKarteiBackupEvents events = {
        [&](const std::string& step, int) { lines.push_back(step); },
        [&](const std::string& line) { lines.push_back(line); }};
    EXPECT_TRUE(saver.Backup("../wk.bkp", "Vorher", 0, {}));
    // Replaces the backup written one line above, since both names mean the same file. The
    // description Mittag then shows that the second one is there.
    EXPECT_TRUE(saver.Backup(backup, "Mittag", 6, {"Teiln"}, events));
    EXPECT_THAT(lines, testing::IsSupersetOf({"Teiln (data)", "Backup of table Teiln completed"}));
    const TKarteiBackupInfo info = restorer.BackupInfo(backup).value();
    EXPECT_EQ(info.Description, "Mittag");
    EXPECT_THAT(info.Tables, testing::ElementsAre("Teiln"));

    RunSql(Admin, "DELETE FROM Teiln");
    EXPECT_EQ(EngineErrorOf([&] { saver.Restore(backup, {"Teiln"}); }), 11288);
    EXPECT_EQ(EngineErrorOf([&] { saver.BackupInfo(backup); }), 11288);
    // The table must still be empty, which shows that the refused restore didn't write anything
    // before it failed.
    EXPECT_EQ(Rows(Admin), "");
    EXPECT_TRUE(restorer.Restore(backup, {"Teiln"}));
    EXPECT_EQ(Rows(Admin), Teams);
}

TEST_F(RemoteFiles, RightsOnTheMemoryDatabaseGiveNoAccessToFiles) {
    const std::string backup = S.DatabaseFolder() + "wk.bkp";
    ASSERT_TRUE(Admin.Backup(backup, "", 0, {"Teiln"}));
    S.AddUser("Gast", 0);
    TKarteiDatabaseManager& memory = Open(S.Client("Gast"), "Memory");
    EXPECT_EQ(EngineErrorOf([&] { memory.BackupInfo(backup); }), 11288);
    EXPECT_EQ(EngineErrorOf([&] { memory.Restore(backup, {"Teiln"}); }), 11288);
    EXPECT_EQ(EngineErrorOf([&] { memory.Backup(backup, "", 0, {}); }), 11288);

    TRawPeer peer(S);
    ASSERT_EQ(peer.Open("Gast"), 0);
    // The name is longer than MaxNameLength, yet the request succeeds. The database it opens must
    // give no more access to backups than Memory itself.
    ASSERT_EQ(peer.Call(REQUEST_OPENDATADIR, std::string(MaxNameLength, '/') + "Memory", false), 0);
    EXPECT_EQ(peer.Call(REQUEST_BACKUPINFO, peer.Reply.Get<int>(), backup), 11288);

    TKarteiDatabaseManager& own = Open(Admin.Session(), "Memory");
    EXPECT_TRUE(own.Restore(backup, {"Teiln"}));
    EXPECT_EQ(Rows(own), Teams);
}

} // namespace
} // namespace kartei
