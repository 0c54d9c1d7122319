// Writes records, and keeps users from overwriting each other's changes.
//
// Every write has the same steps: table lock, record lock, comparison with what the user has seen,
// checks, record, keys, words, BLOBs, files. Nothing is changed before the checks have passed. If a
// later step fails, the earlier ones are undone.

#include "engine/cursor/Cursor.h"

#include "base/Abort.h"
#include "engine/cursor/BlobSlot.h"
#include "engine/cursor/FieldRules.h"
#include "engine/cursor/TextIndex.h"
#include "engine/session/EngineManager.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cstring>

namespace kartei {

// New records

void TKarteiCursor::ClearRecord(std::uint8_t* record) const {
    std::memset(record, 0, RecordSize());
}

// Clearing first makes each field null, since a field's first byte is 1 only when it has a value.
// A field without a default, and any BLOB field, then stays null.
void TKarteiCursor::InitRecord(std::uint8_t* record) {
    ClearRecord(record);
    if (!FHasDefaultValues) return;
    std::uint8_t value[ValueBufferSize];
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = *Data().GetFieldDefinitionByPos(i);
        if (field.Default.Empty() || field.DataType == dtBlob) continue;
        GetDefaultValue(field, value);
        // While the structure is being altered, the field is addressed by its FieldNum instead of
        // its position.
        PutPhysicalField(AlteringStructure ? field.FieldNum : i, record, value);
    }
}

// Without `increment`, gives empty auto-increment fields the next number. With it, raises the
// table's last number to the one in the record.
void TKarteiCursor::SetAutoIncFields(std::uint8_t* record, bool increment) {
    // An insert runs this loop twice: InsertRecord fills in the numbers, and StoreNewRecord later
    // raises the table's counter. The checks in between can therefore fail without having used up
    // a number.
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = *Data().GetFieldDefinitionByPos(i);
        if (field.DataType != dtInteger || field.SubType != subAutoInc) continue;
        const int last = Data().GetLastAutoIncID();
        std::uint8_t* const stored = record + field.Offset;
        if (!increment) {
            // A number that the caller has supplied is kept. The second pass still takes it into
            // account.
            if (*stored == 1) continue;
            *stored = 1;
            StoreValue(stored + 1, NextCounter(last));
        } else {
            const auto value = LoadValue<std::int32_t>(stored + 1);
            // The counter normally only rises: with a last number of 7, a record with 20 makes it
            // 20, and a record with 3 leaves it at 7. At INT32_MAX std::max could never leave the
            // top value, so the record's number is taken over as it is.
            Data().SetLastAutoIncID(last == INT32_MAX ? value : std::max(last, value));
            if (ResultSet && !SourceTable) continue; // a query only copies the numbers
            Session().SessionLastAutoInc = Data().GetLastAutoIncID();
        }
    }
}

// If a change sets an auto-increment field above the table's last number, new records continue from
// there.
void TKarteiCursor::UpdateLastAutoIncID(const std::uint8_t* record) {
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = *Data().GetFieldDefinitionByPos(i);
        if (field.DataType != dtInteger || field.SubType != subAutoInc) continue;
        const std::uint8_t* const stored = record + field.Offset;
        // The five bytes are the flag and the 32-bit number. CurrentRecordBuffer must still hold
        // the old record here, so this has to run before CopyScratchToCurrent.
        if (*stored != 1 || std::memcmp(stored, CurrentRecordBuffer() + field.Offset, 5) == 0)
            continue;
        const auto value = LoadValue<std::int32_t>(stored + 1);
        if (value > Data().GetLastAutoIncID()) Data().SetLastAutoIncID(value);
    }
}

// Works in two passes like SetAutoIncFields: the first puts a new ID into the record, the second
// raises the table's last ID. With SuppressRecordIDs the first pass leaves the ID that the record
// brought along.
void TKarteiCursor::SetRecordID(std::uint8_t* record, bool increment) {
    TKarteiRecordHeader header = RecordHeader(record);
    const int last = Data().GetLastRecordID();
    if (increment) {
        // After INT32_MAX the numbering begins again, and the last ID must follow the record's ID
        // downwards. IDs that came with the record don't cause this; for them the maximum counts.
        const bool startedAnew = !SuppressRecordIDs && last == INT32_MAX;
        Data().SetLastRecordID(startedAnew ? int(header.ID) : std::max(last, int(header.ID)));
    } else if (!SuppressRecordIDs) {
        header.ID = NextCounter(last);
        SetRecordHeader(record, header);
    }
}

// Checks

