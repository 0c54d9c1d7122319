#include "tables/engine/KarteiTable.h"

#include "engine/files/PathNames.h"
#include "engine/support/TextRoutines.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/FirstFailure.h"
#include "tables/engine/DatabaseNames.h"
#include "tables/engine/KarteiStore.h"

#include <QScopeGuard>

using namespace kartei;

TKarteiTable::TKarteiTable(const QString& databaseName, const QString& tableName)
    : TDataSet(std::make_unique<TKarteiStore>(*this)) {
    SetDatabaseName(databaseName);
    SetTableName(tableName);
    fieldDefs_.OnUpdate = [this] { ReadFieldDefs(); };
    indexDefs_.OnUpdate = [this] { ReadIndexDefs(); };
}

// The store works with this part of the table, so it can't wait for the dataset's end.
TKarteiTable::~TKarteiTable() {
    try {
        if (Active()) CloseStore();
    } catch (...) {
        HandleException();
    }
    KarteiStore().Drop();
    while (database_) ReleaseDatabase();
}

TKarteiStore& TKarteiTable::KarteiStore() const {
    return static_cast<TKarteiStore&>(Store());
}

TKarteiCursor* TKarteiTable::Cursor() const {
    return KarteiStore().Cursor();
}

TKarteiCursor& TKarteiTable::OpenCursor() const {
    CheckActive();
    return *Cursor();
}

// --- Which table ---

void TKarteiTable::SetDatabaseName(const QString& value) {
    const QString name = QString(value).replace('\\', '/');
    if (name == databaseName_) return;
    CheckInactive();
    if (database_) throw EDatabaseError("Cannot perform this operation on an open database");
    databaseName_ = name;
    DefinitionsChanged();
}

void TKarteiTable::SetTableName(const QString& value) {
    const QString name = QString(value).replace('\\', '/');
    if (name == tableName_) return;
    CheckInactive();
    if (IsPathName(name.toStdString())) {
        SetDatabaseName(QString::fromStdString(ExtractFilePath(name.toStdString())));
        tableName_ = QString::fromStdString(ExtractFileName(name.toStdString()));
    } else {
        tableName_ = name;
    }
    DefinitionsChanged();
}

void TKarteiTable::SetSessionName(const QString& value) {
    if (value == sessionName_) return;
    CheckInactive();
    sessionName_ = value;
    DefinitionsChanged();
}

void TKarteiTable::SetExclusive(bool value) {
    if (value == exclusive_) return;
    CheckInactive();
    exclusive_ = value;
}

bool TKarteiTable::ReadOnly() const {
    return Active() ? !CanModify() : readOnly_;
}

void TKarteiTable::SetReadOnly(bool value) {
    if (value == ReadOnly()) return;
    CheckInactive();
    readOnly_ = value;
}

QString TKarteiTable::FullTableName() const {
    CheckActive();
    const QString folder = QString::fromStdString(Cursor()->DatabaseManager().Directory());
    return (folder.isEmpty() ? databaseName_ + '/' : folder) + tableName_;
}

bool TKarteiTable::Exists() {
    if (Active()) return true;
    if (tableName_.isEmpty()) return false;
    TakeDatabase();
    const auto release = qScopeGuard([this] { ReleaseDatabase(); });
    return database_->Handle()->TableExists(ToAnsi(tableName_));
}

// --- The database ---

TKarteiSession& TKarteiTable::Session() const {
    if (database_) return database_->Session();
    if (sessionName_.isEmpty()) return GetDefaultSession();
    return GetDefaultEngine().GetSessionByName(sessionName_);
}

void TKarteiTable::TakeDatabase() {
    if (!database_) {
        database_ = &Session().OpenDatabase(databaseName_);
        database_->AddClient(*this);
    }
    ++databaseUses_;
}

// A database that has closed meanwhile has taken its uses back already.
void TKarteiTable::ReleaseDatabase() noexcept {
    if (!database_ || --databaseUses_ > 0) return;
    TKarteiDatabase& database = *std::exchange(database_, nullptr);
    database.RemoveClient(*this);
    try {
        database.Session().CloseDatabase(database);
    } catch (...) {
        HandleException();
    }
}

// The database is about to end, so nothing may be left open there.
void TKarteiTable::Disconnect() {
    TFirstFailure failure;
    failure.Try([this] { Close(); });
    failure.Try([this] { ForceClose(); });
    KarteiStore().Drop();
    while (database_) ReleaseDatabase();
    failure.Raise();
}

