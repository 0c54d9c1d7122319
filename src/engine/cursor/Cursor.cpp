#include "engine/cursor/Cursor.h"

#include "base/Text.h"
#include "engine/cursor/TextIndex.h"
#include "engine/files/PathNames.h"
#include "engine/session/EngineManager.h"
#include "engine/storage/OldFormats.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

TKarteiCursor::TKarteiCursor(TKarteiDatabaseManager& owner)
    : FDatabaseManager(owner), FTextIndex(std::make_shared<TKarteiTextIndex>(*this)) {}

TKarteiCursor::~TKarteiCursor() {
    try {
        Reset();
    } catch (...) {
        // Ignores errors. To have them thrown, call CloseCursor first.
    }
}

void TKarteiCursor::Reset() {
    CloseCursor(true);
}

// Opening

void TKarteiCursor::OpenCursor() {
    if (FIsOpen) return;
    FTableManager = &FDatabaseManager.OpenTable(
        FTableName, {.ErrorTableName = FErrorTableName,
                     .Exclusive = Exclusive,
                     .Temporary = Temporary,
                     .ResultSet = ResultSet,
                     .SystemOpen = SystemOpen,
                     .DoHeaderChecks = !Repairing && !AlteringStructure});
    FOpenedBySystem = SystemOpen;
    InitializeCursor();
}

void TKarteiCursor::InitializeCursor() {
    TKarteiScopeGuard close([&] { CloseCursor(true); }); // runs after the read lock is released
    OpenOnAttachedTable(FTableManager->MarkedReadOnly());

    auto read = KeepReadLock();
    if (!Repairing) {
        SelectIndexPos(SourceTable ? NaturalOrderPos : PrimaryIndexPos);
        if (FTableManager->MissingIndex() && !ReadOnly) RebuildPrimaryIndex();
        ResolveCrashedInserts();
        RefreshRangeAndFilters();
        SetToBegin();
    }
    read.Run();
    close.Dismiss();
}

void TKarteiCursor::OpenOnAttachedTable(bool markedReadOnly) {
    FIsOpen = true;
    FMarkedReadOnly = markedReadOnly;
    ReadOnly |= FTableManager->ReadOnly || FMarkedReadOnly;
    SynchLastUpdateStamps();
    CopyFieldDefinitions();
    FRecordSize = PhysicalRecordSize();
    for (auto* record : {&FCurrentRecord, &FLastRecord, &FScratchRecord, &FHashRecord})
        *record = Data().CreateRecord();
}

// Copies the table's field definitions into the cursor, where a query can replace them. Adds to
// each definition the table and field from which it comes.
void TKarteiCursor::CopyFieldDefinitions() {
    FHasValidityChecks = FHasDefaultValues = FHasExpressionFields = FHasAutoIncFields = false;
    FFieldDefinitions.clear();
    FFieldDefinitions.reserve(PhysicalFieldCount()); // they are large
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        TKarteiFieldDefinition& field =
            FFieldDefinitions.emplace_back(*Data().GetFieldDefinitionByPos(i));
        if (!SourceTable) field.OriginFieldNum = field.FieldNum;
        if (!SourceTable && !ResultSet) {
            field.FieldOrigin = FTableName + "." + field.FieldName.Str();
            field.FieldDatabaseOrigin = FDatabaseManager.FieldDatabaseOrigin();
        }
        FHasAutoIncFields |= field.DataType == dtInteger && field.SubType == subAutoInc;
        FHasValidityChecks |= field.Required || !field.Minimum.Empty() || !field.Maximum.Empty();
        FHasDefaultValues |= !field.Default.Empty();
    }
}

// Closing

void TKarteiCursor::CloseCursor(bool freeIfTemporary) {
    if (!FIsOpen) return;
    { // ends an edit, so that its record doesn't stay locked
        TKarteiScopeGuard cancel([&] {
            if (FEditedRecord != 0) CancelRecord();
        });
    }
    // If closing fails, the table stays open with its unwritten changes, so that closing can be
    // retried.
    TKarteiScopeGuard forget([&] {
        if (!FDatabaseManager.TableExists(FTableName, true, Temporary)) DetachTable();
    });
    FDatabaseManager.CloseTable(*FTableManager, freeIfTemporary, FOpenedBySystem);
    forget.Dismiss();
    DetachTable();
}