void TKarteiCursor::CheckRecordValidity(const std::uint8_t* record) {
    const auto raise = [&](TKarteiErrorCode code, const TKarteiFieldDefinition& field) {
        RaiseError(code, {.TableName = ProperTableName(),
                          .DatabaseName = ProperDatabaseName(),
                          .FieldName = field.FieldName.Str()});
    };
    const int localeID = LocaleID();
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = *Data().GetFieldDefinitionByPos(i);
        const std::uint8_t* const stored = record + field.Offset;
        const bool isNull = *stored != 1;
        if (isNull && field.Required) raise(KARTEI_REQDERR, field);
        // A null string is compared with the limits as an empty string, so a minimum can refuse it
        // even if the field isn't required. Nulls of other types skip the limits.
        if (isNull && field.DataType != dtString) continue;
        const std::uint8_t* const value = isNull ? reinterpret_cast<const std::uint8_t*>("") //
                                                 : stored + 1;
        // An empty limit means that there is none. A value equal to the minimum or maximum passes.
        if (!field.Minimum.Empty() && CompareWithLimit(field, value, field.Minimum, localeID) < 0)
            raise(KARTEI_MINVALERR, field);
        if (!field.Maximum.Empty() && CompareWithLimit(field, value, field.Maximum, localeID) > 0)
            raise(KARTEI_MAXVALERR, field);
    }
}

// Doesn't check keys that oldRecord already had, or record IDs that the engine has assigned.
void TKarteiCursor::CheckUniqueKeys(const std::uint8_t* record, const std::uint8_t* oldRecord) {
    TKarteiKey key;
    TKarteiKey oldKey;
    for (int pos = PrimaryIndexPos; pos <= IndexCount(); pos++) {
        const TKarteiIndexKeys& keys = Keys(pos);
        if (!keys.KeyUnique()) continue;
        if (pos == PrimaryIndexPos && AutoPrimaryIndex() && !SuppressRecordIDs) continue;
        keys.GetKeyValues(record, key);
        if (oldRecord) {
            keys.GetKeyValues(oldRecord, oldKey);
            // An unchanged key is in the tree already, as this record's own entry. Without this
            // line KeyExists would find it, and any change to another field would look like a key
            // violation.
            if (keys.CompareKeys(key, oldKey) == 0) continue;
        }
        if (Tree(pos).KeyExists(key)) RaiseKeyViolation(pos);
    }
}

// The hash shows whether another user has changed the record. Changed BLOBs are found by their
// signatures instead.
TMD5Digest TKarteiCursor::CalcRecordHash(const std::uint8_t* record) {
    // The fields that count are copied into a zeroed buffer at their usual offsets. BLOB slots and
    // hidden fields stay zero there, so they have no influence on the hash.
    if (BlobFieldCount() > 0 || ResultSet) {
        FHashRecord->Initialize(0);
        for (int i = 1; i <= PhysicalFieldCount(); i++) {
            const TKarteiFieldDefinition& field = *Data().GetFieldDefinitionByPos(i);
            if (field.DataType == dtBlob || field.Hidden) continue;
            std::memcpy(FHashRecord->Buffer() + field.Offset, record + field.Offset,
                        field.DataSize + 1);
        }
        record = FHashRecord->Buffer();
    }
    TMD5Digest digest;
    // The header is left out because it holds the hash itself, and also the ID and status, which
    // CheckNotChanged compares separately.
    MD5Buffer(record + RecordHeaderSize, PhysicalRecordSize() - RecordHeaderSize, digest);
    return digest;
}

// Record locks

void TKarteiCursor::LockRecord(int recordToLock) {
    if (!NeedsLocks()) return;
    // Zero stands for the current record. The number is fixed here, before a refresh could move
    // the cursor, so that the guard unlocks the same record.
    if (recordToLock == 0) recordToLock = PhysicalRecordNumber();
    auto read = KeepReadLock(); // releases the read lock taken by FTableManager->LockRecord
    const bool changed = FTableManager->LockRecord(recordToLock);
    // If the trigger or the refresh throws, the caller gets no lock, so the one just taken must be
    // given back.
    TKarteiScopeGuard unlock([&] { FTableManager->UnlockRecord(recordToLock); });
    if (!SuppressTriggers)
        Engine().RecordLockTrigger(rlLock, FDatabaseManager, *this, recordToLock);
    // The refresh comes after locking: what is read now can't be changed by another user while the
    // lock is held.
    if (changed || PerformChangeDetection()) ForceRefresh();
    unlock.Dismiss();
    read.Run();
}

