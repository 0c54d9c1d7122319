// Giving a table other fields, indexes and settings, in the cheapest of three ways: all records are
// written into a new table, or the indexes that differ are built anew, or only the definitions are
// stored.

#include "engine/cursor/Cursor.h"

#include "engine/expression/ValueConversions.h"
#include "engine/fulltext/TextIndex.h"
#include "engine/maintenance/DataLoss.h"
#include "engine/maintenance/IndexCopy.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/Progress.h"
#include "engine/maintenance/RecordConverter.h"
#include "engine/maintenance/TextSettings.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/support/TextRoutines.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <utility>

namespace kartei {

// True if the records must be written anew: another encryption, password, index page size, blob
// block size, locale, field count, or a changed field. The password counts only if the new
// definition is encrypted.
static bool NeedsNewRecords(const TKarteiCursor& cursor, const TKarteiTableDefinition& definition) {
    if (definition.Encrypted != cursor.Encrypted() ||
        (definition.Encrypted && definition.Password != cursor.Password()) ||
        definition.IndexPageSize != cursor.IndexPageSize() ||
        definition.BlobBlockSize != cursor.BlobBlockSize() ||
        definition.LocaleID != cursor.LocaleID() ||
        static_cast<int>(definition.Fields.size()) != cursor.PhysicalFieldCount())
        return true;
    // Safe to index only because the counts were found equal above. Positions start at 1 and the
    // vector at 0, so position 5 is compared with Fields[4].
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++)
        if (cursor.FieldDefinitionChanged(cursor.GetPhysicalFieldDefinitionByPos(i),
                                          definition.Fields[i - 1]))
            return true;
    return false;
}

static TKarteiTextSettings NewTextSettings(const TKarteiCursor& cursor,
                                           const TKarteiTableDefinition& definition) {
    // The stored settings are loaded first and the definition is applied on top. This reads the
    // index of the open cursor, so it has to happen before that index is emptied.
    TKarteiTextSettings settings;
    settings.Load(cursor.Index());
    settings.Take(definition);
    return settings;
}

// Records that have no automatic number yet must not get one that others have.
static int LastNumberFor(TKarteiCursor& cursor, const TKarteiTableDefinition& definition) {
    // A negative number in the definition means that the table's own last number is kept.
    int last = definition.LastAutoIncID < 0 ? cursor.LastAutoIncID() : definition.LastAutoIncID;
    // While this stays true the records needn't be read. It turns false if the wanted number is
    // below the table's, or if a field becomes automatic that wasn't before. With a last number of
    // 40, a wanted 10 and a highest stored value of 37, the scan returns 37.
    bool isHighest = last >= cursor.LastAutoIncID();
    std::vector<const TKarteiFieldDefinition*> oldFields;
    for (const TKarteiFieldDefinition& field : definition.Fields) {
        if (field.DataType != dtInteger || field.SubType != subAutoInc) continue;
        // Looked up by field number, not position, so a moved field is still found. A field that
        // is new has no old values to look at.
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
        // The old type decides how the value is read, since the field may have had another type
        // until now. Where no value is delivered, the result stays as it is.
        for (const TKarteiFieldDefinition* old : oldFields)
            if (cursor.GetPhysicalField(old->FieldPos, record.data(), value))
                last = std::max(last, GetIntegerFromBuffer(old->DataType, value));
    }
    return last;
}

// Tries to change the table in place and otherwise copies its records into a new table that takes
// its place. The definition is a copy because sizes and the last automatic number are adjusted in
// it.
void TKarteiCursor::AlterTable(TKarteiTableDefinition definition, bool suppressBackups) {
    CheckTransaction();
    CheckNotOpen();
    CheckExclusive();
    CheckNotReadOnly();
    // Rounded before anything is compared, so that a wanted 4100 counts as 4104 and doesn't cause
    // a rewrite of a table that already has 4104.
    definition.IndexPageSize = static_cast<int>(RoundUp(definition.IndexPageSize, 8));
    definition.BlobBlockSize = static_cast<int>(RoundUp(definition.BlobBlockSize, 8));
    VerifyTableParams(definition, false);
    if (FRemote) return FRemote->AlterTable(definition, suppressBackups);
    TKarteiProgress progress(Session(), OnProgress);
    TKarteiDataLoss losses(OnDataLost);

    OpenCursor();
    TKarteiScopeGuard close([&] { CloseCursor(); });
    CheckNotReadOnly();
    SelectIndexPos(NaturalOrderPos);
    // Needs the open cursor, and has to come before both ways, as each of them stores this
    // definition.
    definition.LastAutoIncID = LastNumberFor(*this, definition);
    // ChangeDefinitions alters the files, so it may run only when the records can stay. If it
    // returns false it has undone its work, and the table is copied instead.
    if (!NeedsNewRecords(*this, definition) && ChangeDefinitions(definition, progress)) {
        close.Run();
        return progress.Finish();
    }

    // Asked before the new table is created, so that a password the session already had is not
    // deleted at the end.
    const bool isNewPassword =
        definition.Encrypted && !Session().CheckForPassword(definition.Password);
    TKarteiScopeGuard forgetPassword([&, password = definition.Password] {
        if (isNewPassword) Session().DeletePassword(password);
    });
    // Declared before the new table, and therefore destroyed after it.
    const TKarteiTempDatabase tempDatabase(FDatabaseManager);
    TKarteiNewTable newTable(tempDatabase, FDatabaseManager, FTableName);
    newTable.Cursor().AlteringStructure = true;
    newTable.Cursor().SuppressFieldTrimming = true;
    newTable.Create(WithoutIndexes(definition, true));
    if (ConvertRecords(newTable.Cursor(), losses, progress)) {
        newTable.Cursor().BuildAllIndexes(definition, NewTextSettings(*this, definition));
        newTable.Cursor().RenumberFields();
        const bool keepBackup = !suppressBackups && !FDatabaseManager.InMemory();
        // The old table stays open up to this point, because its records and text settings are
        // read until then.
        newTable.TakePlace(keepBackup, [&] { close.Run(); });
    }
    // Also reached when a loss was refused: the new table has then not taken the place of the old
    // one.
    close.Run();
    progress.Finish();
}

