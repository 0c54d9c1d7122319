/*
 * Checks how the server's configuration is kept in its file: what a fresh one holds, which changes
 * are saved, which formats can be read, and what happens to the files when reading or saving
 * fails. The fixture owns a temporary folder, the engine settings and one configuration object.
 * Start replaces that object with a new one that reads the file, so a test calls it to imitate a
 * restart, and whatever wasn't saved is gone. For exact comparisons the tests build the file's
 * bytes themselves, as a body that is compressed, encrypted and put behind the version number.
 */
#include "engine/remote/server/config/ConfigFormat.h"
#include "support/engine/DiskLimit.h"
#include "support/engine/TestServer.h"

#include <gmock/gmock.h>

using namespace kartei;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using TOutcome = TKarteiServerConfiguration::TOutcome;

namespace {

// The tests compare the whole list of errors with this text, so a second message in the same start
// also fails them.
const char* const Unreadable =
    "Configuration file corrupted or invalid, server starting using default settings";

class Configuration : public testing::Test {
protected:
    Configuration() {
        TTestServer::MakeServer(FEngine, FFolder / "");
        Start();
    }
    // Emplacing destroys the previous configuration first, so nothing in memory passes from one
    // start to the next. Changed engine settings need another Start before a test can rely on
    // them. The errors are cleared here, so FErrors covers just the time since the latest start.
    void Start() {
        FErrors.clear();
        C.emplace(FEngine, [this](const std::string& text) { FErrors.push_back(text); });
        C->ReadFromFile();
    }
    // The temporary stream is closed at the end of the statement, so the bytes are in the file
    // before the next step reads it. Existing content is replaced.
    void WriteFile(const std::string& bytes) { std::ofstream(FFile, std::ios::binary) << bytes; }
    // Leaves out the names, so that a test can ask whether some data still exists under whatever
    // name the server gave it.
    std::vector<std::string> AllContents() const {
        std::vector<std::string> contents;
        for (const auto& [name, content] : FilesOfFolder(FFolder / "")) contents.push_back(content);
        return contents;
    }
    // Returns a configuration file of that version with the given body.
    std::string FileOf(TKarteiVersion version, const std::string& body) {
        // The order matters: the body is compressed first and then encrypted in place. The version
        // goes in front unencrypted.
        TKarteiBytes rest = DeflateBuffer(TKarteiBytes(body.begin(), body.end()), 9);
        TKarteiPassword("leitung", MakeBlowfishCipher).Encrypt(rest.data(), rest.size());
        return Raw(version) + std::string(rest.begin(), rest.end());
    }
    // Joins the bytes of the values as they lie in memory. The type of each argument decides its
    // width in the file: true takes one byte, W{7} two, 1 four and 1. eight. Writing 7 instead of
    // W{7} would therefore shift everything behind it. At least one value is needed, since the
    // fold has no result for none.
    template <class... T>
    static std::string Raw(T... values) {
        return (std::string(reinterpret_cast<const char*>(&values), sizeof values) + ...);
    }
    // A text is its length as an int and then its characters, without a final zero: "Eva" takes 4
    // + 3 = 7 bytes.
    static std::string Text(const std::string& text) { return Raw(int(text.size())) + text; }
    static std::string BodyOf(TKarteiVersion version) {
        // Yields the bytes only for versions that already have the field. With first = 40900, a
        // body of version 40500 gets nothing and one of 42200 gets the field.
        const auto from = [&](int first, const std::string& bytes) {
            return version >= first ? bytes : "";
        };
        using W = std::uint16_t;
        // Lists start with their number of entries, so Raw(1) + Text("10.*") is a list with one
        // address. The order in the file isn't that of the structures: the user's "Eva A" comes
        // before the password here but is the last member of TKarteiConfigUser. The long literal
        // needs its explicit length of 23, because it contains zero bytes and would otherwise end
        // at the first one. In it, \44 is octal for the 36 that the test expects in the event,
        // with seven flags before it and the 6 and twelve flags behind it.
        return Raw(1) + Text("10.*") + Raw(0, true, W{100}, W{61}, W{2}, W{3}, W{4}) + Text("t") +
               Raw(1) + Text("Eva") + Text("Eva A") + Text("pw") + Text("d") + Raw(true) +
               from(40900, Raw(W{7})) + Raw(1) + Text("WK") + from(42200, Text("dd")) +
               Text("a\\b") + Raw(1) + Text("E*") + Raw(5) +
               from(40500,
                    Raw(1) + Text("P") + from(42300, Text("pd")) + Raw(1) + Text("*") + Raw(1)) +
               Raw(1) + Text("Ev") + Text("ed") + Raw(rtWeekly, 1., 2., .25, .5, W{9}) +
               std::string("\0\1\0\1\0\0\0\0\1\44\6\1\0\0\0\0\0\0\0\0\0\0\1", 23) + Raw(3.5);
    }

