/*
 * Connects the general dataset to an engine store and manages the database, transfers and settings
 * around its cursor. The database is held by counted uses: the first AcquireDatabase opens it and
 * registers the dataset as a client, and the last ReleaseDatabase undoes both. Changing the
 * location requires a closed dataset that no longer holds a database. Transfers and filter
 * searches change the cursor for a while, and guards restore it when the work ends or fails.
 * Settings that can change while open are stored here and also passed to the cursor.
 */
#include "tables/engine/KarteiDataSet.h"

#include "tables/dataset/FirstFailure.h"
#include "tables/engine/KarteiStore.h"
#include "tables/engine/KarteiTransfer.h"

#include <QScopeGuard>

using namespace kartei;

TKarteiDataSet::TKarteiDataSet() : TDataSet(std::make_unique<TKarteiStore>(*this)) {}

TKarteiDataSet::~TKarteiDataSet() = default;

// Errors are handled here because a destructor must not throw. The remaining steps run even if
// closing failed, and ForceClose then removes what was left open.
void TKarteiDataSet::CloseForGood() noexcept {
    try {
        if (Active()) CloseWithoutNotifying();
    } catch (...) {
        HandleException();
    }
    KarteiStore().ForceClose();
    // Lets the derived class give back its own uses first. The loop then drops those that remain,
    // one per call.
    ReleaseDatabaseObjects();
    while (database_) ReleaseDatabase();
    SetUpdateObject(nullptr);
}

void TKarteiDataSet::CheckCanClose() const {
    CheckNotBusy();
    CheckNotApplying();
}

TKarteiStore& TKarteiDataSet::KarteiStore() const {
    // Valid because the constructor always creates a TKarteiStore.
    return static_cast<TKarteiStore&>(Store());
}

TKarteiCursor* TKarteiDataSet::Cursor() const {
    return KarteiStore().Cursor();
}

TKarteiCursor& TKarteiDataSet::OpenCursor() const {
    CheckActive();
    return *Cursor();
}

TKarteiCursor& TKarteiDataSet::TableCursor() const {
    CheckActive();
    return *KarteiStore().TableCursor();
}

// --- Where ---

void TKarteiDataSet::SetDatabaseName(const QString& value) {
    // Converted before the comparison, so the same folder written with "\" is no change and is
    // accepted even while the dataset is open.
    const QString name = QString(value).replace('\\', '/');
    if (name == databaseName_) return;
    CheckInactive();
    // Must precede the test of database_: a prepared query holds the database even while closed
    // and can give it back here.
    ReleaseDatabaseObjects();
    if (database_) throw EDatabaseError("Cannot perform this operation on an open database");
    databaseName_ = name;
    InvalidateDefinitions();
}

void TKarteiDataSet::SetSessionName(const QString& value) {
    if (value == sessionName_) return;
    CheckInactive();
    ReleaseDatabaseObjects();
    sessionName_ = value;
    InvalidateDefinitions();
}

bool TKarteiDataSet::ReadOnly() const {
    // While open, the real state counts, which may be stricter than the setting.
    return Active() ? !CanModify() : readOnly_;
}

void TKarteiDataSet::SetReadOnly(bool value) {
    if (value == ReadOnly()) return;
    CheckInactive();
    readOnly_ = value;
}

// --- The database ---

TKarteiSession& TKarteiDataSet::Session() const {
    // A held database decides, so the session name is looked up only when there is none.
    if (database_) return database_->Session();
    if (sessionName_.isEmpty()) return GetDefaultSession();
    return GetDefaultEngine().GetSessionByName(sessionName_);
}

void TKarteiDataSet::AcquireDatabase() {
    if (!database_) {
        // If opening throws, database_ stays null and the use isn't counted, so no release is due.
        database_ = &Session().OpenDatabase(databaseName_);
        database_->AddClient(*this);
    }
    ++databaseUses_;
}

void TKarteiDataSet::ReleaseDatabase() noexcept {
    // Only the last release goes on: after two acquisitions, the first call lowers the count from
    // 2 to 1 and returns.
    if (!database_ || --databaseUses_ > 0) return;
    // Cleared before the calls below, so that code reached from them sees a dataset without a
    // database.
    TKarteiDatabase& database = *std::exchange(database_, nullptr);
    database.RemoveClient(*this);
    try {
        // The dataset has left the client list by now, so it no longer counts as a user of the
        // database.
        database.CloseDataSetsIfNoneNeeded();
        database.Session().CloseDatabase(database);
    } catch (...) {
        HandleException();
    }
}

// Releases everything, even if one of the steps fails.
void TKarteiDataSet::Disconnect() {
    TFirstFailure failure;
    failure.Try([this] { Close(); });
    // A second attempt without events, in case an event handler made the first one fail.
    failure.Try([this] { CloseWithoutEvents(); });
    KarteiStore().ForceClose();
    ReleaseDatabaseObjects();
    while (database_) ReleaseDatabase();
    // Reports the first error only after everything has been released.
    failure.Raise();
}

// --- Text files and streams ---

void TKarteiDataSet::RunWithTransferCursor(const TCursorWork& work) {
    const auto forget = qScopeGuard([this] {
        // The work may have closed the dataset, so there may be no cursor left.
        if (Cursor()) Cursor()->OnProgress = nullptr;
    });
    work(OpenCursor());
}