// All records into a new table

// False when the application doesn't accept a loss.
bool TKarteiCursor::ConvertRecords(TKarteiCursor& newTable, TKarteiDataLoss& losses,
                                   TKarteiProgress& progress) {
    TKarteiRecordConverter converter(*this, newTable, losses);
    std::vector<std::uint8_t> record(RecordSize());
    std::vector<std::uint8_t> newRecord(newTable.RecordSize());
    const int recordsUsed = PhysicalRecordsUsed();
    for (int number = 1; number <= recordsUsed; number++) {
        ReadRecordInto(number, record.data(), dirForward);
        if (RecordHeader(record.data()).Status == rsDeleted) continue;
        // Runs at the end of each round, and also when the record is refused or an error is
        // thrown.
        TKarteiScopeGuard freeBlobs([&] { newTable.FreeAllBlobs(true); });
        if (!converter.Convert(record.data(), newRecord.data())) return false;
        try {
            newTable.AppendRecord(newRecord.data(), {.RefreshFilter = false});
        } catch (const EKarteiEngineError& e) {
            // An error of the files says nothing about this one record, so leaving the record out
            // wouldn't help.
            if (losses.IsFileError(e.ErrorCode)) throw;
            // Two records have one ID: the old table is damaged, and has to be repaired first.
            if (e.ErrorCode == KARTEI_KEYVIOL && newTable.AutoPrimaryIndex() &&
                SameName(e.Names.IndexName, "Primary"))
                Index().RaiseCorruptError();
            // With an accepted error the record is missing from the new table and the loop goes
            // on, which KeepsAllRecords forbids.
            if (KeepsAllRecords) throw;
            if (!losses.AcceptsError(e)) return false;
        }
        progress.Reached(number, recordsUsed);
    }
    // Carried over so that the new table goes on from the old table's last ID.
    newTable.Data().SetLastRecordID(Data().GetLastRecordID());
    return true;
}

// In place

static bool NeedsNewWords(const TKarteiCursor& cursor, const TKarteiTableDefinition& definition) {
    // Settings that can't be loaded count as changed, and nothing is compared with them then.
    TKarteiTextSettings settings;
    return !settings.Load(cursor.Index()) || settings != NewTextSettings(cursor, definition) ||
           cursor.IndexDefinitionChanged(cursor.GetIndexDefinition(TextIndexPos),
                                         definition.TextIndex, definition.Fields);
}

// The positions of the indexes that need new keys.
static std::vector<int> ChangedIndexes(const TKarteiCursor& cursor,
                                       const TKarteiTableDefinition& definition, bool all) {
    std::vector<int> changed;
    // Indexes are compared by position, not by name. If the first of two is dropped, the former
    // second is compared with the old first, and the old position 2 goes away. A position beyond
    // the old count has no definition to compare with, so that test comes first.
    const auto check = [&](int indexPos, const TKarteiIndexDefinition& index) {
        if (all || indexPos > cursor.IndexCount() ||
            cursor.IndexDefinitionChanged(cursor.GetIndexDefinition(indexPos), index,
                                          definition.Fields))
            changed.push_back(indexPos);
    };
    check(PrimaryIndexPos, definition.PrimaryIndex);
    for (std::size_t i = 0; i < definition.SecondaryIndexes.size(); i++)
        check(static_cast<int>(i) + 1, definition.SecondaryIndexes[i]);
    return changed;
}

static const TKarteiIndexDefinition& IndexAt(const TKarteiTableDefinition& definition,
                                             int indexPos) {
    return indexPos == PrimaryIndexPos ? definition.PrimaryIndex
                                       : definition.SecondaryIndexes[indexPos - 1];
}