// Passes the number on as it is. Unlike in LockRecord, 0 isn't replaced by the current record's
// number.
void TKarteiCursor::UnlockRecord(int recordToUnlock) {
    if (!NeedsLocks()) return;
    FTableManager->UnlockRecord(recordToUnlock);
    if (!SuppressTriggers)
        Engine().RecordLockTrigger(rlUnlock, FDatabaseManager, *this, recordToUnlock);
}

bool TKarteiCursor::RecordIsLocked() const {
    return FTableManager->RecordIsLocked(PhysicalRecordNumber());
}

// Editing

int TKarteiCursor::GetCurrentRecord(std::uint8_t* record, bool lockIt) {
    auto read = ReadAccess();
    // With lockIt, `record` is also input: it must hold the record as the user has seen it, or be
    // null to compare with the cursor's own buffer. BeginEdit may read the record again, so the
    // copy below is made only afterwards.
    if (lockIt && !FBOF && !FEOF && FCurRecordNumber != 0) BeginEdit(record);
    // Both flags together mean that there is no record at all. This has to be tested first, since
    // each flag alone would also match.
    const int result = FBOF && FEOF ? KARTEI_NOCURRREC : FBOF ? KARTEI_BOF : FEOF ? KARTEI_EOF : 0;
    if (record && result == 0)
        std::memcpy(record, CurrentRecordBuffer(), RecordSize());
    else if (record)
        ClearRecord(record);
    read.Run();
    return result;
}

// Starts an edit that ModifyRecord or CancelRecord ends. With pessimistic locking the record lock
// is held all that time; otherwise nothing stays locked, and UpdateRecord looks for changes by
// others when it writes.
void TKarteiCursor::BeginEdit(const std::uint8_t* seenRecord) {
    const int number = FCurRecordNumber;
    // The header is copied before GotoForChange, which may read the record again into the very
    // buffer that is used when seenRecord is null.
    const TKarteiRecordHeader seen = RecordHeader(seenRecord ? seenRecord : CurrentRecordBuffer());
    const bool locks = Session().LockProtocol == lpPessimistic;
    // Locks before reading. The other way round, another user could change the record between the
    // comparison and the lock.
    if (locks) LockRecord(number);
    TKarteiScopeGuard unlock([&] {
        if (locks) UnlockRecord(number);
    });
    GotoForChange(number);
    CheckNotChanged(seen);
    // This copy is the state before the edit. UpdateRecord compares the table with it, and
    // triggers receive it as the old record.
    FLastRecord->Copy(*FCurrentRecord);
    FEditedRecord = number;
    unlock.Dismiss();
}

void TKarteiCursor::ForgetEditedRecord() {
    FLastRecord->Initialize(0);
    FLastRecord->SetSize(RecordSize());
    // Zero means that no edit is in progress, which is what ModifyRecord tests.
    FEditedRecord = 0;
}

void TKarteiCursor::CancelRecord() {
    const int number = FEditedRecord;
    // The edit is forgotten even if unlocking throws.
    TKarteiScopeGuard end([&] { ForgetEditedRecord(); });
    if (number != 0 && Session().LockProtocol == lpPessimistic) UnlockRecord(number);
    end.Run();
}

// Makes the edited record the current one, even if a filter hides it. Reads it again if other users
// may have changed it.
void TKarteiCursor::GotoForChange(int number) {
    if (NeedsLocks() || FCurRecordNumber != number) SetCurrentRecord(number);
}

// Compares the current record with what the user has seen. Call it after GotoForChange, so that
// the buffer has the latest state.
void TKarteiCursor::CheckNotChanged(const TKarteiRecordHeader& seenHeader, bool blobsDiffer) {
    if (!NeedsLocks()) return;
    const TKarteiRecordHeader currentHeader = RecordHeader(CurrentRecordBuffer());
    // The ID is needed as well as the hash, because the slot of a deleted record can be taken by a
    // new one, even one with the same field values. BLOBs aren't part of the hash, so the caller
    // passes their result in blobsDiffer.
    if (currentHeader.Status != rsDeleted && int(currentHeader.ID) == int(seenHeader.ID) &&
        TMD5Digest(currentHeader.Hash) == TMD5Digest(seenHeader.Hash) && !blobsDiffer)
        return;
    // Moves the cursor before the error is raised, since the record it was on may be gone.
    RepositionCurrentRecord();
    RaiseTableError(KARTEI_KEYORRECDELETED);
}

