/*
 * Keeps the databases and passwords of one session. Opening a database that is already open
 * returns the same object and raises its UseCount, and CloseDatabase() removes the object when the
 * count drops to 0, so each opening needs one closing. If FServer is set, databases are opened by
 * the server and new passwords are sent there instead of being stored here. The engine finds the
 * password of an encrypted table by trying the stored ones on the table's check value.
 */
#include "engine/session/SessionManager.h"

#include "base/Text.h"
#include "engine/files/SysFiles.h"
#include "engine/session/EngineManager.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/Types.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

const int MaxDatabaseCount = 512;

bool PasswordEquals(const TKarteiPasswordPtr& password, std::string_view text) {
    return password->Text() == text;
}

} // namespace

TKarteiSessionManager::TKarteiSessionManager(TKarteiEngineManager& engine)
    : FEngine(engine), FPrivateDirectory(SysTempDir()), FDatabases(MaxDatabaseCount) {}

// Resets all databases before freeing the first one, since a statement can use cursors of other
// databases.
TKarteiSessionManager::~TKarteiSessionManager() {
    CallbackObject.reset(); // it may have databases open
    for (int handle = 0; TKarteiDatabaseManager* database = FDatabases.NextObject(handle);)
        ++database->UseCount; // otherwise, a statement could free it as its last user
    // The first pass calls Reset(false) for all databases before the second calls Reset(true) for
    // any. Errors are caught for each database, also because an exception that leaves a destructor
    // ends the program.
    for (const bool resetCursors : {false, true}) {
        int handle = 0;
        while (TKarteiDatabaseManager* database = FDatabases.NextObject(handle)) {
            try {
                database->Reset(resetCursors);
            } catch (const std::exception&) {
                // Ignore errors, so that the other databases are closed too.
            }
        }
    }
}

std::string TKarteiSessionManager::PrivateDirectory() const {
    return FPrivateDirectory.empty() ? SysCurrentDir() : FPrivateDirectory;
}

void TKarteiSessionManager::SetPrivateDirectory(std::string_view path) {
    FPrivateDirectory = AddTrailingSlash(path);
}

// Without compareNames, the directory alone decides whether a database is already open. A database
// that is found keeps its own KeepTablesOpen, and keepSharedTablesOpen is ignored. With a server,
// path and compareNames have no effect.
TKarteiDatabaseManager& TKarteiSessionManager::OpenDatabase(std::string_view name,
                                                            std::string_view path,
                                                            bool keepSharedTablesOpen,
                                                            bool compareNames) {
    if (FServer) return OpenRemoteDatabase(name, keepSharedTablesOpen);
    std::string directory = AddTrailingSlash(path);
    // A memory database keeps its empty directory. Other databases get the current directory, so
    // that an empty path and the written-out path find the same object.
    if (directory.empty() && !IsMemoryDatabase(name)) directory = SysCurrentDir();

    int handle = 0;
    while (TKarteiDatabaseManager* database = FDatabases.NextObject(handle)) {
        // A database stores only the first MaxNameLength characters of its name.
        if (FileNameKey(database->Directory()) == FileNameKey(directory) &&
            (!compareNames || SameName(database->Name(), name.substr(0, MaxNameLength)))) {
            ++database->UseCount;
            return *database;
        }
    }
    return AddDatabase(name, std::move(directory), keepSharedTablesOpen);
}

TKarteiDatabaseManager& TKarteiSessionManager::AddDatabase(std::string_view name,
                                                           std::string directory,
                                                           bool keepSharedTablesOpen) {
    TKarteiDatabaseManager& database = FDatabases.AddObject(
        std::make_unique<TKarteiDatabaseManager>(*this, std::string(name), std::move(directory)));
    database.UseCount = 1;
    database.KeepTablesOpen = keepSharedTablesOpen;
    return database;
}

TKarteiDatabaseManager& TKarteiSessionManager::OpenRemoteDatabase(std::string_view name,
                                                                  bool keepSharedTablesOpen) {
    // The server decides whether two names mean the same database, so its ID is compared here and
    // not the name. The directory stays empty, since the files are on the server.
    const auto [remoteID, readOnly] = FServer->OpenDatabase(name, keepSharedTablesOpen);
    for (int handle = 0; TKarteiDatabaseManager* database = FDatabases.NextObject(handle);) {
        if (database->RemoteID != remoteID) continue;
        ++database->UseCount;
        return *database;
    }
    TKarteiDatabaseManager& database = AddDatabase(name, "", keepSharedTablesOpen);
    // A RemoteID other than 0 makes CloseDatabase() close the server's database too.
    database.RemoteID = remoteID;
    database.RemoteReadOnly = readOnly;
    return database;
}

