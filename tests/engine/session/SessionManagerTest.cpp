/*
 * Tests what a session keeps for its user: the private directory, the open databases and the known
 * passwords. Opening a database that is already open returns the same object and counts one more
 * use, so it takes as many closes as opens until it is gone. Passwords are found by their text or
 * by a digest, and a password pointer stays usable after the session has dropped the password.
 */
#include "engine/files/SysFiles.h"
#include "support/engine/EngineFixture.h"

using namespace kartei;

class SessionManager : public EngineFixture {};

TEST_F(SessionManager, PrivateDirectoryDefaultsToTheCurrentOne) {
    // Surrounding spaces are removed and the final slash is added.
    Session->SetPrivateDirectory("  /tmp/privat ");
    EXPECT_EQ(Session->PrivateDirectory(), "/tmp/privat/");
    Session->SetPrivateDirectory("");
    EXPECT_EQ(Session->PrivateDirectory(), SysCurrentDir());
}

TEST_F(SessionManager, AFolderIsOneDatabase) {
    std::string withoutSlash = Folder / "";
    withoutSlash.pop_back();
    TKarteiDatabaseManager& database = Session->OpenDatabase("WK", Folder / "", false, true);
    EXPECT_EQ(database.Directory(), Folder / "");
    // Neither case nor a missing slash makes a different database, but another name does, even in
    // the same folder.
    EXPECT_EQ(&Session->OpenDatabase("wk", withoutSlash, false, true), &database);
    EXPECT_EQ(database.UseCount, 2);

    TKarteiDatabaseManager& other = Session->OpenDatabase("Archiv", Folder / "", false, true);
    EXPECT_NE(&other, &database);
    Session->CloseDatabase(other);

    Session->CloseDatabase(database);
    // The first close only takes the use count from 2 to 1.
    EXPECT_TRUE(Session->HasOpenDirectories());
    Session->CloseDatabase(database);
    EXPECT_FALSE(Session->HasOpenDirectories());
}

TEST_F(SessionManager, LongNamesAreFoundAgain) {
    const std::string name(80, 'x');
    TKarteiDatabaseManager& database = Session->OpenDatabase(name, Folder / "", false, true);
    EXPECT_EQ(&Session->OpenDatabase(name, Folder / "", false, true), &database);
}

TEST_F(SessionManager, MemoryHasNoFolder) {
    TKarteiDatabaseManager& memory = Session->OpenDatabase("memory", "", false, true);
    EXPECT_TRUE(memory.InMemory());
    EXPECT_EQ(memory.Directory(), "");
    EXPECT_EQ(&Session->OpenDatabase("Memory", "", false, true), &memory);
}

TEST_F(SessionManager, PasswordsAreKnownByTheirCheckValue) {
    // Adding it twice counts once, as a single DeletePassword removes it below. Case matters, and
    // an empty password isn't kept.
    Session->AddPassword("geheim");
    Session->AddPassword("geheim");
    Session->AddPassword("Geheim");
    Session->AddPassword("");
    const TKarteiPasswordPtr password = Session->GetDataPassword("geheim");
    EXPECT_EQ(Session->GetPasswordForDigest(password->VerificationDigest()), password);
    EXPECT_FALSE(Session->CheckForPassword(""));

    // Tables that were opened with the password stay open.
    Session->DeletePassword("geheim");
    EXPECT_EQ(Session->GetPasswordForDigest(password->VerificationDigest()), nullptr);
    EXPECT_TRUE(Session->CheckForPassword("Geheim"));
    // Only whole blocks of 16 bytes are encrypted, so the last 4 of these 20 bytes stay as they
    // are.
    std::string text = "zwanzig Bytes lang..";
    password->Encrypt(text.data(), text.size());
    EXPECT_NE(text.substr(0, 16), "zwanzig Bytes la");
    EXPECT_EQ(text.substr(16), "ng..");
    password->Decrypt(text.data(), text.size());
    EXPECT_EQ(text, "zwanzig Bytes lang..");

    Session->DeleteAllPasswords();
    EXPECT_FALSE(Session->CheckForPassword("Geheim"));
}

TEST_F(SessionManager, AskingForAPasswordFailsWithoutAHandler) {
    EXPECT_FALSE(Session->AskForPassword());
}