bool TKarteiCursor::BlobsDiffer(const std::uint8_t* a, const std::uint8_t* b) const {
    // Without BLOB fields the condition is false at once and the records count as equal.
    for (int i = 1; i <= PhysicalFieldCount() && BlobFieldCount() > 0; i++) {
        const TKarteiFieldDefinition& field = *Data().GetFieldDefinitionByPos(i);
        const int number = AlteringStructure ? int(field.FieldNum) : i;
        if (field.DataType == dtBlob &&
            GetBlobSignature(number, a, fnStored) != GetBlobSignature(number, b, fnStored))
            return true;
    }
    return false;
}

// Writing

void TKarteiCursor::FireRecordTrigger(TKarteiTriggerType type, int recordNumber,
                                      std::uint8_t* record) {
    if (!SuppressTriggers)
        Engine().Trigger(type, FDatabaseManager, *this, recordNumber, record,
                         FLastRecord->Buffer());
}

// Calls `write`, which inserts, changes or deletes a record. If this fails, asks the application
// whether to try again. Errors from triggers are only rethrown.
template <class TWrite>
void TKarteiCursor::WriteOrAskToRetry(TKarteiErrorType type, int recordNumber, std::uint8_t* record,
                                      TWrite write) {
    for (;;) {
        // `write` sets this to true once its before trigger has run and back to false when the
        // record is stored. An error is therefore only offered for a retry while nothing has been
        // changed for good.
        bool canRetry = false;
        try {
            return write(canRetry);
        } catch (const std::exception& e) {
            if (SuppressTriggers || !canRetry) throw;
            const TKarteiErrorResponse response =
                Engine().Error(type, FDatabaseManager, *this, recordNumber, record, e);
            if (response == daAbort) Abort();
            // Only daRetry goes round the loop again, and then the whole of `write` runs anew,
            // including its before trigger. Other responses pass on the original exception.
            if (response != daRetry) throw;
        }
    }
}

// The write works on this copy. Numbers, ID and hash go into the copy, so a failed attempt leaves
// them out of the caller's record and a retry starts from the same input.
void TKarteiCursor::CopyToScratchRecord(const std::uint8_t* record) {
    FScratchRecord->Initialize(0);
    FScratchRecord->SetSize(RecordSize());
    FScratchRecord->CopyBuffer(record);
    FScratchRecord->SetStatus(CachedUpdates ? rsCachedUpdate : rsActive);
}

// Call RepositionCurrentRecord afterwards.
void TKarteiCursor::CopyScratchToCurrent() {
    FCurrentRecord->Copy(*FScratchRecord);
    FCurRecordNumber = FScratchRecord->Number();
    if (FHasExpressionFields) CalcExpressionFields(CurrentRecordBuffer());
}

void TKarteiCursor::AppendRecord(std::uint8_t* record, const TKarteiAppendOptions& options) {
    CheckNotReadOnly();
    WriteOrAskToRetry(etInsertError, -1, record, [&](bool& canRetry) {
        // Appending ends an edit in progress, and triggers then get an empty old record.
        ForgetEditedRecord();
        FireRecordTrigger(ttBeforeInsert, -1, record);
        canRetry = true;
        InsertRecord(record, options, canRetry);
    });
}

void TKarteiCursor::InsertRecord(std::uint8_t* record, const TKarteiAppendOptions& options,
                                 bool& canRetry) {
    auto write = WriteAccess();
    ResolveCrashedInsertInFreeSlot();
    // This only looks up the number, so that the record can be locked. The slot is taken in
    // StoreNewRecord, with the table's write lock held throughout.
    const int number = Data().GetNextFreeRecordNumber();
    auto lock = RecordAccess(number);

    CopyToScratchRecord(record);
    std::uint8_t* const scratch = FScratchRecord->Buffer();
    // In a copy for cached updates, a new record stores 0: it has no number in the original table
    // yet.
    if (!options.CopyRecordNo) FScratchRecord->SetOriginalNumber(CachedUpdates ? 0 : number);
    // The order matters from here on: the numbers must be there before a required field is
    // checked, and the hash has to cover the final field values. The ID must be set before the
    // keys are compared.
    if (FHasAutoIncFields && !options.SkipAutoInc) SetAutoIncFields(scratch, false);
    if (FHasValidityChecks) CheckRecordValidity(scratch);
    SetRecordID(scratch, false);
    if (options.SetRecordHash) FScratchRecord->SetHash(CalcRecordHash(scratch));
    if (!options.SkipKeyChecks) CheckUniqueKeys(scratch, nullptr);
    StoreNewRecord(!options.SkipKeys);
    // The record is now in the table, and a retry would insert it a second time.
    canRetry = false;

    CopyScratchToCurrent();
    // Tells the caller the number of the new record, in the header of the record passed in.
    StoreValue(record + 1, number);
    // Runs even if the after trigger throws, because the record is stored by then and the range
    // and filter have to include it.
    TKarteiScopeGuard follow([&] {
        if (options.RefreshFilter) RepositionAfterUpdate(number, CurrentRecordBuffer());
    });
    FireRecordTrigger(ttAfterInsert, number, CurrentRecordBuffer());
    follow.Run();
    lock.Run();
    write.Run();
}