void TKarteiCursor::DetachTable() {
    PrivateCopy = {};
    FTextIndex->ForgetSettings();
    FTableManager = nullptr;
    FBlobBuffers.FreeObjects();
    FFilters.clear();
    FFilterHandles.FreeObjects();
    FFilterKeys.ClearFilterKeys();
    FRangeInEffect = FFiltersInEffect = false;
    FFilterExecutionTime = 0;
    for (auto* record : {&FCurrentRecord, &FLastRecord, &FScratchRecord, &FHashRecord})
        record->reset();
    FActiveKeys = &FNaturalOrder;
    FIndexPos = NaturalOrderPos;
    for (auto& keys : FIndexKeys) keys.reset();
    SetEmptyPosition();
    FBOF = FEOF = false;

    FFieldDefinitions.clear();
    FRecordSize = 0;
    FHasValidityChecks = FHasDefaultValues = FHasExpressionFields = FHasAutoIncFields = false;
    OnProgress = nullptr;
    OnSteppedProgress = nullptr;
    OnLog = nullptr;
    OnDataLost = nullptr;
    CallbackRecordObject.reset();
    CacheCallbackRecordObject.reset();
    FIsOpen = FMarkedReadOnly = false;
}

// Properties

static std::string ExtractTableName(const TKarteiCursor& cursor, std::string_view tableOrFileName) {
    return ExtractFileBaseName(TrimText(tableOrFileName), cursor.Engine().DataExtension)
        .substr(0, MaxNameLength);
}

void TKarteiCursor::SetTableName(std::string_view value) {
    const std::string name = ExtractTableName(*this, value);
    if (name == FTableName) return;
    CheckNotOpen();
    FTableName = name;
}

void TKarteiCursor::SetErrorTableName(std::string_view value) {
    FErrorTableName = ExtractTableName(*this, value);
}

std::int64_t TKarteiCursor::TableSize() const {
    if (!FIsOpen) return 0;
    return Data().FileSize() + Index().FileSize() + (BlobFieldCount() ? Blob().FileSize() : 0);
}

TKarteiDataHeader TKarteiCursor::Header() const {
    TKarteiDataHeader header;
    if (FIsOpen)
        Data().GetHeader(header);
    else
        GetDataHeader(header);
    return header;
}

int TKarteiCursor::LocaleID() const {
    return FIsOpen ? Data().LocaleID() : int(Header().LocaleID);
}
int TKarteiCursor::LastAutoIncID() const {
    return FIsOpen ? Data().GetLastAutoIncID() : int(Header().LastAutoIncID);
}
int TKarteiCursor::LastRecordID() const {
    return FIsOpen ? Data().GetLastRecordID() : int(Header().LastRecordID);
}
void TKarteiCursor::IncreaseLastRecordIDTo(int value) {
    CheckExclusive();
    if (value > LastRecordID()) Data().SetLastRecordID(value);
}
int TKarteiCursor::BlobBlockSize() const {
    return FIsOpen ? Data().BlobBlockSize() : int(Header().BlobBlockSize);
}
int TKarteiCursor::IndexPageSize() const {
    return FIsOpen ? Data().IndexPageSize() : int(Header().IndexPageSize);
}
int TKarteiCursor::UserMajorVersion() const {
    return Header().UserMajorVersion;
}
int TKarteiCursor::UserMinorVersion() const {
    return Header().UserMinorVersion;
}
std::string TKarteiCursor::VersionNum() const {
    return TKarteiEngineManager::VersionToStr(Header().VersionNum);
}
std::string TKarteiCursor::Description() const {
    return Header().Description.Str();
}
double TKarteiCursor::LastUpdated() const {
    return Header().LastUpdated + LastUpdatedShift;
}
bool TKarteiCursor::Encrypted() const {
    return Header().Encrypted;
}