    // The order of these members matters. FFile is made from FFolder, and C comes last so that it
    // is destroyed before the error list that its callback fills.
    TTempFolder FFolder;
    const std::string FFile = FFolder / "server.scf";
    TKarteiEngineManager FEngine;
    std::vector<std::string> FErrors;
    std::optional<TKarteiServerConfiguration> C;
};

} // namespace

TEST_F(Configuration, HasAnAdministratorAndIsSavedAtTheFirstChange) {
    // The case of a user's name doesn't count, but that of the password does.
    EXPECT_TRUE(C->LoginUser("ADMIN", "geheim"));
    EXPECT_FALSE(C->LoginUser("Admin", "Geheim"));
    EXPECT_TRUE(C->CheckForAdministrator("Admin"));
    EXPECT_TRUE(C->CheckIPAddress("10.0.0.1"));
    EXPECT_FALSE(C->AddUser("admin", {}));
    // Nothing has changed since the start, so even an explicit save creates no file.
    C->WriteToFile();
    EXPECT_THAT(AllContents(), IsEmpty());

    C->AddUser("Eva", {});
    // Each accepted change is saved at once. The second one must turn the file of the first into
    // the backup, which is therefore one change behind.
    const std::string first = ContentOfFile(FFile);
    C->AddUser("Udo", {});
    EXPECT_THAT(FileNamesOfFolder(FFolder / ""), ElementsAre("server.scb", "server.scf"));
    EXPECT_EQ(ContentOfFile(FFolder / "server.scb"), first);
    // The files contain passwords, so both the current one and the backup may be read and written
    // by their owner alone.
    for (const auto& file : std::filesystem::directory_iterator(FFolder / ""))
        EXPECT_EQ(static_cast<int>(file.status().permissions()), 0600);
    EXPECT_THAT(FErrors, IsEmpty());
}

TEST_F(Configuration, HasNoAdministratorWithoutAPassword) {
    FEngine.ServerDefaultAdminPassword = "";
    // The constructor has already started a configuration with the former setting, so a new one is
    // needed.
    Start();
    EXPECT_THAT(C->GetUserList(), IsEmpty());
}