void TKarteiCursor::ModifyRecord(std::uint8_t* record, const TKarteiModifyOptions& options) {
    CheckNotReadOnly();
    // An update can follow BeginEdit or come without it. In the second case the cursor's current
    // record becomes the old state, and the edit lasts only for this call.
    const bool isEditing = FEditedRecord != 0;
    if (!isEditing) {
        if (FCurRecordNumber == 0) RaiseTableError(KARTEI_NOCURRREC);
        FLastRecord->Copy(*FCurrentRecord);
        FEditedRecord = FCurRecordNumber;
    }
    const int number = FEditedRecord;
    // True only if BeginEdit has taken the lock. Otherwise UpdateRecord takes one for the duration
    // of the write.
    const bool isLocked = isEditing && Session().LockProtocol == lpPessimistic;
    // If the update fails, the edit ends only if it began here.
    TKarteiScopeGuard end([&] {
        if (!isEditing) ForgetEditedRecord();
    });
    WriteOrAskToRetry(etUpdateError, number, record, [&](bool& canRetry) {
        FireRecordTrigger(ttBeforeUpdate, number, record);
        canRetry = true;
        UpdateRecord(record, options, isLocked, canRetry);
    });
    end.Dismiss();
    // The stored version becomes the new old state. With the previous one, the next ModifyRecord
    // under optimistic locking would see the user's own change as someone else's and raise
    // KARTEI_KEYORRECDELETED.
    if (isEditing && !options.UnlockIt)
        FLastRecord->Copy(*FScratchRecord); // the edit continues
    else
        ForgetEditedRecord();
}

void TKarteiCursor::UpdateRecord(const std::uint8_t* record, const TKarteiModifyOptions& options,
                                 bool isLocked, bool& canRetry) {
    const int number = FEditedRecord;
    // Declared first, so that after a failure it runs last, when the locks have been released.
    TKarteiScopeGuard releaseBlobs([&] {
        if (!SuppressTriggers && BlobFieldCount() > 0)
            ReleaseBlobHandles(FLastRecord->Buffer(), fnStored);
    });
    auto write = WriteAccess();
    // Under the write lock this reads the latest state, which can't change any more before the
    // comparison below.
    GotoForChange(number);
    if (!isLocked) {
        // Without a lock since BeginEdit, another user may have written meanwhile, so the old
        // state is compared with the table before anything is locked or changed.
        CheckNotChanged(RecordHeader(FLastRecord->Buffer()),
                        BlobsDiffer(FLastRecord->Buffer(), CurrentRecordBuffer()));
        LockRecord(number);
    } else if (NeedsLocks()) {
        // A lock held since BeginEdit makes the comparison unnecessary, but only if it has really
        // lasted until now.
        FTableManager->CheckRecordLockNotLost(number);
    }
    TKarteiScopeGuard unlock([&] {
        if (!isLocked) UnlockRecord(number);
    });

    CopyToScratchRecord(record);
    std::uint8_t* const scratch = FScratchRecord->Buffer();
    if (FHasValidityChecks) CheckRecordValidity(scratch);
    // The ID comes from the table and not from the caller's buffer, since CheckNotChanged
    // identifies the record by it.
    if (!SuppressRecordIDs) FScratchRecord->SetID(FCurrentRecord->ID());
    if (CachedUpdates) FScratchRecord->SetOriginalNumber(FCurrentRecord->OriginalNumber());
    // With cached updates the record keeps the hash it had before the change instead of one for
    // its new values.
    FScratchRecord->SetHash(CachedUpdates ? FCurrentRecord->Hash() : CalcRecordHash(scratch));
    if (!options.SkipKeyChecks) CheckUniqueKeys(scratch, CurrentRecordBuffer());
    StoreChangedRecord(number);
    canRetry = false;

    CopyScratchToCurrent();
    TKarteiScopeGuard follow([&] {
        // At this point FLastRecord still has the old values, which the range and filter update
        // needs besides the new ones.
        if (options.RefreshFilter) RepositionAfterUpdate(number, FLastRecord->Buffer());
    });
    FireRecordTrigger(ttAfterUpdate, number, FScratchRecord->Buffer());
    if (isLocked && options.UnlockIt) UnlockRecord(number);
    follow.Run();
    unlock.Run();
    write.Run();
    releaseBlobs.Run();
}

