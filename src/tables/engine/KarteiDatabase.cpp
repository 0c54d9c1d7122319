#include "tables/engine/KarteiDatabase.h"

#include "engine/files/PathNames.h"
#include "engine/session/SessionManager.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Dataset.h"
#include "tables/dataset/FirstFailure.h"
#include "tables/engine/DatabaseNames.h"
#include "tables/engine/EngineValues.h"
#include "tables/engine/KarteiDataSet.h"

#include <QScopeGuard>

namespace {

[[noreturn]] void Raise(const char* text, const QString& databaseName) {
    throw EDatabaseError(QString(text).arg(databaseName).toStdString());
}

kartei::TKarteiBackupEvents
ToBackupEvents(const std::function<void(const QString&, int)>& onProgress,
               const std::function<void(const QString&)>& onLog) {
    return {[onProgress](const std::string& step, int percentDone) {
                if (onProgress) onProgress(FromAnsi(step), percentDone);
            },
            [onLog](const std::string& line) {
                if (onLog) onLog(FromAnsi(line));
            }};
}

} // namespace

TKarteiDatabase::TKarteiDatabase(TKarteiSession& session) : session_(&session) {
    session.AddDatabase(*this);
}

TKarteiDatabase::~TKarteiDatabase() {
    try {
        Close();
    } catch (...) {
        TDataSet::HandleException();
    }
    session_->RemoveDatabase(*this);
}

// --- Opening and closing ---

void TKarteiDatabase::CheckOpen() const {
    if (!handle_ || closing_) {
        throw EDatabaseError("Cannot perform this operation on a closed database");
    }
}

void TKarteiDatabase::CheckClosed() const {
    if (handle_) throw EDatabaseError("Cannot perform this operation on an open database");
}

void TKarteiDatabase::Open() {
    if (handle_) return CheckOpen();
    if (databaseName_.isEmpty()) throw EDatabaseError("Database name is missing");
    kartei::TKarteiSessionManager& session = session_->Handle();
    if (BeforeConnect) BeforeConnect();
    if (handle_) return; // the handler has opened the database
    const bool inMemory = IsMemoryDatabase(databaseName_);
    const QString& name = session.Remote() ? remoteDatabase_ : databaseName_;
    handle_ =
        &session.OpenDatabase(inMemory ? MemoryDatabaseName : name.toStdString(),
                              inMemory ? "" : directory_.toStdString(), keepTablesOpen_, false);
    if (AfterConnect) AfterConnect();
}

void TKarteiDatabase::CheckCanClose() const {
    for (const TKarteiDatabaseClient* client : clients_) client->CheckCanDisconnect();
}

void TKarteiDatabase::Close() {
    if (!handle_ || closing_) return;
    CheckCanClose();
    TFirstFailure failure;
    {
        closing_ = true;
        const auto done = qScopeGuard([this] { closing_ = false; });
        if (BeforeDisconnect) failure.Try(BeforeDisconnect);
        failure.Try([this] { DisconnectDataSets(); });
        kartei::TKarteiDatabaseManager& handle = *std::exchange(handle_, nullptr);
        if (!std::exchange(isBound_, false)) session_->handle_->CloseDatabase(handle);
        useCount_ = 0;
    }
    if (AfterDisconnect) failure.Try(AfterDisconnect);
    failure.Raise();
}

void TKarteiDatabase::DisconnectDataSets() {
    TFirstFailure failure;
    while (!clients_.empty()) {
        TKarteiDatabaseClient* const client = clients_.back();
        failure.Try([&] { client->Disconnect(); });
        std::erase(clients_, client);
    }
    failure.Raise();
}

// Increases the use count first, since closing the last table could delete this object.
void TKarteiDatabase::CloseDataSets() {
    if (clients_.empty() || closing_) return;
    CheckCanClose();
    ++useCount_;
    TFirstFailure failure;
    failure.Try([this] { DisconnectDataSets(); });
    session_->CloseDatabase(*this);
    failure.Raise();
}

void TKarteiDatabase::CloseDataSetsIfNoneNeeded() {
    if (closing_) return;
    const auto closesWithOthers = [](TKarteiDatabaseClient* client) {
        const TKarteiDataSet* const dataSet = client->AsDataSet();
        return dataSet && dataSet->ClosesWithOthers;
    };
    if (!std::ranges::all_of(clients_, closesWithOthers)) return;
    for (TKarteiDataSet* dataSet : AllDataSets()) dataSet->Close();
}

