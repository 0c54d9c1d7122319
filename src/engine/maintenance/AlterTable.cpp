// Changes the fields, indexes and settings of a table in the cheapest of three ways: writes all
// records into a new table, rebuilds the indexes that differ, or stores only the definitions.

#include "engine/cursor/TableStructure.h"
#include "engine/cursor/TextIndex.h"
#include "engine/expression/ValueConversions.h"
#include "engine/maintenance/DataLoss.h"
#include "engine/maintenance/IndexCopy.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/RecordConverter.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/support/errors/FileErrors.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <optional>

namespace kartei {

// Compares what the stored records and the page layout depend on. If a setting that affects them
// is left out here, TryAlterInPlace keeps records that don't match the new definition.
static bool NeedsNewRecords(const TKarteiCursor& cursor, const TKarteiTableDefinition& definition) {
    if (definition.Encrypted != cursor.Encrypted() ||
        (definition.Encrypted && definition.Password != cursor.Password()) ||
        definition.IndexPageSize != cursor.IndexPageSize() ||
        definition.BlobBlockSize != cursor.BlobBlockSize() ||
        definition.LocaleID != cursor.LocaleID() ||
        static_cast<int>(definition.Fields.size()) != cursor.PhysicalFieldCount())
        return true;
    // The counts are equal at this point, so each position has a new definition. Positions start
    // at 1, the vector at 0.
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++)
        if (FieldDefinitionChanged(cursor.GetPhysicalFieldDefinitionByPos(i),
                                   definition.Fields[i - 1]))
            return true;
    return false;
}

// Stored settings come first and the definition overrides them, so settings it doesn't mention
// survive. Damaged ones count as the defaults.
static TKarteiTextSettings NewTextSettings(const TKarteiCursor& cursor,
                                           const TKarteiTableDefinition& definition) {
    TKarteiTextSettings settings;
    settings.LoadUnlessDamaged(cursor.Index());
    settings.ApplyDefinition(definition);
    return settings;
}

// Returns the last auto-increment number for the new definition: at least the highest one in the
// table, so that new numbers are unused.
static int LastAutoIncFor(TKarteiCursor& cursor, const TKarteiTableDefinition& definition) {
    int last = definition.LastAutoIncID < 0 ? cursor.LastAutoIncID() : definition.LastAutoIncID;
    // The records need no scan if the number isn't lowered and each auto-increment field already
    // was one. Otherwise they may hold higher values. If the table's last number is 50, the
    // definition asks for 10 and the highest value found is 42, the result is 42.
    bool isHighest = last >= cursor.LastAutoIncID();
    std::vector<const TKarteiFieldDefinition*> oldFields;
    for (const TKarteiFieldDefinition& field : definition.Fields) {
        if (field.DataType != dtInteger || field.SubType != subAutoInc) continue;
        // Looks for the old field by its number rather than its position, which may have changed.
        // A field without an old one has no values yet.
        const auto* const old = cursor.Data().GetFieldDefinitionByNumber(field.FieldNum);
        if (!old) continue;
        oldFields.push_back(old);
        isHighest &= old->DataType == dtInteger && old->SubType == subAutoInc;
    }
    if (isHighest || oldFields.empty()) return last;

    std::vector<std::uint8_t> record(cursor.RecordSize());
    std::uint8_t value[ValueBufferSize];
    for (int number = 1; number <= cursor.PhysicalRecordsUsed(); number++) {
        cursor.ReadRecordInto(number, record.data(), dirForward);
        if (TKarteiCursor::RecordHeader(record.data()).Status == rsDeleted) continue;
        for (const TKarteiFieldDefinition* old : oldFields)
            if (cursor.GetPhysicalField(old->FieldPos, record.data(), value))
                last = std::max(last, GetIntegerFromBuffer(old->DataType, value));
    }
    return last;
}

// Copying all records into a new table