void TKarteiCursor::RepositionAfterUpdate(int recordNumber, const std::uint8_t* oldRecord) {
    RefreshRangeAndFilterUpdate(recordNumber, CurrentRecordBuffer(), oldRecord);
    ClearBofAndEof();
    RepositionCurrentRecord();
}

void TKarteiCursor::DeleteRecord(std::uint8_t* record, bool refreshFilter) {
    CheckNotReadOnly();
    const int number = FCurRecordNumber;
    WriteOrAskToRetry(etDeleteError, number, record, [&](bool& canRetry) {
        // Having no current record is an error that the application is asked about too. The flag
        // goes back to false for the before trigger, whose errors are only rethrown.
        canRetry = true;
        if (number == 0 || (FBOF && FEOF)) {
            ClearRecord(record);
            RaiseTableError(KARTEI_NOCURRREC);
        }
        canRetry = false;
        GotoForChange(number);
        // Keeps the deleted values for the triggers and for releasing the BLOB handles, since the
        // current record is overwritten later.
        FLastRecord->Copy(*FCurrentRecord);
        TKarteiScopeGuard end([&] { ForgetEditedRecord(); });
        FireRecordTrigger(ttBeforeDelete, number, CurrentRecordBuffer());
        canRetry = true;
        EraseRecord(number, record, refreshFilter, canRetry);
        end.Run();
    });
}

void TKarteiCursor::EraseRecord(int number, const std::uint8_t* seenRecord, bool refreshFilter,
                                bool& canRetry) {
    TKarteiScopeGuard releaseBlobs([&] {
        if (!SuppressTriggers && BlobFieldCount() > 0)
            ReleaseBlobHandles(FLastRecord->Buffer(), fnStored);
    });
    auto write = WriteAccess();
    auto lock = RecordAccess(number);
    // Goes to the record again because the before trigger has run in the meantime, and the state
    // must now be read under the locks.
    GotoForChange(number);
    CheckNotChanged(RecordHeader(seenRecord), BlobsDiffer(seenRecord, CurrentRecordBuffer()));

    TKarteiHeld<TKarteiRecord> stored(Data().GetRecord(nullptr, number));
    RemoveRecordAndKeys(*stored, IndexCount() + 1);
    // The copy is taken after the removal, so it carries the deleted status into the current
    // record.
    FScratchRecord->Copy(*stored);
    stored.reset();
    FlushBuffers(false, false, true, true, BlobFieldCount() > 0);
    canRetry = false;

    CopyScratchToCurrent(); // the current record is now marked as deleted
    TKarteiScopeGuard follow([&] {
        if (!refreshFilter) return;
        RefreshRangeAndFilterDelete(number, CurrentRecordBuffer());
        RepositionCurrentRecord();
    });
    // The after trigger gets an empty record as the new one. The deleted values reach it as the
    // old record, from FLastRecord.
    FScratchRecord->Initialize(0);
    FireRecordTrigger(ttAfterDelete, number, FScratchRecord->Buffer());
    follow.Run();
    lock.Run();
    write.Run();
    releaseBlobs.Run();
}

// Writing the table's files

// Returns a guard that undoes a failed write.
//
// If the table is shared, discards all changes in memory, since the files still have the old state.
// In exclusive use or in a transaction, memory also has earlier changes that aren't in the files
// yet. So `undo` must revert only this write. Meanwhile BufferAll prevents writing to the files,
// since the disk may be full.
template <class TUndo>
auto TKarteiCursor::UndoOnFailure(TUndo undo) {
    struct TBlobState {
        int Handle, BlockNumber, Signature;
        bool IsDirty;
    };
    // The state is recorded when the guard is created, so UndoOnFailure must be called before the
    // write touches the BLOB buffers.
    std::vector<TBlobState> blobs;
    for (int handle = 0; const TKarteiBlobBuffer* blob = FBlobBuffers.NextObject(handle);)
        blobs.push_back({handle, blob->BlockNumber, blob->Signature, blob->IsDirty});

    // `undo` is copied into the guard, but it refers to local variables of the caller. These must
    // be declared before the guard, so that they still exist when it runs.
    return TKarteiScopeGuard([this, undo, blobs = std::move(blobs)] {
        // Runs after either kind of undo, even if that throws. The BLOBs become dirty again if
        // they were before, so that a retry writes them once more.
        TKarteiScopeGuard restoreBlobs([&] {
            FreeAllBlobs(false);
            for (const TBlobState& state : blobs) {
                TKarteiBlobBuffer* const blob = FBlobBuffers.FindObject(state.Handle);
                if (!blob) continue;
                blob->BlockNumber = state.BlockNumber;
                blob->Signature = state.Signature;
                blob->IsDirty = state.IsDirty;
            }
        });
        if (!Exclusive && !InTransaction()) return FTableManager->DiscardChanges();

        TKarteiBufferedFile* const files[] = {&Data(), &Index(), &Blob()};
        bool bufferAll[3];
        // The previous settings are remembered, because a file may have been buffering everything
        // already.
        for (int i = 0; i < 3; i++) bufferAll[i] = std::exchange(files[i]->BufferAll, true);
        TKarteiScopeGuard restoreFiles([&] {
            for (int i = 0; i < 3; i++) files[i]->BufferAll = bufferAll[i];
        });
        undo();
    });
}