std::vector<TKarteiDataSet*> TKarteiDatabase::AllDataSets() const {
    std::vector<TKarteiDataSet*> dataSets;
    for (TKarteiDatabaseClient* client : clients_) {
        if (TKarteiDataSet* const dataSet = client->AsDataSet()) dataSets.push_back(dataSet);
    }
    return dataSets;
}

// --- Settings ---

void TKarteiDatabase::SetDatabaseName(const QString& value) {
    if (value == databaseName_) return;
    CheckClosed();
    if (kartei::IsPathName(value.toStdString())) Raise("Database name '%1' is not valid", value);
    FreeNameOrThrow(value, *session_);
    databaseName_ = value;
}

// Throws if the session has another database with this name. If the session itself created that
// database, and no table uses it, deletes it instead.
void TKarteiDatabase::FreeNameOrThrow(const QString& name, TKarteiSession& session) const {
    TKarteiDatabase* const other = name.isEmpty() ? nullptr : session.FindDatabase(name);
    if (!other || other == this) return;
    if (!other->temporary_ || other->useCount_ > 0)
        Raise("Database name '%1' already exists", name);
    session.FreeTemporary(*other);
}

void TKarteiDatabase::SetDirectory(const QString& value) {
    const QString directory = NormalizeFolder(value);
    if (directory == directory_) return;
    CheckClosed();
    directory_ = directory;
}

void TKarteiDatabase::SetRemoteDatabase(const QString& value) {
    const QString name = QString::fromStdString(
        kartei::TrimSlashes(kartei::BackToForwardSlashes(value.trimmed().toStdString())));
    if (name == remoteDatabase_) return;
    CheckClosed();
    remoteDatabase_ = name;
}

void TKarteiDatabase::SetSessionName(const QString& value) {
    TKarteiSession& session = session_->Engine().GetSessionByName(value);
    if (&session == session_) return;
    CheckClosed();
    FreeNameOrThrow(databaseName_, session);
    MoveTo(session);
}

void TKarteiDatabase::MoveTo(TKarteiSession& session) {
    session_->RemoveDatabase(*this);
    session_ = &session;
    session.AddDatabase(*this);
}

void TKarteiDatabase::SetKeepTablesOpen(bool value) {
    CheckClosed();
    keepTablesOpen_ = value;
}

void TKarteiDatabase::SetKeepConnection(bool value) {
    keepConnection_ = value;
    if (!value && useCount_ == 0) Close();
}

// --- Transactions ---

void TKarteiDatabase::StartTransaction(const QStringList& tables) {
    CheckOpen();
    if (InTransaction()) Raise("Database '%1' already has an active transaction", databaseName_);
    handle_->CheckNotReadOnly({});
    if (OnStartTransaction) OnStartTransaction();
    std::vector<std::string> names;
    for (const QString& table : tables) names.push_back(ToAnsi(table));
    handle_->StartTransaction(names);
}

void TKarteiDatabase::CheckInTransaction() const {
    CheckOpen();
    if (!InTransaction()) Raise("Database '%1' has no active transaction", databaseName_);
}

void TKarteiDatabase::Commit(bool forceFlush) {
    CheckInTransaction();
    handle_->CommitTransaction(forceFlush);
    if (OnCommit) OnCommit();
}

void TKarteiDatabase::Rollback() {
    CheckInTransaction();
    handle_->RollbackTransaction();
    if (OnRollback) OnRollback();
}

bool TKarteiDatabase::InTransaction() const {
    return handle_ && handle_->InTransaction();
}

// --- Backups ---

bool TKarteiDatabase::Backup(const QString& backupName, const QString& backupDescription,
                             int compression, const QStringList& backupTables) {
    CheckOpen();
    return handle_->Backup(backupName.toStdString(), ToAnsi(backupDescription), compression,
                           ToAnsiList(backupTables), ToBackupEvents(OnBackupProgress, OnBackupLog));
}

bool TKarteiDatabase::BackupInfo(const QString& backupName, QString& backupDescription,
                                 QDateTime& backupDateTime, QStringList& backupTables) {
    CheckOpen();
    backupTables.clear();
    const auto info = handle_->BackupInfo(backupName.toStdString());
    if (!info) return false;
    backupDescription = FromAnsi(info->Description);
    backupDateTime = FromEngineTime(info->DateTime);
    backupTables = FromAnsiList(info->Tables);
    return true;
}

bool TKarteiDatabase::Restore(const QString& backupName, const QStringList& backupTables) {
    CheckOpen();
    return handle_->Restore(backupName.toStdString(), ToAnsiList(backupTables),
                            ToBackupEvents(OnRestoreProgress, OnRestoreLog));
}
