/*
 * Connects a dataset to one engine table: it settles the table's name and folder, opens and drops
 * the cursor, reads definitions and passes on locks. OpenEngineCursor and RunWithCursor both
 * acquire the database, create a cursor and set its name and modes before opening it, with guards
 * that undo this on failure. RunWithCursor prefers the cursor of an open table and otherwise makes
 * a temporary one. InvalidateDefinitions only marks the field and index definitions as outdated;
 * ReadFieldDefs and ReadIndexDefs later fill them again through RunWithCursor.
 */
#include "tables/engine/KarteiTable.h"

#include "engine/files/PathNames.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/support/text/TextRoutines.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/DatabaseNames.h"
#include "tables/engine/KarteiStore.h"

#include <QScopeGuard>

using namespace kartei;

TKarteiTable::TKarteiTable(const QString& databaseName, const QString& tableName) {
    // The database comes first, since a table name with a full path replaces it in SetTableName.
    SetDatabaseName(databaseName);
    SetTableName(tableName);
    fieldDefs_.OnUpdate = [this] { ReadFieldDefs(); };
    indexDefs_.OnUpdate = [this] { ReadIndexDefs(); };
}

TKarteiTable::~TKarteiTable() {
    // Closes here, since the destructor of a base class could no longer reach this class's
    // overrides, such as CloseEngineCursor, or its members.
    CloseForGood();
}

// --- Which table ---

void TKarteiTable::SetTableName(const QString& value) {
    const QString name = QString(value).replace('\\', '/');
    // Compared before CheckInactive, so that setting the same name again is allowed while the
    // table is open.
    if (name == tableName_) return;
    CheckInactive();
    // "C:\Daten\Teiln" has become "C:/Daten/Teiln" by now: its folder goes to the database name,
    // and "Teiln" remains as the table name.
    if (IsPathName(name.toStdString())) {
        SetDatabaseName(QString::fromStdString(ExtractFilePath(name.toStdString())));
        tableName_ = QString::fromStdString(ExtractFileName(name.toStdString()));
    } else {
        tableName_ = name;
    }
    InvalidateDefinitions();
}

void TKarteiTable::SetExclusive(bool value) {
    if (value == exclusive_) return;
    CheckInactive();
    exclusive_ = value;
}

QString TKarteiTable::FullTableName() const {
    CheckActive();
    if (TableCursor().Remote()) return Database()->RemoteDatabase() + '/' + tableName_;
    const QString folder = QString::fromStdString(TableCursor().DatabaseManager().Directory());
    // Without a directory, the database name takes its place: "Memory" and "Teiln" give
    // "Memory/Teiln". A directory is joined without a separator, so it must already end with one.
    return (folder.isEmpty() ? DatabaseName() + '/' : folder) + tableName_;
}

bool TKarteiTable::Exists() {
    if (Active()) return true;
    if (tableName_.isEmpty()) return false;
    AcquireDatabase();
    // Created after AcquireDatabase, so that a failed attempt isn't released.
    const auto release = qScopeGuard([this] { ReleaseDatabase(); });
    return Database()->Handle()->TableExists(ToAnsi(tableName_));
}

// --- Cursors ---

TKarteiCursor& TKarteiTable::OpenEngineCursor() {
    if (tableName_.isEmpty()) throw EDatabaseError("Missing table name");
    AcquireDatabase();
    TKarteiDatabaseManager& database = *Database()->Handle();
    TKarteiCursor& cursor = NewCursor(database);
    // Until dismiss(), any exception removes the cursor and releases the database. After that,
    // both are left to a later DropEngineCursor.
    auto drop = qScopeGuard([&] { DropEngineCursor(cursor); });
    cursor.SetTableName(ToAnsi(tableName_));
    cursor.Exclusive = exclusive_;
    cursor.ReadOnly = WantsReadOnly();
    cursor.OpenCursor();
    // Refreshes the cursor, since the engine would show the records as another dataset has last
    // read them.
    cursor.Refresh();
    InvalidateDefinitions();
    drop.dismiss();
    return cursor;
}

void TKarteiTable::CloseEngineCursor(TKarteiCursor& cursor) {
    // The keys hold values for the index fields of this opening and must not reach the next one,
    // which may be of another table.
    keys_ = {};
    formerKey_ = {};
    cursor.CloseCursor();
}

void TKarteiTable::DropEngineCursor(TKarteiCursor& cursor) noexcept {
    // The cursor must go first, since its database manager may end with the release. This also
    // runs from the guard in OpenEngineCursor, during an exception, so nothing may be thrown.
    cursor.DatabaseManager().RemoveCursor(cursor);
    ReleaseDatabase();
}

void TKarteiTable::RunWithTransferCursor(const TCursorWork& work) {
    Active() ? TKarteiDataSet::RunWithTransferCursor(work) : RunWithCursor(ndShared, work);
}