TEST_F(Configuration, ReadsEachVersionAndWritesTheSameBytes) {
    // The versions lie at the limits used in BodyOf. 40400 is still without procedures, for
    // instance, and 40500 has them. The newest must come last, because the comparison after the
    // loop uses the configuration read in the last round.
    for (const TKarteiVersion version : {40000, 40400, 40500, 40900, 42200, 42300, 45100}) {
        SCOPED_TRACE(version);
        WriteFile(FileOf(version, BodyOf(version)));
        Start();
        ASSERT_THAT(FErrors, IsEmpty());
        EXPECT_EQ(C->GetServer(), (TKarteiServerSettings{true, 100, 61, 2, 3, 4, "t", {"10.*"}}));
        // Before 40900 the file has no number for the user, and 100 is expected in its place.
        // Later files supply the 7.
        EXPECT_EQ(C->GetUser("Eva"),
                  (TKarteiConfigUser{"pw", "d", true, std::uint16_t(version < 40900 ? 100 : 7),
                                     "Eva A"}));
        EXPECT_EQ(C->GetDatabase("WK"),
                  (TKarteiConfigDatabase{version < 42200 ? "" : "dd", "a\\b", {{"E*", 5}}}));
        // Udo isn't named in the file. He is covered by the entry "*" of the procedure, which
        // exists from 40500 on.
        EXPECT_EQ(C->CheckForProcedure("Udo", "P"), version > 40400);
        const TKarteiEventSettings event = {"ed",
                                            rtWeekly,
                                            1,
                                            2,
                                            .25,
                                            .5,
                                            9,
                                            {0, 1, 0, 0, 0, 0, 1},
                                            36,
                                            6,
                                            {1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}};
        EXPECT_EQ(C->GetEvent("Ev"), (TKarteiConfigEvent{event, 3.5}));
    }
    // Without this, the comparison could succeed with the bytes that the test itself wrote.
    // Setting the password that Eva already has changes no data but makes the server save.
    std::filesystem::remove(FFile);
    C->ModifyUserPassword("Eva", "pw");
    EXPECT_EQ(ContentOfFile(FFile), FileOf(45100, BodyOf(45100)));
}

TEST_F(Configuration, EachChangeSurvivesARestart) {
    // The argument is evaluated before the call, so the change is made in the old configuration,
    // and only then does Start replace it. Everything checked afterwards has been read from the
    // file.
    const auto done = [&](bool result) { return Start(), result; };
    EXPECT_TRUE(done(C->AddUser("eva", {"a"})));
    EXPECT_TRUE(done(C->ModifyUser("ADMIN", {"b", "d", false, 3})));
    // ModifyUser was given no fifth value, and the administrator's description is kept.
    EXPECT_EQ(C->GetUser("Admin"), (TKarteiConfigUser{"b", "d", false, 3, "Server Administrator"}));
    EXPECT_TRUE(done(C->AddDatabase("WK", "", "") == TOutcome::Done));
    // The missing folders are created, parents included. The path is stored with backslashes, but
    // CheckForDatabase returns it in the platform's form with a final slash.
    EXPECT_TRUE(done(C->ModifyDatabase("wk", "neu", FFolder / "a/b") == TOutcome::Done));
    EXPECT_TRUE(std::filesystem::is_directory(FFolder / "a/b"));
    EXPECT_THAT(C->GetDatabase("WK")->Path, testing::EndsWith("\\a\\b"));
    EXPECT_TRUE(done(C->AddDatabaseUser("WK", "Eva", 2)));
    EXPECT_TRUE(done(C->ModifyDatabaseUser("WK", "EVA", 3)));
    EXPECT_EQ(C->CheckForDatabase("eva", "WK"), FFolder / "a/b/");
    EXPECT_TRUE(done(C->AddProcedure("P", "")));
    EXPECT_TRUE(done(C->ModifyProcedure("p", "neu")));
    EXPECT_TRUE(done(C->AddProcedureUser("P", "Eva", 0)));
    EXPECT_TRUE(done(C->ModifyProcedureUser("P", "Eva", 1)));
    EXPECT_TRUE(done(C->DeleteUser("Eva")));
    EXPECT_THAT(C->GetUserList(), ElementsAre("Admin"));
    // Deleting a user leaves the entries in databases and procedures alone. They are names or
    // patterns of their own, not references to a user.
    EXPECT_EQ(C->GetDatabaseUser("WK", "Eva"), 3);
    EXPECT_EQ(C->GetProcedure("P"), (TKarteiConfigProcedure{"neu", {{"Eva", 1}}}));

    EXPECT_TRUE(done(C->DeleteDatabaseUser("WK", "Eva") && C->DeleteProcedureUser("P", "Eva")));
    EXPECT_THAT(*C->GetDatabaseUserList("WK"), IsEmpty());
    EXPECT_THAT(*C->GetProcedureUserList("P"), IsEmpty());
    EXPECT_TRUE(done(C->DeleteDatabase("WK") && C->DeleteProcedure("P")));
    EXPECT_FALSE(C->GetDatabase("WK") || C->GetProcedure("P"));
}

