/*
 * Covers what a session manages: the databases shared by its clients, its name, its passwords and
 * the settings it passes to the engine. A TTestClient stands for a table that connects to a
 * database by folder name, and the tests compare which database object it receives. Databases come
 * and go with their clients, so the lifetime of each client matters to the counts. Some tests
 * change the process-wide current folder.
 */
#include "EngineComponents.h"

#include <QDir>

class KarteiSession : public EngineComponents {
protected:
    // Runs before the base fixture is torn down, so the process has left the test folder by then
    // and later tests start where this one did.
    ~KarteiSession() override { QDir::setCurrent(start_); }

private:
    const QString start_ = QDir::currentPath();
};

// --- Databases ---

TEST_F(KarteiSession, OneDatabaseForEachFolder) {
    QDir(Path()).mkdir("Wk 1");
    const QString folder = Path("Wk 1");
    TTestClient first(folder);
    // Slashes, case, outer blanks and a trailing separator make no difference. Each client here
    // lasts for one comparison; first holds the database open throughout and so also determines
    // its name.
    for (QString name : {folder + "/", QString(folder).replace('/', '\\'), folder.toUpper(),
                         " " + folder + "\\ "}) {
        EXPECT_EQ(TTestClient(name).Database, first.Database) << name.toStdString();
    }
    EXPECT_EQ(first.Database->DatabaseName(), folder);
    EXPECT_EQ(first.Database->Directory(), folder);

    TTestClient memory("Memory");
    EXPECT_NE(memory.Database, first.Database);
    EXPECT_TRUE(memory.Database->Handle()->InMemory());
    for (const char* name : {" memory ", "\\MEMORY\\"}) {
        EXPECT_EQ(TTestClient(name).Database, memory.Database) << name;
    }
    // One folder and one memory database: none of the other spellings has left an entry behind.
    EXPECT_EQ(Session.DatabaseCount(), 2);
}

TEST_F(KarteiSession, WithoutAFolderTheCurrentFolderIsUsed) {
    QDir(Path()).mkdir("A");
    QDir(Path()).mkdir("B");
    QDir::setCurrent(Path("A"));
    TTestClient a("");
    // A bare name without a path leads to the current folder as well.
    EXPECT_EQ(TTestClient("WK").Database, a.Database);
    CreateTable(*a.Database, "Klub");
    QDir::setCurrent(Path("B"));
    // The empty name is resolved at each connect, so after the change of folder it means B, while
    // the existing database stays with A.
    EXPECT_NE(TTestClient("").Database, a.Database);
    EXPECT_EQ(Session.GetTableNames(""), QStringList());
    EXPECT_EQ(Session.GetTableNames("../a"), QStringList("Klub"));
}

TEST_F(KarteiSession, TheLastDisconnectRemovesTheDatabaseUnlessItIsKept) {
    for (const bool keep : {true, false}) {
        Session.KeepConnections = keep;
        const QString folder = Path(keep ? "A" : "B");
        QDir(Path()).mkdir(folder);
        TTestClient first(folder), second(folder);
        first.Disconnect();
        EXPECT_TRUE(second.Database->Connected());
        second.Disconnect();
        EXPECT_EQ(Session.FindDatabase(folder) != nullptr, keep);
    }
    TTestClient table("Memory");
    // A was kept without clients and B is already gone. The call removes the idle A but leaves
    // Memory, which still has a client.
    Session.DropConnections();
    EXPECT_EQ(Session.DatabaseCount(), 1);
    EXPECT_TRUE(table.Database->Connected());
}

TEST_F(KarteiSession, TheFolderMayBeCreatedLater) {
    const QString folder = Path("Neu");
    // A missing folder yields an empty list, not an error, and this early query must not hide the
    // tables made there later.
    EXPECT_EQ(Session.GetTableNames(folder), QStringList());
    QDir(Path()).mkdir("Neu");
    TTestClient table(folder);
    CreateTable(*table.Database, "Klub");
    EXPECT_EQ(Session.GetTableNames(folder), QStringList("Klub"));
}

// --- Closing ---

TEST_F(KarteiSession, ClosingClosesEveryTable) {
    TTestClient first(Path()), refusing(Path()), last("Memory");
    // One client throws while closing and another tries to reopen. Close must still detach all
    // three; the error it passes on is the last one, not "no".
    refusing.OnClose = [] { throw EDatabaseError("no"); };
    last.OnClose = [&] { last.Open("Memory"); };
    EXPECT_EQ(ErrorOf([&] { Session.Close(); }),
              "Cannot perform this operation on an inactive session"); // thrown by the last table
    for (const TTestClient* table : {&first, &refusing, &last}) {
        EXPECT_EQ(table->Database, nullptr);
    }
    EXPECT_FALSE(Session.Active());
    EXPECT_EQ(Session.DatabaseCount(), 0);
    // Removed so that these clients can close normally from here on. Opening one of them then
    // activates the session again by itself.
    refusing.OnClose = last.OnClose = nullptr;
    first.Open(Path());
    EXPECT_TRUE(Session.Active());
}