std::string TKarteiCursor::Password() const {
    TKarteiDataHeader header;
    return GetDataHeader(header);
}

std::string TKarteiCursor::GetDataHeader(TKarteiDataHeader& header) const {
    if (FIsOpen) {
        Data().GetHeader(header);
        return FTableManager->Password();
    }

    TKarteiEngineFile file(Engine().Files);
    file.FileName = FDatabaseManager.Directory() + AnsiToUtf8(FTableName) +
                    (Temporary ? Engine().DataTempExtension : Engine().DataExtension);
    file.InMemory = FDatabaseManager.InMemory();
    FDatabaseManager.Journal().UndoUnfinishedWriteAndRun([&] { file.OpenFile(); });
    const auto section = file.LockFile();
    const auto oldHeader = ReadOldDataHeader(file);
    if (oldHeader.VersionNum < CurrentVersion) {
        CheckNotEncrypted(oldHeader, ProperTableName(), ProperDatabaseName());
        header = ConvertDataHeader(oldHeader);
        return "";
    }
    file.Seek(0);
    file.Read(&header, sizeof header);

    if (!TKarteiEngineManager::ValidVersion(header.VersionNum) ||
        !Engine().AcceptsSignature(header.FileSignature))
        RaiseTableError(KARTEI_BADSIGNATURE);
    if (!header.Encrypted) return "";
    do {
        if (const TKarteiPasswordPtr password = Session().GetPasswordForDigest(header.Digest))
            return password->Text();
    } while (Session().AskForPassword());
    RaiseTableError(KARTEI_NOTSUFFTABLERIGHTS);
}

// Checks

void TKarteiCursor::RaiseTableError(TKarteiErrorCode errorCode) const {
    RaiseError(errorCode, {.TableName = ProperTableName(), .DatabaseName = ProperDatabaseName()});
}

void TKarteiCursor::CheckExclusive() const {
    if (!Exclusive) RaiseTableError(KARTEI_NEEDEXCLACCESS);
}

void TKarteiCursor::CheckNotReadOnly() const {
    if (ReadOnly) RaiseTableError(KARTEI_OSEACCES);
}

void TKarteiCursor::CheckNotOpen() const {
    if (FIsOpen) RaiseTableError(KARTEI_TABLEOPEN);
}

void TKarteiCursor::CheckTransaction() {
    if (!ResultSet || SourceTable) FDatabaseManager.CheckTransaction();
}

// Other users' changes

void TKarteiCursor::SynchLastUpdateStamps() {
    FLastDataUpdateStamp = FTableManager->LastDataUpdateStamp();
    FLastIndexUpdateStamp = FTableManager->LastIndexUpdateStamp();
    FLastBlobUpdateStamp = FTableManager->LastBlobUpdateStamp();
}

bool TKarteiCursor::PerformChangeDetection() const {
    return NeedsLocks() && (FTableManager->LastDataUpdateStamp() != FLastDataUpdateStamp ||
                            FTableManager->LastIndexUpdateStamp() != FLastIndexUpdateStamp ||
                            FTableManager->LastBlobUpdateStamp() != FLastBlobUpdateStamp);
}

void TKarteiCursor::RefreshIfChanged() {
    if (!NoCursorChangeDetection && PerformChangeDetection()) ForceRefresh();
}

void TKarteiCursor::ForceRefresh() {
    auto read = KeepReadLock();
    SynchLastUpdateStamps();
    RefreshRangeAndFilters();
    const TKarteiDirection neighbourDirection = RepositionOrGotoNeighbour();
    read.Run();
    FNeighbourDirection = neighbourDirection;
}

// Rebuilds the filters. Stores the table's change stamps first, so that the next read notices what
// other users change meanwhile.
void TKarteiCursor::RefreshStampsAndFilters() {
    if (FRangeFilterUpdating) return;
    SynchLastUpdateStamps();
    RefreshRangeAndFilters();
}