// Returns false if the application doesn't accept a data loss.
static bool CopyAndConfirmLosses(TKarteiCursor& oldTable, TKarteiCursor& newTable,
                                 TKarteiDataLoss& losses, TKarteiProgress& progress) {
    TKarteiRecordConverter converter(oldTable, newTable, losses);
    std::vector<std::uint8_t> record(oldTable.RecordSize());
    std::vector<std::uint8_t> newRecord(newTable.RecordSize());
    const int recordsUsed = oldTable.PhysicalRecordsUsed();
    for (int number = 1; number <= recordsUsed; number++) {
        oldTable.ReadRecordInto(number, record.data(), dirForward);
        if (TKarteiCursor::RecordHeader(record.data()).Status == rsDeleted) continue;
        // Declared inside the loop, so the BLOBs of the new record are freed after each record,
        // also if a loss is refused or an exception leaves the loop.
        TKarteiScopeGuard freeBlobs([&] { newTable.FreeAllBlobs(true); });
        if (!converter.ConvertAndConfirmLosses(record.data(), newRecord.data())) return false;
        try {
            newTable.AppendRecord(newRecord.data(), {.RefreshFilter = false});
        } catch (const EKarteiEngineError& e) {
            // A file error says nothing about this record, so it ends the copying instead of being
            // offered as a record loss.
            if (IsFileError(e.ErrorCode)) throw;
            // Two records have the same ID, so the old table is damaged and has to be repaired
            // first.
            if (e.ErrorCode == KARTEI_KEYVIOL && newTable.AutoPrimaryIndex() &&
                SameName(e.Names.IndexName, "Primary"))
                oldTable.Index().RaiseCorruptError();
            if (oldTable.KeepsAllRecords) throw;
            if (!losses.ConfirmRecordLoss(e)) return false;
        }
        progress.Reached(number, recordsUsed);
    }
    // Deleted and lost records may have had the highest IDs, so the counter is carried over
    // instead of following from the copied records.
    newTable.Data().SetLastRecordID(oldTable.Data().GetLastRecordID());
    return true;
}

// Altering a table in place

static bool NeedsNewTextIndex(const TKarteiCursor& cursor,
                              const TKarteiTableDefinition& definition) {
    TKarteiTextSettings settings;
    // The settings must be loaded before they are compared, and the || keeps that order. Damaged
    // settings need a new index even if the definition changes nothing.
    return !settings.LoadUnlessDamaged(cursor.Index()) ||
           settings != NewTextSettings(cursor, definition) ||
           IndexDefinitionChanged(cursor, cursor.GetIndexDefinition(TextIndexPos),
                                  definition.TextIndex, definition.Fields);
}

// Returns the positions of the indexes that need new keys.
static std::vector<int> ChangedIndexes(const TKarteiCursor& cursor,
                                       const TKarteiTableDefinition& definition, bool all) {
    std::vector<int> changed;
    const auto check = [&](int indexPos, const TKarteiIndexDefinition& index) {
        // A position behind the old count is a new index, which has no old definition to compare.
        // With two old secondary indexes and three new ones, position 3 is listed without a
        // comparison.
        if (all || indexPos > cursor.IndexCount() ||
            IndexDefinitionChanged(cursor, cursor.GetIndexDefinition(indexPos), index,
                                   definition.Fields))
            changed.push_back(indexPos);
    };
    check(PrimaryIndexPos, definition.PrimaryIndex);
    for (std::size_t i = 0; i < definition.SecondaryIndexes.size(); i++)
        check(static_cast<int>(i) + 1, definition.SecondaryIndexes[i]);
    return changed;
}