// Returns whether there was anything to write.
bool TKarteiCursor::WriteAndFreeBlobs(std::uint8_t* record) {
    if (BlobFieldCount() == 0) return false;
    // The buffers are freed last: the signatures and block numbers must have been put into the
    // record first.
    UpdateBlobSignatures(record, fnCursor);
    const bool written = WriteDirtyBlobs();
    UpdateBlobBlocks(record, false, fnCursor);
    FreeAllBlobs(false);
    return written;
}

void TKarteiCursor::StoreNewRecord(bool withKeys) {
    // The counters are noted before SetAutoIncFields and SetRecordID raise them, so that a failed
    // insert can put them back.
    const int lastRecordID = Data().GetLastRecordID();
    const int lastAutoIncID = Data().GetLastAutoIncID();
    std::uint8_t* const record = FScratchRecord->Buffer();
    TKarteiHeld<TKarteiRecord> stored = TakeFreeRecordSlot();
    int keyCount = 0;
    TKarteiKey key;
    std::optional<TKarteiTextIndex::TChange> words;
    auto undoWrite = UndoOnFailure([&] {
        if (words) words->Undo();
        // keyCount is the position being worked on, so only finished indexes are undone. If AddKey
        // fails at position 3, the keys at 2, 1 and 0 are removed.
        while (--keyCount >= 0) {
            Keys(keyCount).GetKeyValues(record, key);
            Tree(keyCount).RemoveKey(key);
        }
        Data().DecRecordCount();
        Data().SetLastRecordID(lastRecordID);
        Data().SetLastAutoIncID(lastAutoIncID);
        // Keeps the BLOB blocks for the next record in this slot.
        UpdateBlobBlocks(stored->Buffer(), false, fnCursor);
        FreeRecordSlot(*stored);
    });
    Data().IncRecordCount();
    if (FHasAutoIncFields) SetAutoIncFields(record, true);
    SetRecordID(record, true);

    // A free slot can still own BLOB blocks. They must be taken into the new record before
    // CopyBuffer overwrites the slot, or they would be lost.
    if (BlobFieldCount() > 0) CopyBlobBlocks(stored->Buffer(), record, fnCursor);
    stored->CopyBuffer(record);
    for (; withKeys && keyCount <= IndexCount(); keyCount++) {
        Keys(keyCount).GetKeyValues(record, key);
        Tree(keyCount).AddKey(key, stored->Number());
    }
    // The object is put in place before Apply runs, so if Apply throws halfway, the guard finds it
    // and can undo the part already done.
    words.emplace(TextIndex(), nullptr, record, stored->Number()).Apply();
    const bool blobsWritten = WriteAndFreeBlobs(stored->Buffer());
    FScratchRecord->Copy(*stored);
    stored.reset();
    FlushBuffers(false, false, true, true, blobsWritten);
    undoWrite.Dismiss();
}

// Restores the slots of unchanged BLOBs in `record`. Throws if a BLOB has other blocks than in
// `stored`: a client could otherwise get at the BLOBs of another record.
static void CheckAndRestoreBlobSlots(const TKarteiCursor& cursor, const std::uint8_t* stored,
                                     std::uint8_t* record) {
    ForEachBlobField(cursor, [&](const TKarteiFieldDefinition& field) {
        const TBlobSlot storedSlot = LoadSlot(field, stored);
        TBlobSlot slot = LoadSlot(field, record);
        const TKarteiBlobBuffer* const blob =
            slot.Handle() != 0 ? &cursor.FindBlobBuffer(slot.Handle()) : nullptr;
        // The first block comes from the open buffer if the slot has a handle, otherwise from the
        // slot itself. If the stored slot has block 120, then 120 passes, and so does 0 for no
        // blocks, but 300 raises the error.
        const int first = blob ? blob->BlockNumber : int(slot.Reference);
        if (first != 0 && first != storedSlot.Reference)
            cursor.RaiseTableError(KARTEI_KEYORRECDELETED);
        // A changed BLOB that isn't open as a copy is left alone here, because WriteAndFreeBlobs
        // fills in its slot after writing.
        if (blob && blob->IsDirty && blob->OpenMode != bmCopy) return;
        slot.Reference = first;
        slot.Signature = first != 0 ? int(storedSlot.Signature) : 0;
        StoreSlot(field, record, slot);
    });
}