void TKarteiCursor::Refresh() {
    FTableManager->ForgetMisses();
    // Takes no lock if nothing has changed, which saves two round trips on a network share.
    if (!PerformChangeDetection() && !HasActiveCallbackFilter() &&
        FTableManager->IsUnchangedByOthers()) {
        FNeighbourDirection = dirNone;
        return;
    }
    ReadLockTable();
    ReadUnlockTable();
}

void TKarteiCursor::PrefetchAll() {
    if (FTableManager->SkipsPrefetch()) return;
    auto read = KeepReadLock();
    ReadLockAndRefresh();
    FTableManager->PrefetchAll();
    read.Run();
}

void TKarteiCursor::CopyToMemory(std::string_view newTableName) {
    auto read = KeepReadLock();
    ReadLockAndRefresh();
    FTableManager->CopyToMemory(std::string(newTableName));
    read.Run();
}

// Locks

// Takes the read lock at once if StrictChangeDetection is set, otherwise only when a page has to be
// read from the file. Nested reads share the lock, even those of other cursors on the table.
void TKarteiCursor::BeginTableRead() {
    auto read = KeepReadLock();
    if (Session().StrictChangeDetection)
        ReadLockAndRefresh();
    else
        RefreshIfChanged();
    read.Dismiss();
}

void TKarteiCursor::ReadLockTable() {
    auto read = KeepReadLock();
    ReadLockAndRefresh();
    read.Dismiss();
}

void TKarteiCursor::ReadLockAndRefresh() {
    if (!NeedsLocks()) return;
    const bool changed = FTableManager->ReadLockTable();
    if (changed || PerformChangeDetection() || HasActiveCallbackFilter()) ForceRefresh();
}

void TKarteiCursor::ReadUnlockTable() {
    FNeighbourDirection = dirNone;
    if (FTableManager && FTableManager->ReadDepth > 0 && --FTableManager->ReadDepth == 0)
        FTableManager->ReadUnlockTable();
}

// First releases the read lock of a read in progress, since the write lock would wait for it in
// vain.
void TKarteiCursor::WriteLockTable() {
    FDatabaseManager.CheckTransactionNotLost();
    if (!NeedsLocks()) return;
    FTableManager->ReadUnlockTable();
    const bool changed = FTableManager->WriteLockTable();
    TKarteiScopeGuard unlock([&] { FTableManager->WriteUnlockTable(); });
    if (changed || PerformChangeDetection()) ForceRefresh();
    unlock.Dismiss();
}

void TKarteiCursor::WriteUnlockTable() {
    if (NeedsLocks()) FTableManager->WriteUnlockTable();
}

void TKarteiCursor::LockTable() {
    if (!NeedsLocks()) return;
    const bool changed = FTableManager->LockTable();
    TKarteiScopeGuard unlock([&] { FTableManager->UnlockTable(); });
    if (changed || PerformChangeDetection()) ForceRefresh();
    unlock.Dismiss();
}

void TKarteiCursor::UnlockTable() {
    if (NeedsLocks()) FTableManager->UnlockTable();
}

// Writing

// Also updates the cursor's change stamps, so that it doesn't take its own changes for another
// user's.
void TKarteiCursor::FlushBuffers(bool forceFlush, bool adjustBuffers, bool forceDataHeader,
                                 bool forceIndexHeader, bool forceBlobHeader) {
    if (forceFlush || !Exclusive)
        FTableManager->FlushBuffers(adjustBuffers, forceDataHeader, forceIndexHeader,
                                    forceBlobHeader);
    else
        FTableManager->UpdateHeaderStamps(forceDataHeader, forceIndexHeader, forceBlobHeader);
    SynchLastUpdateStamps();
}

void TKarteiCursor::FreeBuffers(bool adjustBuffers, bool readHeaders, bool readIndexes) {
    CheckLocal();
    FTableManager->FreeBuffers(adjustBuffers, readHeaders, readIndexes);
}

} // namespace kartei