TEST_F(Configuration, RefusedChangesWriteNothing) {
    C->AddDatabase("WK", "", "");
    C->AddDatabaseUser("WK", "E*", 1);
    // Taken after the setup and with the contents, so that even a needless save, which would
    // replace the backup, is noticed.
    const auto before = FilesOfFolder(FFolder / "");
    EXPECT_EQ(C->AddDatabase("wk", "", FFolder / "new"), TOutcome::NameError);
    EXPECT_EQ(C->ModifyDatabase("X", "", FFolder / "new"), TOutcome::NameError);
    // FFile is an ordinary file by now, so no folder can be created below it.
    EXPECT_EQ(C->AddDatabase("X", "", FFile + "/below"), TOutcome::DirectoryError);
    EXPECT_FALSE(C->AddDatabaseUser("WK", "e*", 2) || C->AddDatabaseUser("X", "Eva", 2));
    // Entries are changed by their own text, not by what they match: "E*" applies to Eva, but
    // there is no entry "Eva". The case doesn't count here either, so "e*" above is a duplicate.
    EXPECT_FALSE(C->ModifyDatabaseUser("WK", "Eva", 2) || C->DeleteDatabaseUser("WK", "Eva"));
    EXPECT_FALSE(C->ModifyUser("Eva", {}) || C->DeleteUser("Eva") || C->ModifyEvent("Ev", {}));
    EXPECT_EQ(FilesOfFolder(FFolder / ""), before);
    EXPECT_THAT(C->GetAllDatabaseList(), ElementsAre("WK"));
}

TEST_F(Configuration, LastRunOfAnEventIsItsStartTime) {
    C->AddEvent("Ev", {});
    C->ModifyEventInProgress("Ev", true);
    const TKarteiDateTime start = C->GetEvent("Ev")->StartRun;
    // Unless the clock has moved on, the start time and the time of the next call would be equal,
    // and the test couldn't tell which one was stored.
    ASSERT_TRUE(Eventually([&] { return Now() != start; }));
    C->ModifyEventLastRun("Ev");
    // New settings for a running event must lose neither its progress flag nor the time of its
    // last run.
    C->ModifyEvent("Ev", {"neu"});
    EXPECT_TRUE(C->GetEvent("Ev")->InProgress);
    Start();
    EXPECT_EQ(C->GetEvent("Ev"), (TKarteiConfigEvent{{"neu"}, start}));
    EXPECT_TRUE(C->DeleteEvent("ev"));
    EXPECT_THAT(C->GetEventList(), IsEmpty());
}

TEST_F(Configuration, AddressesAndRights) {
    C->ModifyServer({.AuthorizedAddresses = {"192.168.*"}, .BlockedAddresses = {"192.168.1.7"}});
    EXPECT_TRUE(C->CheckIPAddress("192.168.1.70"));
    EXPECT_FALSE(C->CheckIPAddress("192.168.1.7") || C->CheckIPAddress("10.0.0.1"));

    for (const char* name : {"Alle", "Eigene", "Keine"}) C->AddDatabase(name, "", "");
    C->AddDatabaseUser("Alle", "Bob", AdminRights);
    C->AddDatabaseUser("Alle", "*", RightsOf(drRead));
    C->AddDatabaseUser("Eigene", "b*", RightsOf(drInsert));
    // The result is the right to read from "*", although Bob's own entry has all rights and was
    // added earlier. The order of adding therefore doesn't decide.
    EXPECT_EQ(C->GetDatabaseRights("Bob", "Alle"), 1); // the first matching entry decides
    EXPECT_EQ(C->GetDatabaseRights("Bob", "Eigene"), 2);
    EXPECT_EQ(C->GetDatabaseRights("Eva", "Eigene"), 0);
    // An administrator needs no entry: 2047 has all eleven lowest bits set.
    EXPECT_EQ(C->GetDatabaseRights("Admin", "Keine"), 2047);
    // Bob may insert into "Eigene" but not read it, and that isn't enough to open or list it.
    // Being an administrator doesn't help with a database that doesn't exist.
    EXPECT_FALSE(C->CheckForDatabase("Bob", "Eigene") || C->CheckForDatabase("Admin", "Fehlt"));
    EXPECT_THAT(C->GetDatabaseList("Bob"), ElementsAre("Alle"));
    EXPECT_THAT(C->GetDatabaseList("Admin"), ElementsAre("Alle", "Eigene", "Keine"));
    C->AddProcedure("P", "");
    EXPECT_THAT(C->GetProcedureList("Bob"), IsEmpty());
    EXPECT_THAT(C->GetProcedureList("Admin"), ElementsAre("P"));
}