// What the table is asked to do while it is closed must not leave anything open. The end that goes
// well is the cursor's own: only then does it say what it couldn't write.
void TKarteiTable::WithCursor(TNeed need, const std::function<void(TKarteiCursor& cursor)>& work) {
    if (tableName_.isEmpty()) throw EDatabaseError("Missing table name");
    TakeDatabase();
    const auto release = qScopeGuard([this] { ReleaseDatabase(); });
    if (TKarteiCursor* const own = Cursor()) {
        const auto forget = qScopeGuard([this] {
            if (!Cursor()) return;
            Cursor()->OnProgress = nullptr;
            Cursor()->OnDataLost = nullptr;
        });
        work(*own);
        return;
    }
    TKarteiDatabaseManager& database = *database_->Handle();
    TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
    const auto remove = qScopeGuard([&] { database.RemoveCursor(cursor); });
    cursor.SetTableName(ToAnsi(tableName_));
    cursor.Exclusive = need != ndShared;
    cursor.ReadOnly = readOnly_;
    if (need != ndClosed) cursor.OpenCursor();
    work(cursor);
    cursor.CloseCursor();
}

// --- Definitions ---

void TKarteiTable::DefinitionsChanged() {
    fieldDefs_.Updated = indexDefs_.Updated = false;
}

void TKarteiTable::ReadFieldDefs() {
    WithCursor(ndShared, [this](TKarteiCursor& cursor) {
        fieldDefs_.Clear();
        for (int i = 1; i <= cursor.FieldCount(); ++i) {
            const TKarteiFieldDef def(cursor.GetFieldDefinitionByPos(i));
            const bool isHidden = cursor.GetFieldDefinitionByPos(i).Hidden;
            if (!isHidden && def.DataType() != ftUnknown) fieldDefs_.Add(def);
        }
    });
}

void TKarteiTable::ReadIndexDefs() {
    fieldDefs_.Update();
    WithCursor(ndShared, [this](TKarteiCursor& cursor) {
        indexDefs_.Clear();
        for (int i = PrimaryIndexPos; i <= cursor.IndexCount(); ++i) {
            const TKarteiIndexDef def(cursor.GetIndexDefinition(i), i, fieldDefs_);
            indexDefs_.Add(def.Name, def.Fields, def.Options(), def.DescFields(), def.Compression,
                           def.NoKeyStatistics);
        }
    });
}

QStringList TKarteiTable::GetIndexNames() {
    indexDefs_.Update();
    QStringList names;
    for (const TKarteiIndexDef& index : indexDefs_) names.append(index.Name);
    return names;
}

void TKarteiTable::SetAutoDisplayLabels(bool value) {
    autoDisplayLabels_ = value;
    if (Active()) BindFields(Store().FieldDefs());
}

// --- The active record ---

void TKarteiTable::GotoCurrent(TKarteiTable& table) {
    CheckBrowseMode();
    table.CheckBrowseMode();
    const bool isSame = SameDatabaseName(databaseName_, table.databaseName_) &&
                        SameName(Cursor()->TableName(), table.Cursor()->TableName());
    if (!isSame) throw EDatabaseError("Source and destination tables are incompatible");
    const TBookmark bookmark = table.GetBookmark();
    const bool found = GoTo([&](TStoreRecord& record) { // also after the other one has gone on
        return !bookmark.isEmpty() && Store().GotoBookmark(record, bookmark);
    });
    if (!found) OpenCursor().RaiseTableError(KARTEI_RECNOTFOUND);
}

int TKarteiTable::RecordID() {
    return IsEmpty() ? 0 : KarteiStore().RecordID(*ActiveRecord().Stored);
}

QString TKarteiTable::RecordHash() {
    return IsEmpty() ? QString() : KarteiStore().RecordHash(*ActiveRecord().Stored);
}

// --- Locks ---

void TKarteiTable::LockTable() {
    OpenCursor().LockTable();
}

void TKarteiTable::UnlockTable() {
    OpenCursor().UnlockTable();
}

bool TKarteiTable::TableIsLocked() const {
    return OpenCursor().TableIsLocked();
}

bool TKarteiTable::RecordIsLocked() {
    return !IsEmpty() && KarteiStore().RecordIsLocked(*ActiveRecord().Stored);
}

bool TKarteiTable::LockSemaphore(int number) {
    return OpenCursor().LockSemaphore(number);
}

bool TKarteiTable::UnlockSemaphore(int number) {
    return OpenCursor().UnlockSemaphore(number);
}

void TKarteiTable::SetLocalReadSize(int value) {
    if (value <= 0) return;
    localReadSize_ = value;
    if (Cursor()) Cursor()->ReadAheadRecords = value;
}