void TKarteiDataSet::RunTransfer(TTransfer transfer, const TCursorWork& work) {
    // Posted first, so that an export or save includes the record being edited.
    if (Active()) PostPendingEdit();
    const bool addsRecords = transfer == trImport || transfer == trLoad;
    // The engine throws if the cursor is marked as read-only. Query results and cached updates are
    // never marked, so they are checked here.
    if (addsRecords && Active() && !Cursor()->ReadOnly) CheckCanModify();
    // Also runs after an error, since an import that stops halfway may have added records that
    // must be shown.
    TKarteiScopeGuard show([&] {
        if (!addsRecords || !Active()) return;
        KarteiStore().NoteChange();
        RereadActiveAndNotify();
    });
    RunWithTransferCursor([&](TKarteiCursor& cursor) {
        cursor.OnProgress = TransferProgress(transfer);
        work(cursor);
    });
    show.Run();
}

void TKarteiDataSet::ImportTable(const QString& fileToImport, const TKarteiTextFormat& format,
                                 const QStringList& fieldsToImport) {
    RunTransfer(trImport, [&](TKarteiCursor& cursor) {
        ImportRecords(cursor, fileToImport, format, fieldsToImport);
    });
}

void TKarteiDataSet::ExportTable(const QString& exportToFile, const TKarteiTextFormat& format,
                                 const QStringList& fieldsToExport) {
    RunTransfer(trExport, [&](TKarteiCursor& cursor) {
        ExportRecords(cursor, exportToFile, format, fieldsToExport);
    });
}

void TKarteiDataSet::LoadFromStream(QIODevice& source) {
    RunTransfer(trLoad, [&](TKarteiCursor& cursor) { LoadRecords(cursor, source); });
}

void TKarteiDataSet::SaveToStream(QIODevice& destination) {
    RunTransfer(trSave, [&](TKarteiCursor& cursor) { SaveRecords(cursor, destination); });
}

// --- Finding by filter ---

bool TKarteiDataSet::MoveWithFilter(const std::function<bool(TStoreRecord& record)>& findRecord) {
    return MoveWithEvents([&](TStoreRecord& record) {
        // With the filter already on, a plain move is enough. Otherwise it is on only during the
        // search, and the record found stays active after it is off again.
        if (Filtered()) return findRecord(record);
        // Created before the filter is switched on, so a failure while switching is undone too.
        TKarteiScopeGuard done([this] { SwitchFilter(false); });
        SwitchFilter(true);
        const bool found = findRecord(record);
        done.Run();
        return found;
    });
}

bool TKarteiDataSet::FindFirst() {
    return MoveWithFilter([this](TStoreRecord& record) { return Store().First(record); });
}

bool TKarteiDataSet::FindLast() {
    return MoveWithFilter([this](TStoreRecord& record) { return Store().Last(record); });
}

bool TKarteiDataSet::FindNext() {
    // MoveBy returns how far it got, so 0 means that no further record matches.
    return MoveWithFilter([this](TStoreRecord& record) { return Store().MoveBy(record, 1) != 0; });
}

bool TKarteiDataSet::FindPrior() {
    return MoveWithFilter([this](TStoreRecord& record) { return Store().MoveBy(record, -1) != 0; });
}

TFilterOptimizeLevel TKarteiDataSet::FilterOptimizeLevel() const {
    switch (OpenCursor().CombinedFilterOptimizeLevel()) {
    case olFull:
        return foFull;
    case olPartial:
        return foPartial;
    default:
        return foNone;
    }
}

int TKarteiDataSet::FilterRecordCount() const {
    return OpenCursor().RecordCount();
}

double TKarteiDataSet::FilterExecutionTime() const {
    return KarteiStore().FilterExecutionTime();
}

// --- The active record ---

void TKarteiDataSet::SetRecNo(int value) {
    PostPendingEdit();
    // Compared after posting, since a changed key can move the record and so change its number.
    if (value == RecNo()) return;
    MoveWithEvents([&](TStoreRecord& record) { return KarteiStore().GotoRecNo(record, value); });
}

void TKarteiDataSet::SetRecordID(int value) {
    if (!IsEmpty()) KarteiStore().SetRecordID(*ActiveRecord().Stored, value);
}

int TKarteiDataSet::RecordID() {
    return IsEmpty() ? 0 : KarteiStore().RecordID(*ActiveRecord().Stored);
}

QString TKarteiDataSet::RecordHash() {
    return IsEmpty() ? QString() : KarteiStore().RecordHash(*ActiveRecord().Stored);
}

bool TKarteiDataSet::IsRecordHashValid() {
    return !IsEmpty() && KarteiStore().IsHashValid(*ActiveRecord().Stored);
}

void TKarteiDataSet::SetAutoDisplayLabels(bool value) {
    autoDisplayLabels_ = value;
    // Binds the fields again, so that an open dataset shows the new labels at once.
    if (Active()) BindFields(Store().FieldDefs());
}

void TKarteiDataSet::SetLocalReadSize(int recordCount) {
    // Values below 1 are ignored and the previous size stays. While the dataset is closed, there
    // is no cursor and the size is only remembered.
    if (recordCount <= 0) return;
    localReadSize_ = recordCount;
    if (TKarteiCursor* const cursor = KarteiStore().TableCursor())
        cursor->ReadAheadRecords = recordCount;
}

void TKarteiDataSet::SetRemoteReadSize(int recordCount) {
    if (recordCount <= 0) return;
    remoteReadSize_ = recordCount;
    if (TKarteiCursor* const cursor = KarteiStore().TableCursor())
        cursor->RecordsToRead = recordCount;
}

int TKarteiDataSet::KeySize() const {
    // The table's cursor tells whether this is a query. The size comes from the shown cursor,
    // whose index is the active one during cached updates.
    return Active() && !TableCursor().ResultSet ? Cursor()->KeySize() : 0;
}
