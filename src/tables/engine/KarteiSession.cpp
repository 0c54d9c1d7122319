/*
 * Opens and closes a session of the engine, and manages its name, passwords, settings and
 * databases. SetActive() leads to Start() or Stop(), and handle_ is set just while the session is
 * open. OpenDatabase() finds or creates a database and counts its users, and CloseDatabase()
 * counts them down and disconnects after the last. Settings live in members and are copied to the
 * engine on opening and after each change. The engine's sessionsSection_ guards names, and
 * databasesSection_ guards the two lists; both are locked again by nested calls, so they must be
 * reentrant.
 */
#include "tables/engine/KarteiSession.h"

#include "engine/files/SysFiles.h"
#include "engine/session/SessionManager.h"
#include "engine/support/ScopeGuard.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Dataset.h"
#include "tables/dataset/FirstFailure.h"
#include "tables/engine/DatabaseNames.h"
#include "tables/engine/KarteiDatabase.h"

#include <QScopeGuard>

// The session is still closed here, so SetPrivateDir() only stores the system's temporary folder.
TKarteiSession::TKarteiSession(TKarteiEngine& engine) : engine_(engine) {
    SetPrivateDir({});
    engine_.AddSession(*this);
}

// Deletes the temporary databases first, so that only those with another owner are left to move to
// the default session. An exception must not leave a destructor, so errors of closing are reported
// instead.
TKarteiSession::~TKarteiSession() {
    try {
        Close();
    } catch (...) {
        TDataSet::HandleException();
    }
    while (!temporaryDatabases_.empty()) temporaryDatabases_.pop_back();
    engine_.RemoveSession(*this);
    // The loop below relies on MoveTo() taking each database off databases_.
    if (engine_.SessionCount() == 0) return;
    while (!databases_.empty()) databases_.back()->MoveTo(engine_.DefaultSession());
}

// A session that is closing counts as inactive, so a handler called by Stop() can't get the handle
// through Handle().
void TKarteiSession::CheckActive() const {
    if (!handle_ || closing_) {
        throw EDatabaseError("Cannot perform this operation on an inactive session");
    }
}

void TKarteiSession::CheckInactive() const {
    if (handle_) throw EDatabaseError("Cannot perform this operation on an active session");
}

// --- Opening and closing ---

void TKarteiSession::SetActive(bool value) {
    // Only the default session needs the lock, since several threads may open it at once.
    std::unique_lock lock(engine_.sessionsSection_);
    if (this != &engine_.DefaultSession()) lock.unlock();
    // While Stop() runs, a nested Open() or Close() from a handler does nothing.
    if (value == Active() || closing_) return;
    if (!value) return Stop();
    // Start() returns false if OnStartup has opened the session. That nested call has then done
    // the remote login too.
    if (!Start() || sessionType_ == stLocal) return;
    // Other threads can use the sessions during the login. The test is needed because unlocking
    // twice throws.
    if (lock) lock.unlock();
    // If the login fails, the session is closed again rather than left half open.
    kartei::TKarteiScopeGuard close([this] { Close(); });
    StartRemote();
    close.Dismiss();
}

// OnStartup runs before the checks that follow it, so the handler may still set the session's name
// or open the session itself.
bool TKarteiSession::Start() {
    if (engine_.stopping_) {
        throw EDatabaseError("Cannot perform this operation when the engine is not active");
    }
    engine_.SetActive(true);
    if (OnStartup) OnStartup();
    if (Active()) return false;
    if (sessionName_.isEmpty()) throw EDatabaseError("Session name is missing");
    if (this != &engine_.DefaultSession()) engine_.DefaultSession().Open();

    handle_ = &engine_.Handle().StartSession();
    // The number is added to the full name: an automatic "Main_1" has number 0 and becomes
    // "Main_1_0", while a plain "Import" becomes "Import_-1".
    handle_->Name = ToAnsi(sessionName_ + '_' + QString::number(sessionNumber_));
    // Looks up OnPassword at each call, so a handler set after opening works too. Without one the
    // answer is false.
    handle_->OnPassword = [this] { return OnPassword && OnPassword(*this); };
    ApplySettings();
    return true;
}

// Closes all databases before the engine's session, which contains the cursors of their tables.
void TKarteiSession::Stop() {
    std::unique_lock lock(databasesSection_);
    // Asks all databases before closing the first, so that a refusal leaves the session entirely
    // open.
    for (const TKarteiDatabase* database : databases_) database->CheckCanClose();
    TFirstFailure failure;
    {
        closing_ = true;
        const auto done = qScopeGuard([this] { closing_ = false; });
        // Closing a database may shorten the list, hence the backward loop and the second test.
        // With three databases, if closing number 2 removes two entries, number 1 is skipped and
        // number 0 is still closed.
        for (std::size_t i = databases_.size(); i-- > 0;) {
            if (i < databases_.size()) failure.Try([&] { databases_[i]->Close(); });
        }
        while (!temporaryDatabases_.empty()) FreeTemporary(*temporaryDatabases_.back());
        lock.unlock();
        // A proxy only forgets the handle, since the engine's session belongs to another owner.
        if (std::exchange(isBound_, false)) {
            handle_ = nullptr;
        } else {
            StopRemote();
            // handle_ is cleared before the call, so the session counts as closed even if
            // CloseSession() throws.
            engine_.Handle().CloseSession(*std::exchange(handle_, nullptr));
        }
    }
    if (OnShutdown) failure.Try(OnShutdown);
    failure.Raise();
}