TKarteiDatabaseManager& TKarteiSessionManager::OpenServerDatabase(const std::string& name,
                                                                  bool keepSharedTablesOpen) {
    // Don't pass the client's own spelling of "Memory", such as "///…/Memory". A long spelling
    // would be cut, and then open a database on the disk, to which the client would have all
    // rights.
    const bool inMemory = IsMemoryDatabase(name);
    TKarteiDatabaseManager& database =
        OpenDatabase(inMemory ? "Memory" : name, OnGetPath(name), keepSharedTablesOpen, !inMemory);
    // A count of 1 means that the database has just been added. Later openings keep the rights
    // that were determined for the first one.
    if (database.UseCount == 1) database.ServerRights = OnGetRights(name);
    return database;
}

// Closes the server's database last, after removing its cursors.
void TKarteiSessionManager::CloseDatabase(TKarteiDatabaseManager& database) {
    if (--database.UseCount != 0) return;
    // The guard runs when the function ends, even if RemoveObject() throws. It has its own copy of
    // the ID, since the database object is gone by then.
    const TKarteiScopeGuard close([&, remoteID = database.RemoteID] {
        if (remoteID != 0) FServer->CloseDatabase(remoteID);
    });
    FDatabases.RemoveObject(database.Handle());
}

void TKarteiSessionManager::CloseIdleTables() {
    for (int handle = 0; TKarteiDatabaseManager* database = FDatabases.NextObject(handle);)
        database->CloseIdleTables();
}

bool TKarteiSessionManager::HoldsLocks() const {
    for (int handle = 0; const TKarteiDatabaseManager* database = FDatabases.NextObject(handle);)
        if (database->HoldsLocks()) return true;
    return false;
}

void TKarteiSessionManager::RollbackAndRevokeLocks() {
    for (int handle = 0; TKarteiDatabaseManager* database = FDatabases.NextObject(handle);)
        database->RollbackAndRevokeLocks();
}

bool TKarteiSessionManager::HasOpenDirectories() const {
    int handle = 0;
    return FDatabases.NextObject(handle) != nullptr;
}

void TKarteiSessionManager::AddPassword(std::string_view text) {
    if (FServer) return FServer->AddPassword(text);
    // Empty and already known passwords are ignored, so the list has no duplicates.
    if (text.empty() || CheckForPassword(text)) return;
    FPasswords.push_back(
        std::make_shared<TKarteiPassword>(std::string(text), FEngine.CreateCipher));
}

void TKarteiSessionManager::DeletePassword(std::string_view text) {
    if (FServer) return FServer->DeletePassword(text);
    // This removes only the list's pointer. Whoever got the password from GetDataPassword() or
    // GetPasswordForDigest() still shares it and can go on using it.
    std::erase_if(FPasswords, [&](const auto& password) { return PasswordEquals(password, text); });
}

void TKarteiSessionManager::DeleteAllPasswords() {
    // Unlike AddPassword() and DeletePassword(), this goes on after calling the server and clears
    // the local list too.
    if (FServer) FServer->DeleteAllPasswords();
    FPasswords.clear();
}

TKarteiPasswordPtr TKarteiSessionManager::GetDataPassword(std::string_view text) const {
    const auto found =
        std::find_if(FPasswords.begin(), FPasswords.end(),
                     [&](const auto& password) { return PasswordEquals(password, text); });
    return found == FPasswords.end() ? nullptr : *found;
}

// Passwords are tried in the order in which they were added, with one decryption of the check
// value for each. The result is null if none fits.
TKarteiPasswordPtr TKarteiSessionManager::GetPasswordForDigest(const TMD5Digest& checkValue) const {
    const auto found =
        std::find_if(FPasswords.begin(), FPasswords.end(),
                     [&](const auto& password) { return password->Fits(checkValue); });
    return found == FPasswords.end() ? nullptr : *found;
}

void TKarteiSessionManager::SetInsideEngine(bool value) {
    // Calls don't nest. Without this check, a second call with true would overwrite the saved
    // handler by the one that is set inside the engine, and the user's handler would be lost.
    if (value == FInsideEngine) return;
    FInsideEngine = value;
    if (value) {
        FSavedOnPassword = OnPassword;
    } else {
        // Restores the handler from before the engine was entered, which discards any handler that
        // was set meanwhile.
        OnPassword = std::exchange(FSavedOnPassword, nullptr);
    }
}

} // namespace kartei