// --- Names ---

TEST_F(KarteiSession, NamesMustBeUniqueAndStayFixedWhileOpen) {
    TKarteiSession other;
    EXPECT_EQ(ErrorOf([&] { other.Open(); }), "Session name is missing");
    EXPECT_EQ(ErrorOf([&] { other.SetSessionName("DEFAULT"); }),
              "Session name 'DEFAULT' already exists");
    // A free name is accepted while the session is closed; once it is open, the refused change
    // must leave the old name in place.
    other.SetSessionName("Export");
    other.Open();
    EXPECT_EQ(ErrorOf([&] { other.SetSessionName("Import"); }),
              "Cannot perform this operation on an active session");
    EXPECT_EQ(other.SessionName(), "Export");
}

TEST_F(KarteiSession, AutomaticNamesAreNumbered) {
    TKarteiSession first, second;
    for (TKarteiSession* session : {&first, &second}) {
        session->SetName("Main");
        session->SetAutoSessionName(true);
    }
    EXPECT_EQ(first.SessionName(), "Main_1");
    EXPECT_EQ(second.SessionName(), "Main_2");
    EXPECT_EQ(ErrorOf([&] { second.SetSessionName("Other"); }),
              "Cannot perform this operation on the active auto-session");
    second.SetName("Side");
    // A new component name replaces the front part, but the number 2 stays with the session.
    EXPECT_EQ(second.SessionName(), "Side_2");
    // Gives up number 1, which the next automatic session takes. That one has no component name,
    // so only "_1" remains.
    first.SetAutoSessionName(false);
    TKarteiSession third;
    third.SetAutoSessionName(true);
    EXPECT_EQ(third.SessionName(), "_1");
}

// --- Passwords and settings ---

TEST_F(KarteiSession, AsksForPasswordsOfEncryptedTables) {
    EXPECT_EQ(ErrorOf([&] { Session.AddPassword("Lauf"); }),
              "Cannot perform this operation on an inactive session");
    Session.Open();
    Session.AddPassword("Läufer");
    TTestClient client("Memory");
    kartei::TKarteiDatabaseManager& database = *client.Database->Handle();
    kartei::TKarteiTableDefinition definition =
        kartei::TestTable().Field("Nr", kartei::dtInteger).Definition;
    definition.Encrypted = true;
    // The engine compares single-byte text, so ä is written as E4 here to match the QString given
    // to AddPassword.
    definition.Password = "L\xE4ufer";
    database.CloseTable(database.CreateTable("Geheim", definition, {}));

    // Closes the table again after a successful open, so each call has to pass the password check
    // anew. A result of 0 means no error.
    const auto open = [&] {
        return kartei::EngineErrorOf(
            [&] { database.CloseTable(database.OpenTable("Geheim", {})); });
    };
    EXPECT_EQ(open(), 0);
    Session.RemovePassword("Läufer");
    EXPECT_EQ(open(), kartei::KARTEI_NOTSUFFTABLERIGHTS);
    // Called when no known password fits. It adds the right one and returns true, upon which the
    // open succeeds.
    Session.OnPassword = [](TKarteiSession& session) {
        session.AddPassword("Läufer");
        return true;
    };
    EXPECT_EQ(open(), 0);
}

TEST_F(KarteiSession, SettingsReachTheOpenSession) {
    EXPECT_TRUE(Session.PrivateDir().endsWith('/'));
    // Set before the handle is fetched, the others after it, so both ways for a setting to reach
    // the engine are covered.
    Session.SetLockRetryCount(7);
    kartei::TKarteiSessionManager& handle = Session.Handle();
    Session.SetLockWaitTime(30);
    Session.SetProgressSteps(101);
    Session.SetPrivateDir(Path().replace('/', '\\'));
    EXPECT_EQ(handle.LockRetries, 7);
    EXPECT_EQ(handle.LockWait, 30);
    // The requested 101 is not taken over; the engine holds 20.
    EXPECT_EQ(handle.Progress, 20);
    // The folder was given with backslashes and no trailing separator; Folder / "" is the same
    // path with one.
    EXPECT_EQ(handle.PrivateDirectory(), Folder / "");
}