// False when a unique index can't take all records. Nothing has changed then: records are left out
// of a new table, but never deleted in the old one.
bool TKarteiCursor::ChangeDefinitions(const TKarteiTableDefinition& definition,
                                      TKarteiProgress& progress) {
    const int indexCount = static_cast<int>(definition.SecondaryIndexes.size());
    // The settings of the words go into an empty file, so all indexes are built anew with them.
    const bool newWords = NeedsNewWords(*this, definition);
    const std::vector<int> changed = ChangedIndexes(*this, definition, newWords);
    std::optional<TKarteiIndexCopy> copy;
    // The copy is what a failure is undone from. It is skipped if no index is built or deleted;
    // new words put all positions into the list, so they are covered too.
    if (!changed.empty() || indexCount != IndexCount()) copy.emplace(*FTableManager);
    // Runs on a false result and on an exception. The index is restored before the buffers are
    // freed and the definitions read again, so that nothing of the failed attempt is left in
    // memory.
    TKarteiScopeGuard takeBack([&] {
        if (copy) copy->Restore();
        FreeBuffers(false, true, true);
        Data().ReadFieldDefinitions();
        ReloadIndexes();
    });

    // From the last one down, so that the remaining positions don't shift: with four old and two
    // new indexes, 4 goes first, then 3.
    for (int indexPos = IndexCount(); indexPos > indexCount; indexPos--) {
        FreeIndexPages(indexPos);
        Index().DeleteIndex(indexPos, true);
    }
    // Positions that are new have no pages yet.
    for (const int indexPos : changed)
        if (indexPos <= IndexCount()) FreeIndexPages(indexPos);
    if (newWords) {
        // Has to be read before EmptyIndex, which removes the stored settings it starts from.
        const TKarteiTextSettings textSettings = NewTextSettings(*this, definition);
        EmptyIndex();
        textSettings.Store(Index());
        Index().SetIndexDefinition(TextIndexPos, definition.TextIndex);
    }
    if (!BuildIndexes(definition, changed, &progress)) return false;
    if (newWords) TextIndex().AddAllEntries();
    for (int i = 1; i <= PhysicalFieldCount(); i++)
        UpdatePhysicalFieldDefinitionByPos(i, definition.Fields[i - 1]);
    // Unchanged indexes are included, since their definitions may differ in ways that need no new
    // keys.
    for (int indexPos = PrimaryIndexPos; indexPos <= indexCount; indexPos++)
        Index().UpdateIndexDefinition(indexPos, IndexAt(definition, indexPos));
    FTableManager->UpdateDataHeader(definition);
    // Flushed before the guard is dismissed, so that a failed write is still undone.
    FlushBuffers(true, false, true, true, false);
    takeBack.Dismiss();
    return true;
}

// False when a unique one has no place for all records.
bool TKarteiCursor::BuildIndexes(const TKarteiTableDefinition& definition,
                                 const std::vector<int>& positions, TKarteiProgress* progress) {
    // The count comes first, so that added positions exist when their definitions are set. The
    // cursor then reloads them before any is built.
    Index().SetIndexCount(static_cast<int>(definition.SecondaryIndexes.size()));
    for (const int indexPos : positions)
        Index().SetIndexDefinition(indexPos, IndexAt(definition, indexPos));
    ReloadIndexes();

    // The handler is taken away during the builds and put back on every way out. Without a
    // progress object the builds report nothing.
    TKarteiScopeGuard restoreProgress(
        [&, onProgress = std::exchange(OnProgress, nullptr)] { OnProgress = onProgress; });
    const auto count = static_cast<int>(positions.size());
    for (int i = 0; i < count; i++) {
        // Each index gets an equal share: the second of four at 50 percent reports 150 of 400.
        if (progress)
            OnProgress = [=](int percent) { progress->Reached(100 * i + percent, 100 * count); };
        if (!BuildIndex(positions[i], true).empty()) return false;
    }
    return true;
}

// Of a table that has got its records only just now.
void TKarteiCursor::BuildAllIndexes(const TKarteiTableDefinition& definition,
                                    const TKarteiTextSettings& textSettings) {
    std::vector<int> positions(definition.SecondaryIndexes.size() + 1);
    // Three secondary indexes give four positions. This relies on PrimaryIndexPos being directly
    // before 1.
    std::iota(positions.begin(), positions.end(), PrimaryIndexPos);
    SelectIndexPos(NaturalOrderPos);
    EmptyIndex();
    textSettings.Store(Index());
    Index().SetIndexDefinition(TextIndexPos, definition.TextIndex);
    // No way back here, unlike in ChangeDefinitions: a failure ends in an error, which in
    // AlterTable comes before the old table is replaced.
    if (!BuildIndexes(definition, positions, nullptr)) Index().RaiseCorruptError();
    TextIndex().AddAllEntries();
}

} // namespace kartei