kartei::TKarteiSessionManager& TKarteiSession::Handle() {
    Open();
    CheckActive();
    return *handle_;
}

// --- Names ---

void TKarteiSession::SetSessionName(const QString& value) {
    if (value == sessionName_) return;
    // Applies to a closed session too: call SetAutoSessionName(false) before giving an automatic
    // session another name.
    if (AutoSessionName()) {
        throw EDatabaseError("Cannot perform this operation on the active auto-session");
    }
    Rename(value);
}

// The lock covers both the search and the assignment, or two threads could take the same name.
// Several sessions may have an empty name, but Start() refuses to open them.
void TKarteiSession::Rename(const QString& sessionName) {
    CheckInactive();
    const std::lock_guard lock(engine_.sessionsSection_);
    const TKarteiSession* other =
        sessionName.isEmpty() ? nullptr : engine_.FindSession(sessionName);
    if (other && other != this) {
        throw EDatabaseError(
            QString("Session name '%1' already exists").arg(sessionName).toStdString());
    }
    sessionName_ = sessionName;
}

void TKarteiSession::SetAutoSessionName(bool value) {
    if (value == AutoSessionName()) return;
    CheckInactive();
    // Held until the number is stored, so that no other session picks the same one. If Rename()
    // throws, the old number stays. Switching off keeps the current name.
    const std::lock_guard lock(engine_.sessionsSection_);
    const int number = value ? engine_.FindUnusedSessionNumber() : -1;
    if (value) Rename(AutomaticName(name_, number));
    sessionNumber_ = number;
}

// Renames first, so that name_ stays unchanged if the session is open or the new name is taken.
void TKarteiSession::SetName(const QString& value) {
    if (AutoSessionName()) Rename(AutomaticName(value, sessionNumber_));
    name_ = value;
}

// Numbers count from 0 but names from 1: "Main" with 0 gives "Main_1".
QString TKarteiSession::AutomaticName(const QString& name, int index) {
    return name + '_' + QString::number(index + 1);
}

// --- Passwords ---

void TKarteiSession::AddPassword(const QString& password) {
    CheckActive();
    handle_->AddPassword(ToAnsi(password));
}

void TKarteiSession::RemovePassword(const QString& password) {
    CheckActive();
    handle_->DeletePassword(ToAnsi(password));
}

void TKarteiSession::RemoveAllPasswords() {
    CheckActive();
    handle_->DeleteAllPasswords();
}

// --- Databases ---

void TKarteiSession::AddDatabase(TKarteiDatabase& database) {
    const std::lock_guard lock(databasesSection_);
    databases_.push_back(&database);
}

void TKarteiSession::RemoveDatabase(TKarteiDatabase& database) {
    const std::lock_guard lock(databasesSection_);
    std::erase(databases_, &database);
}

int TKarteiSession::DatabaseCount() const {
    const std::lock_guard lock(databasesSection_);
    return static_cast<int>(databases_.size());
}

TKarteiDatabase& TKarteiSession::Databases(int index) const {
    const std::lock_guard lock(databasesSection_);
    // Throws std::out_of_range for a bad index, including a negative one, which becomes a huge
    // unsigned number.
    return *databases_.at(static_cast<std::size_t>(index));
}

// Skips databases without a name, so an empty argument doesn't match them. Of several matches, the
// first in the list wins.
TKarteiDatabase* TKarteiSession::FindDatabase(const QString& databaseName) const {
    const std::lock_guard lock(databasesSection_);
    for (TKarteiDatabase* database : databases_) {
        const QString& name = database->DatabaseName();
        if (!name.isEmpty() && SameDatabaseName(name, databaseName)) return database;
    }
    return nullptr;
}

// Searches for the name as given, so declared databases take precedence, and then for the path
// derived from it, so that a folder already in use isn't added twice. On a remote session the name
// is used as it stands.
TKarteiDatabase& TKarteiSession::OpenDatabase(const QString& databaseName) {
    Handle();
    TKarteiDatabase* database = FindDatabase(databaseName);
    if (!database) {
        const QString name =
            handle_->Remote() ? databaseName : UndeclaredDatabasePath(databaseName);
        database = FindDatabase(name);
        if (!database) database = &AddTemporary(name);
    }
    // Reopens a read-only database, since its folder may be writable by now.
    const bool isIdle = database->Connected() && database->useCount_ == 0;
    if (isIdle && database->Handle()->ReadOnly()) database->Close();
    try {
        database->Open();
    } catch (...) {
        // Deletes a temporary database that couldn't be opened, unless it has users. The count
        // goes up only after success, so a failed call needs no CloseDatabase().
        if (database->useCount_ == 0) FreeTemporary(*database);
        throw;
    }
    ++database->useCount_;
    return *database;
}