// Closes a temporary cursor explicitly, since only CloseCursor reports data that couldn't be
// written.
void TKarteiTable::RunWithCursor(TNeed need, const TCursorWork& work) {
    if (tableName_.isEmpty()) throw EDatabaseError("Missing table name");
    AcquireDatabase();
    const auto release = qScopeGuard([this] { ReleaseDatabase(); });
    // With an open table, `need` has no effect: `work` gets the cursor in the mode in which it was
    // opened.
    if (TKarteiCursor* const tableCursor = KarteiStore().TableCursor()) {
        // The cursor outlives this call, but the handlers that `work` has set are meant for this
        // call only. The cursor is fetched again, in case `work` has closed the table.
        const auto forget = qScopeGuard([this] {
            if (TKarteiCursor* const cursor = KarteiStore().TableCursor()) {
                cursor->OnProgress = nullptr;
                cursor->OnDataLost = nullptr;
            }
        });
        work(*tableCursor);
        return;
    }
    TKarteiDatabaseManager& database = *Database()->Handle();
    TKarteiCursor& cursor = NewCursor(database);
    // Guards run in reverse order, so the cursor is removed before `release` gives up the
    // database. If `work` throws, this happens without CloseCursor.
    const auto remove = qScopeGuard([&] { database.RemoveCursor(cursor); });
    cursor.SetTableName(ToAnsi(tableName_));
    // ndClosed counts as exclusive too: if `work` opens the cursor itself, nobody else may have
    // the table open.
    cursor.Exclusive = need != ndShared;
    cursor.ReadOnly = WantsReadOnly();
    if (need != ndClosed) cursor.OpenCursor();
    work(cursor);
    cursor.CloseCursor();
}

// --- Definitions ---

void TKarteiTable::InvalidateDefinitions() {
    fieldDefs_.Updated = indexDefs_.Updated = false;
}

void TKarteiTable::ReadFieldDefs() {
    RunWithCursor(ndShared, [this](TKarteiCursor& cursor) {
        // Cleared only when the cursor is there, so that a table that can't be opened leaves the
        // former list in place.
        fieldDefs_.Clear();
        for (int i = 1; i <= cursor.FieldCount(); ++i) {
            const TKarteiFieldDef def(cursor.GetFieldDefinitionByPos(i));
            const bool isHidden = cursor.GetFieldDefinitionByPos(i).Hidden;
            if (!isHidden && def.DataType() != ftUnknown) fieldDefs_.Add(def);
        }
    });
}

void TKarteiTable::ReadIndexDefs() {
    // The index definitions below are built with the help of fieldDefs_, so the fields must be up
    // to date first.
    fieldDefs_.Update();
    RunWithCursor(ndShared, [this](TKarteiCursor& cursor) {
        indexDefs_.Clear();
        for (int i = PrimaryIndexPos; i <= cursor.IndexCount(); ++i) {
            const TKarteiIndexDef def(cursor.GetIndexDefinition(i), i, fieldDefs_);
            indexDefs_.Add(def.Name, def.Fields, def.Options(), def.DescFields(), def.Compression,
                           def.NoKeyStatistics);
        }
    });
}

QString TKarteiTable::IndexNameForFields(const QString& fields) {
    return indexDefs_.FindIndexForFields(fields).Name;
}

QStringList TKarteiTable::GetIndexNames() {
    indexDefs_.Update();
    QStringList names;
    for (const TKarteiIndexDef& index : indexDefs_) names.append(index.Name);
    return names;
}

// --- The active record ---

void TKarteiTable::GotoCurrent(TKarteiTable& table) {
    PostPendingEdit();
    table.PostPendingEdit();
    const bool isSame = SameDatabaseName(DatabaseName(), table.DatabaseName()) &&
                        SameName(TableCursor().TableName(), table.TableCursor().TableName());
    if (!isSame) throw EDatabaseError("Source and destination tables are incompatible");
    // If the other table is empty, the bookmark is too; the move then fails and ends in
    // KARTEI_RECNOTFOUND, as it does for a record that can't be reached here.
    const TBookmark bookmark =
        table.IsEmpty() ? TBookmark()
                        : KarteiStore().BookmarkOfForeignRecord(*table.ActiveRecord().Stored);
    // Uses a bookmark, since handlers of the scroll events may move `table`.
    const bool found = MoveWithEvents([&](TStoreRecord& record) {
        return !bookmark.isEmpty() && Store().GotoBookmark(record, bookmark);
    });
    if (!found) OpenCursor().RaiseTableError(KARTEI_RECNOTFOUND);
}

void TKarteiTable::GetDetailLinkFields(std::vector<TField*>& masterFields,
                                       std::vector<TField*>& detailFields) {
    masterFields.clear();
    detailFields.clear();
    if (!MasterSource() || MasterFields().isEmpty()) return;
    masterFields = MasterSource()->FieldList(MasterFields());
    indexDefs_.Update();
    const TKarteiIndexDef* const index =
        IndexFieldNames().isEmpty() ? &indexDefs_.Find(IndexName())
                                    : indexDefs_.GetIndexForFields(IndexFieldNames(), false);
    if (!index) return;
    for (const QString& name : index->Fields.split(';')) {
        // Skips index fields that this dataset doesn't have, so the two lists can differ in
        // length. If no index is found, only masterFields is filled.
        if (TField* const field = FindField(name)) detailFields.push_back(field);
    }
}

void TKarteiTable::PrefetchAll() {
    TableCursor().PrefetchAll();
}

// --- Locks ---

void TKarteiTable::LockTable() {
    TableCursor().LockTable();
}

void TKarteiTable::UnlockTable() {
    TableCursor().UnlockTable();
}

bool TKarteiTable::TableIsLocked() const {
    return TableCursor().TableIsLocked();
}

bool TKarteiTable::RecordIsLocked() {
    // IsEmpty comes first, since an empty table has no active record to ask about.
    return !IsEmpty() && KarteiStore().RecordIsLocked(*ActiveRecord().Stored);
}

bool TKarteiTable::LockSemaphore(int number) {
    return TableCursor().LockSemaphore(number);
}

bool TKarteiTable::UnlockSemaphore(int number) {
    return TableCursor().UnlockSemaphore(number);
}