// Changes the table in place. If a unique index can't take all records, returns false and changes
// nothing. The caller then writes a new table, which may leave out records.
static bool TryAlterInPlace(TKarteiCursor& cursor, const TKarteiTableDefinition& definition,
                            TKarteiProgress& progress) {
    const int indexCount = static_cast<int>(definition.SecondaryIndexes.size());
    // The full-text settings can be stored only in an empty index file. So if they change, all
    // indexes are rebuilt.
    const bool newWords = NeedsNewTextIndex(cursor, definition);
    const std::vector<int> changed = ChangedIndexes(cursor, definition, newWords);
    TKarteiIndexFile& index = cursor.Index();
    std::optional<TKarteiIndexCopy> copy;
    // The copy is made before the first change to the index file. If only definitions change, no
    // pages are rebuilt and no copy is needed.
    if (!changed.empty() || indexCount != cursor.IndexCount()) copy.emplace(*cursor.TableManager());
    // Runs on each exit before Dismiss, whether by false or by an exception. The index file is put
    // back first, then the buffers are dropped and the definitions read again, so that memory
    // matches the files.
    TKarteiScopeGuard restoreTable([&] {
        if (copy) copy->Restore();
        cursor.FreeBuffers(false, true, true);
        cursor.Data().ReadFieldDefinitions();
        cursor.ResetIndexKeys();
    });

    // Goes from the last index down, so that a deletion doesn't move an index still to be deleted.
    // With 5 old and 3 new indexes, it deletes 5 and then 4.
    for (int indexPos = cursor.IndexCount(); indexPos > indexCount; indexPos--) {
        cursor.FreeIndexPages(indexPos);
        index.DeleteIndex(indexPos, true);
    }
    for (const int indexPos : changed)
        if (indexPos <= cursor.IndexCount()) cursor.FreeIndexPages(indexPos);
    if (newWords) {
        // Must come before EmptyIndex, because the settings that the definition doesn't mention
        // are loaded from the file that is about to be emptied.
        const TKarteiTextSettings textSettings = NewTextSettings(cursor, definition);
        cursor.EmptyIndex();
        textSettings.Store(index);
        index.SetIndexDefinition(TextIndexPos, definition.TextIndex);
    }
    if (!BuildIndexesIfUnique(cursor, definition, changed, &progress)) return false;
    if (newWords) cursor.TextIndex().AddAllEntries();
    // Only definitions are written from here on. The records can stay as they are because
    // NeedsNewRecords found no difference that affects them.
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++)
        cursor.UpdatePhysicalFieldDefinitionByPos(i, definition.Fields[i - 1]);
    for (int indexPos = PrimaryIndexPos; indexPos <= indexCount; indexPos++)
        index.UpdateIndexDefinition(indexPos, IndexAt(definition, indexPos));
    cursor.TableManager()->UpdateDataHeader(definition);
    cursor.FlushBuffers(true, false, true, true, false);
    // The changes are flushed before this, so an error while writing them still restores the
    // table.
    restoreTable.Dismiss();
    return true;
}

// Altering a table in the cheapest way

void AlterTable(TKarteiCursor& cursor, TKarteiTableDefinition definition, bool suppressBackups) {
    CheckCanReplaceTable(cursor);
    VerifyTableParams(cursor, definition, false);
    if (auto* remote = cursor.Remote()) return remote->AlterTable(definition, suppressBackups);
    TKarteiProgress progress(cursor.Session(), cursor.OnProgress);
    TKarteiDataLoss losses(cursor.OnDataLost);

    cursor.OpenCursor();
    TKarteiScopeGuard close([&] { cursor.CloseCursor(); });
    cursor.CheckNotReadOnly();
    cursor.SelectIndexPos(NaturalOrderPos);
    // Needs the open cursor, and comes before the choice of the way so that both ways store the
    // same number.
    definition.LastAutoIncID = LastAutoIncFor(cursor, definition);
    // If the table can't be altered in place, it is unchanged again, and the code below can copy
    // it as if nothing had been tried.
    if (!NeedsNewRecords(cursor, definition) && TryAlterInPlace(cursor, definition, progress)) {
        close.Run();
        return progress.Finish();
    }

    TKarteiSessionManager& session = cursor.Session();
    // Asked before the new table is created. Only a password that the session didn't know before
    // is removed at the end, and one the user had already entered stays.
    const bool isNewPassword =
        definition.Encrypted && !session.CheckForPassword(definition.Password);
    TKarteiScopeGuard forgetPassword([&, password = definition.Password] {
        if (isNewPassword) session.DeletePassword(password);
    });
    TKarteiDatabaseManager& database = cursor.DatabaseManager();
    // Declared before the new table and so destroyed after it, since the table lives in this
    // database.
    const TKarteiTempDatabase tempDatabase(database);
    TKarteiNewTable newTable(tempDatabase, database, cursor.TableName());
    newTable.Cursor().AlteringStructure = true;
    newTable.Cursor().SuppressFieldTrimming = true;
    newTable.Create(WithoutIndexes(definition, true));
    // If the application refuses a loss, the new table is dropped and the old one stays in place.
    if (CopyAndConfirmLosses(cursor, newTable.Cursor(), losses, progress)) {
        // The text settings come from the index file of the old table, so this must happen before
        // the callback below closes the cursor.
        newTable.BuildIndexes(definition, NewTextSettings(cursor, definition));
        RenumberFields(newTable.Cursor());
        newTable.ReplaceOldTable(!suppressBackups && !database.InMemory(), [&] { close.Run(); });
    }
    close.Run();
    progress.Finish();
}

} // namespace kartei