// With two users, the first call lowers the count to 1 and returns; the second reaches 0 and may
// disconnect. A surplus call returns at once, so the count can't become negative.
void TKarteiSession::CloseDatabase(TKarteiDatabase& database) {
    if (database.useCount_ == 0 || --database.useCount_ > 0) return;
    if (database.keepConnection_ || database.closing_) return;
    database.Close();
    FreeTemporary(database);
}

// Needs an open session, since it reads handle_.
TKarteiDatabase& TKarteiSession::AddTemporary(const QString& name) {
    const std::lock_guard lock(databasesSection_);
    TKarteiDatabase& database =
        *temporaryDatabases_.emplace_back(std::make_unique<TKarteiDatabase>(*this));
    database.temporary_ = true;
    database.databaseName_ = name;
    if (handle_->Remote()) {
        database.SetRemoteDatabase(name);
    } else if (!IsMemoryDatabase(name)) {
        database.directory_ = name;
    }
    // Copied once: changing KeepConnections later doesn't affect databases that exist already.
    database.keepConnection_ = KeepConnections;
    return database;
}

// Deletes a database that the session has created, and ignores others. Removes it from the list
// first, since its handlers may read the list.
void TKarteiSession::FreeTemporary(TKarteiDatabase& database) {
    const std::lock_guard lock(databasesSection_);
    const auto found =
        std::find_if(temporaryDatabases_.begin(), temporaryDatabases_.end(),
                     [&](const auto& temporary) { return temporary.get() == &database; });
    if (found == temporaryDatabases_.end()) return;
    // Declared after the lock, so the database is destroyed while the lock is still held.
    const std::unique_ptr<TKarteiDatabase> freed = std::move(*found);
    temporaryDatabases_.erase(found);
}

// Only temporary databases without users go, since FreeTemporary() ignores the others.
void TKarteiSession::DropConnections() {
    const std::lock_guard lock(databasesSection_);
    for (std::size_t i = databases_.size(); i-- > 0;) {
        if (i < databases_.size() && databases_[i]->useCount_ == 0) FreeTemporary(*databases_[i]);
    }
}

// Counts the objects, so that they may overlap. On a closed session only the count changes.
TKarteiSession::TKeptTables::TKeptTables(TKarteiSession& session) : session_(session) {
    ++session_.keptTables_;
    if (session_.handle_) session_.handle_->KeepIdleTables = true;
}

TKarteiSession::TKeptTables::~TKeptTables() {
    // Only the last object to go ends the keeping: with two, the first lowers the count to 1 and
    // returns. The handle is tested since the session may have closed in the meantime.
    if (--session_.keptTables_ > 0 || !session_.handle_) return;
    session_.handle_->KeepIdleTables = false;
    try {
        session_.handle_->CloseIdleTables();
    } catch (...) {
        // Errors of closing don't matter, since idle tables have no unsaved data.
    }
}

QStringList TKarteiSession::GetDatabaseNames() const {
    const std::lock_guard lock(databasesSection_);
    QStringList names;
    for (const TKarteiDatabase* database : databases_) {
        if (!database->Temporary()) names.append(database->DatabaseName());
    }
    names.removeDuplicates();
    names.sort(Qt::CaseInsensitive);
    return names;
}

QStringList TKarteiSession::GetTableNames(const QString& databaseName) {
    TKarteiDatabase& database = OpenDatabase(databaseName);
    // Balances OpenDatabase() even if listing the tables throws.
    const auto done = qScopeGuard([&] { CloseDatabase(database); });
    QStringList names;
    for (const std::string& name : database.Handle()->ListTableNames()) {
        names.append(FromAnsi(name));
    }
    return names;
}

// --- Settings ---

void TKarteiSession::SetPrivateDir(const QString& value) {
    const std::string folder = kartei::AddTrailingSlash(NormalizeFolder(value).toStdString());
    Set(privateDir_, QString::fromStdString(folder.empty() ? kartei::SysTempDir() : folder));
}

// Does nothing while the session is closed; Start() calls it once handle_ is set, so values stored
// earlier reach the engine then.
void TKarteiSession::ApplySettings() {
    if (!handle_) return;
    handle_->SetPrivateDirectory(privateDir_.toStdString());
    handle_->ForceBufferFlush = forceBufferFlush_;
    handle_->StrictChangeDetection = strictChangeDetection_;
    handle_->LockRetries = lockRetryCount_;
    handle_->LockWait = lockWaitTime_;
    handle_->LockProtocol = lockProtocol_;
    handle_->Progress = progressSteps_;
    ApplyRemoteSettings();
}