TEST_F(Configuration, NoCopyOfAnUnreadableFileIsLost) {
    const std::string body = BodyOf(45100), good = FileOf(45100, body);
    // The files are, in order: cut in half, empty, older than the oldest version read above, one
    // byte short, with a huge count and no entries, and with a text of length -1.
    for (const std::string& damaged :
         {good.substr(0, good.size() / 2), std::string(), FileOf(39900, body),
          FileOf(45100, body.substr(0, body.size() - 1)), FileOf(45100, Raw(INT32_MAX)),
          FileOf(45100, Raw(1, -1))}) {
        // Each round needs an empty folder, or the files kept in the previous one would be found
        // again.
        std::filesystem::remove_all(FFolder / "");
        std::filesystem::create_directory(FFolder / "");
        WriteFile(damaged);
        std::ofstream(FFolder / "server.scb", std::ios::binary) << good;
        Start();
        // The intact backup isn't loaded in place of the damaged file. The server reports the
        // problem and starts with its defaults.
        EXPECT_THAT(FErrors, ElementsAre(Unreadable));
        EXPECT_THAT(C->GetUserList(), ElementsAre("Admin"));
        EXPECT_THAT(C->GetServer().AuthorizedAddresses, ElementsAre("*"));

        // One save would move the damaged file to the backup's place, and the next would replace
        // it. Three saves show that both old files are kept beyond that.
        for (const char* name : {"A", "B", "C"}) C->AddUser(name, {});
        EXPECT_THAT(AllContents(), testing::IsSupersetOf({damaged, good}));
        Start();
        EXPECT_THAT(C->GetUserList(), ElementsAre("A", "Admin", "B", "C"));
    }
}

TEST_F(Configuration, AWrongPasswordLosesNoData) {
    C->AddUser("Eva", {});
    FEngine.ServerConfigPassword = "anders";
    Start();
    EXPECT_THAT(FErrors, ElementsAre(Unreadable));
    // The configuration in memory holds just the defaults now. Writing them must not cost the data
    // that the right password can still open.
    C->WriteToFile();
    // The case of this password doesn't count.
    FEngine.ServerConfigPassword = "LEITUNG";
    Start();
    EXPECT_THAT(C->GetUserList(), Contains("Eva"));
}

TEST_F(Configuration, AFullDiskLeavesTheFilesAndIsTriedAgain) {
    C->AddUser("Eva", {});
    // The second user is needed so that a backup exists, too.
    C->AddUser("Udo", {});
    const auto before = FilesOfFolder(FFolder / "");
    {
        // The limit ends with this block, so the later save can succeed.
        const TDiskLimit full(20);
        // The change is accepted and stays in memory although it couldn't be saved. The failure is
        // reported through the error callback.
        EXPECT_TRUE(C->AddUser("Zoe", {}));
    }
    EXPECT_THAT(FErrors,
                ElementsAre(StartsWith("Server could not save configuration file to disk - ")));
    EXPECT_EQ(FilesOfFolder(FFolder / ""), before);
    // Works without another change, because the failed save is still pending.
    C->WriteToFile();
    Start();
    EXPECT_THAT(C->GetUserList(), Contains("Zoe"));
}