void TKarteiCursor::StoreChangedRecord(int number) {
    std::uint8_t* const record = FScratchRecord->Buffer();
    TKarteiHeld<TKarteiRecord> stored(Data().GetRecord(nullptr, number));
    // Comes before anything is changed, so a refused slot needs no undoing.
    if (Session().ServesClient()) CheckAndRestoreBlobSlots(*this, stored->Buffer(), record);
    TKarteiKey oldKey;
    TKarteiKey newKey;
    // Also fills oldKey and newKey, which the ReplaceKey calls rely on, so it must be called for
    // the same index just before them. The old key comes from the current record, which keeps the
    // old values until CopyScratchToCurrent.
    const auto keyDiffers = [&](int pos) {
        Keys(pos).GetKeyValues(CurrentRecordBuffer(), oldKey);
        Keys(pos).GetKeyValues(record, newKey);
        return std::memcmp(oldKey, newKey, Keys(pos).KeySize()) != 0;
    };
    const int lastAutoIncID = Data().GetLastAutoIncID();
    int indexesDone = 0;
    // Created while `stored` still has the old values, since CopyBuffer below replaces them.
    TKarteiTextIndex::TChange words(TextIndex(), stored->Buffer(), record, number);
    auto undoWrite = UndoOnFailure([&] {
        words.Undo();
        Data().SetLastAutoIncID(lastAutoIncID);
        stored->CopyBuffer(CurrentRecordBuffer());
        // Goes back over the finished indexes only and swaps the keys in those that were really
        // changed. After a failure at position 2, these are 1 and 0.
        while (--indexesDone >= 0)
            if (keyDiffers(indexesDone))
                Tree(indexesDone).ReplaceKey(newKey, oldKey, stored->Number());
    });
    stored->CopyBuffer(record);
    // The record has brought its own ID, so only the table's last ID may need raising.
    if (SuppressRecordIDs) SetRecordID(record, true);
    if (FHasAutoIncFields) UpdateLastAutoIncID(record);

    bool indexChanged = false;
    for (; indexesDone <= IndexCount(); indexesDone++) {
        if (!keyDiffers(indexesDone)) continue;
        Tree(indexesDone).ReplaceKey(oldKey, newKey, stored->Number());
        indexChanged = true;
    }
    // The operator |= evaluates its right side in any case, so the words are updated even if a key
    // has already changed. With || they could be skipped.
    indexChanged |= words.Apply();
    const bool blobsWritten = WriteAndFreeBlobs(stored->Buffer());
    FScratchRecord->Copy(*stored);
    stored.reset();
    // The index needs flushing only if a key or a word has changed.
    FlushBuffers(false, false, true, indexChanged, blobsWritten);
    undoWrite.Dismiss();
}

// `count` is the number of indexes from position 0 on, so passing IndexCount() + 1 covers the
// primary index and the others.
void TKarteiCursor::RemoveRecordAndKeys(TKarteiRecord& record, int count) {
    TKarteiKey key;
    int indexesDone = 0;
    TKarteiTextIndex::TChange words(TextIndex(), record.Buffer(), nullptr, record.Number());
    auto undoWrite = UndoOnFailure([&] {
        words.Undo();
        while (--indexesDone >= 0) {
            // The keys are rebuilt from the record itself, so its field values must stay intact as
            // long as the guard is active.
            Keys(indexesDone).GetKeyValues(record.Buffer(), key);
            Tree(indexesDone).AddKey(key, record.Number());
        }
    });
    for (; indexesDone < count; indexesDone++) {
        Keys(indexesDone).GetKeyValues(record.Buffer(), key);
        Tree(indexesDone).RemoveKey(key);
    }
    words.Apply();
    if (BlobFieldCount() > 0) DeleteAllBlobs(record.Buffer());
    undoWrite.Dismiss();
    Data().DecRecordCount();
    // The slot is given up last, when the values in it are no longer needed for undoing.
    FreeRecordSlot(record);
}

} // namespace kartei
