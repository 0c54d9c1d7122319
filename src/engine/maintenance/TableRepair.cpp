/*
 * Goes through a table in four stages, each building on the ones before it. The header stage makes
 * the table readable and decides whether the index is worth checking. The record stage copies one
 * record at a time into a buffer, checks it there and, in a repair, writes changes back; on the
 * way it gathers record and word counts, highest IDs and the numbers of doubtful records. The
 * index stage compares the indexes with those counts, and a rebuild may delete records with
 * duplicate keys. The counter stage compares the stored counters with what is left.
 */
#include "engine/maintenance/TableRepair.h"

#include "engine/cursor/TextIndex.h"
#include "engine/maintenance/IndexCheck.h"
#include "engine/support/errors/FileErrors.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kartei {

// FFindings takes the member FOnLog because `onLog` has been moved from by then. This needs FOnLog
// to be declared before FFindings.
TKarteiTableRepair::TKarteiTableRepair(TKarteiCursor& cursor, const TKarteiRepairOptions& options,
                                       TKarteiLogEvent onLog,
                                       TKarteiSteppedProgressEvent onSteppedProgress)
    : FCursor(cursor),
      FOptions(options),
      FOnLog(std::move(onLog)),
      FOnSteppedProgress(std::move(onSteppedProgress)),
      FFindings(FOnLog, options.VerifyOnly) {}

// Call it once per object, since the counts, the highest IDs and the bitmap of IDs are never
// reset. The counters must come last: rebuilding the indexes can delete records and so lower
// FRecordCount.
void TKarteiTableRepair::CheckAndRepair() {
    CheckHeaders();
    CheckAndRepairRecords();
    CheckAndRepairIndexes();
    CheckAndRepairCounters();
}

// The callback holds its own copy of `step` but only a pointer to this object, so the result must
// not outlive the repair.
TKarteiProgress TKarteiTableRepair::Progress(const std::string& step) const {
    return {FCursor.Session(), [this, step](int percent) {
                if (FOnSteppedProgress) FOnSteppedProgress(step, percent);
            }};
}

// Headers

// Returns false if the list of free records contains a record in use, which a new one would
// overwrite.
static bool IsFreeRecordListValid(TKarteiDataFile& file) {
    // A damaged header may count more blocks than the file has, so only numbers within both limits
    // are read.
    const int used = std::min(file.IOBlocksUsed(), BlocksInFile(file));
    int number = file.GetNextFreeRecordNumber();
    // The limit on `count` ends a list that goes in circles. `number` is then still between 1 and
    // `used`, so the check after the loop rejects it.
    for (int count = 0; count < used && number >= 1 && number <= used; count++) {
        const TKarteiHeld<TKarteiRecord> record(file.GetRecord(nullptr, number));
        if (record->Status() != rsDeleted) return false;
        number = record->NextFreeNumber();
    }
    // A sound list ends with 0 or with the number after the last block, for example 11 if 10
    // blocks are used.
    return number == 0 || number == file.IOBlocksUsed() + 1;
}

void TKarteiTableRepair::CheckHeaders() {
    const std::string step = std::string(Doing()) + "headers";
    if (FOnSteppedProgress) FOnSteppedProgress(step, 0);
    const bool freeRecordsAreValid =
        IsFreeRecordListValid(FCursor.Data()); // checked first, since a repair resets the list
    if (!FOptions.VerifyOnly) RepairDataHeader();
    const auto valid = FCursor.TableManager()->RepairHeaders(FOnLog, FOptions.VerifyOnly);
    // Uses &= because RepairDataHeader may have cleared the flag, and this later check may find
    // the mended header valid.
    FHeadersAreValid &= valid.Data && valid.Index && valid.Blob;
    if (FHeadersAreValid && !freeRecordsAreValid)
        FFindings.ReportAndMayRepair("Invalid next free record pointer");

    // Fetched only now, since RepairDataHeader may have closed and reopened the cursor.
    TKarteiIndexFile& index = FCursor.Index();
    // If this is false, the record stage skips its key lookups and the index stage treats the
    // indexes as invalid without walking their pages.
    FIndexValid = valid.Index && index.GetSize() == index.FileSize();
    if (!FTextSettings.LoadUnlessDamaged(index)) {
        FFindings.ReportAndMayRepair("Invalid or corrupt text indexing parameters in index");
        FIndexValid = false;
    }
    if (FOnSteppedProgress) FOnSteppedProgress(step, 100);
}

static std::vector<TKarteiFieldDefinition> FieldsOf(const TKarteiDataFile& file) {
    // Holds copies, so the list taken before a header repair keeps the old sizes and offsets for
    // the comparison afterwards.
    std::vector<TKarteiFieldDefinition> fields;
    for (int i = 1; i <= file.FieldCount(); i++) fields.push_back(*file.GetFieldDefinitionByPos(i));
    return fields;
}

// Returns whether damaged lengths have moved fields, so that the records can't be read.
static bool HaveSizesMovedFields(const std::vector<TKarteiFieldDefinition>& before,
                                 const std::vector<TKarteiFieldDefinition>& after) {
    bool sizesDiffer = false;
    bool placesDiffer = false;
    for (std::size_t i = 0; i < before.size(); i++) {
        sizesDiffer |= before[i].DataSize != after[i].DataSize;
        placesDiffer |= before[i].Offset != after[i].Offset;
    }
    // Both must differ. If the second of three fields changes from 10 to 12 bytes and the third
    // one moves by 2, records were laid out differently than the header said. If only the last
    // field's size changes, no offset moves and the result is false.
    return sizesDiffer && placesDiffer;
}

// Returns the block size that follows from the file's size and number of blocks, or 0.
static int DeducedBlockSize(const TKarteiBufferedFile& file) {
    // Without blocks there is nothing to divide by.
    if (!file.IsOpen() || file.IOBlocksUsed() == 0) return 0;
    const std::int64_t bytes = file.GetSize() - file.HeaderSize();
    const std::int64_t size = bytes / file.IOBlocksUsed();
    // Multiplying back reveals a remainder. With 10 blocks, 40960 bytes give 4096, but 40961 bytes
    // also divide to 4096 and fail this test, so the result is 0.
    return size * file.IOBlocksUsed() == bytes && size <= INT32_MAX ? static_cast<int>(size) : 0;
}

// Replaces an invalid block size only if the right one follows from the file's size: a wrong guess
// would lose all BLOBs.
static void RepairBlockSizes(TKarteiCursor& cursor, THeaderFindings& findings) {
    TKarteiDataFile& data = cursor.Data();
    const int pageSize = DeducedBlockSize(cursor.Index());
    // The report comes last in the condition, so an invalid size is logged here only if a usable
    // replacement is known.
    if (!IsUsableIndexPageSize(data.IndexPageSize()) && IsUsableIndexPageSize(pageSize) &&
        findings.ReportAndMayRepair("Invalid index page size in table header"))
        data.SetBlockSizes(pageSize, data.BlobBlockSize());
    const int blockSize = DeducedBlockSize(cursor.Blob());
    if (!IsUsableBlobBlockSize(data.BlobBlockSize()) && IsUsableBlobBlockSize(blockSize) &&
        findings.ReportAndMayRepair("Invalid BLOB block size in table header"))
        data.SetBlockSizes(data.IndexPageSize(), blockSize);
}

// The header of the data file comes first, since it describes the other files.
void TKarteiTableRepair::RepairDataHeader() {
    TKarteiDataFile& data = FCursor.Data();
    const std::vector<TKarteiFieldDefinition> before = FieldsOf(data);
    // Separate from FFindings, so that HasProblems() tells below whether a block size was mended.
    THeaderFindings sizes(FOnLog, false);
    RepairBlockSizes(FCursor, sizes);
    // Mending a block size may leave RepairHeader nothing to fix, but the cursor must be reopened
    // even then. Hence both must be without problems for an early return.
    if (data.RepairHeader(FOnLog, false) && !sizes.HasProblems()) return;
    FHeadersAreValid = false;
    FDataHeaderIsMended = true;
    // The second pass logs nothing and only checks whether the first one succeeded.
    if (!data.RepairHeader({}, true) || HaveSizesMovedFields(before, FieldsOf(data)))
        FCursor.RaiseTableError(KARTEI_HEADERCORRUPT);
    // Reopen the cursor: its definitions are outdated, and the table may have BLOBs now.
    FCursor.CloseCursor();
    FCursor.OpenCursor();
}

// Records

void TKarteiTableRepair::CheckAndRepairRecords() {
    // The BLOB check and the record buffer are set up only now, since the header repair can change
    // the field definitions they depend on.
    FBlobs.emplace(FCursor, FOptions, FFindings);
    FRecord.resize(FCursor.PhysicalRecordSize());
    FLastRecordID = FCursor.Data().GetLastRecordID();
    for (int i = 1; i <= FCursor.PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = FCursor.GetPhysicalFieldDefinitionByPos(i);
        if (field.DataType == dtInteger && field.SubType == subAutoInc) FAutoIncFields.push_back(i);
    }

    TKarteiProgress progress = Progress(std::string(Doing()) + "record, index, and BLOB data");
    // A truncated file holds fewer records than its header counts. The missing ones are skipped
    // here, and the counter stage then notices the difference in the record count.
    const int count = std::min(FCursor.PhysicalRecordsUsed(), BlocksInFile(FCursor.Data()));
    for (int number = 1; number <= count; number++) {
        // An error in one record is logged and the loop goes on, so that the other records can
        // still be checked.
        try {
            CheckRecord(number);
        } catch (const std::exception& e) {
            // End the repair if the disk is full.
            if (!FOptions.VerifyOnly && IsFileError(ConvertExceptionToCode(e))) throw;
            const std::string work = FOptions.VerifyOnly ? "verification" : "repair";
            // If the record couldn't be read at all, this ID is 0, because CheckRecord clears the
            // buffer first. Otherwise the message would name the previous record's ID.
            const int id = TKarteiCursor::RecordHeader(FRecord.data()).ID;
            FFindings.ReportAndMayRepair("Unexpected error '" + std::string(e.what()) +
                                             "' during " + work + RecordLogText(number, id) +
                                             ", continuing with " + work,
                                         "");
        }
        progress.Reached(number, count);
    }
    // If no record matches the repaired header, the header is still wrong.
    if (FDataHeaderIsMended && FRecordCount > 0 && FSoundRecords == 0)
        FCursor.RaiseTableError(KARTEI_HEADERCORRUPT);
    // Runs after the loop, in which FBlobs has been shown the records. A verification leaves
    // damaged headers as they are and then skips this check.
    if (!FOptions.VerifyOnly || FHeadersAreValid) FBlobs->CheckAndRepairFreeBlocks();
    progress.Finish();
}

// The checks work on the copy in FRecord, and the stored record is changed only at the end. This
// lets a verification run the same steps, including a new ID or checksum in the buffer, without
// touching the table.
void TKarteiTableRepair::CheckRecord(int number) {
    std::memset(FRecord.data(), 0, FRecord.size());
    const TKarteiHeld<TKarteiRecord> stored = FCursor.GetTableRecord(number, dirForward);
    stored->CopyToBuffer(FRecord.data());
    // Must come before the ID check, which replaces the ID 0 by which a blank record is
    // recognized.
    const bool isBlank = IsBlank(number);
    CheckAndRepairRecordID(number);
    // A blank record stays deleted even if deleted records are to be recovered, since it has no
    // data.
    const bool isDeleted =
        isBlank || (stored->Status() == rsDeleted && !FOptions.RecoverDeletedRecords);
    if (!isDeleted) CheckAndRepairActiveRecord(number);
    FBlobs->CheckRecord(number, FRecord.data());
    if (FOptions.VerifyOnly) return;
    if (!stored->IsEqualToBuffer(FRecord.data())) stored->CopyBuffer(FRecord.data());
    // This also applies to slots that were deleted before: the header repair has reset the list of
    // free records, so they have to be entered again.
    if (isDeleted) FCursor.FreeRecordSlot(*stored);
}

// Returns false for a verification, which reports blank records as damaged ones.
bool TKarteiTableRepair::IsBlank(int number) {
    const auto isZero = [](std::uint8_t byte) { return byte == 0; };
    TKarteiRecordHeader header = TKarteiCursor::RecordHeader(FRecord.data());
    // Of the header, only the ID and the checksum are looked at, so a leftover status or number
    // doesn't keep a record from being blank. The report comes last, so it is made only if all the
    // other conditions hold.
    return !FOptions.VerifyOnly && header.ID == 0 && TMD5Digest(header.Hash) == TMD5Digest() &&
           std::all_of(FRecord.begin() + RecordHeaderSize, FRecord.end(), isZero) &&
           FFindings.ReportAndMayRepair("Physical record # " + std::to_string(number) + " is blank",
                                        ", error fixed and physical record deleted");
}

// INT32_MAX isn't allowed, since it leaves no ID for the next record.
bool TKarteiTableRepair::IsNewID(int recordID) const {
    return recordID > 0 && recordID < INT32_MAX && !FRecordIDBitmap.BitSet(recordID);
}

// The first record with an ID keeps it, and later ones with the same ID get a new one. Deleted
// records take part too, so their IDs are not given out again.
void TKarteiTableRepair::CheckAndRepairRecordID(int number) {
    TKarteiRecordHeader header = TKarteiCursor::RecordHeader(FRecord.data());
    if (!IsNewID(header.ID)) {
        FFindings.ReportAndMayRepair("Record ID " + std::to_string(header.ID) +
                                     " for physical record # " + std::to_string(number) +
                                     " is invalid");
        // A negative counter from a damaged header starts again at 0. The loop passes over IDs
        // that records checked earlier already have. If a later record has the ID given out here,
        // it is renumbered in its turn.
        do {
            FLastRecordID = NextCounter(std::max(FLastRecordID, 0));
        } while (!IsNewID(FLastRecordID));
        header.ID = FLastRecordID;
        TKarteiCursor::SetRecordHeader(FRecord.data(), header);
    }
    FRecordIDBitmap.SetBit(header.ID);
    FHighestRecordID = std::max<int>(FHighestRecordID, header.ID);
}

void TKarteiTableRepair::CheckAndRepairActiveRecord(int number) {
    TKarteiRecordHeader header = TKarteiCursor::RecordHeader(FRecord.data());
    const TMD5Digest hash = FCursor.CalcRecordHash(FRecord.data());
    // A status above rsDeleted is damage as well, even if the checksum fits.
    if (TMD5Digest(header.Hash) == hash && header.Status <= rsDeleted)
        FSoundRecords++;
    else if (FFindings.ReportAndMayRepair("Checksum" + RecordLogText(number, header.ID) +
                                          " is invalid and the data is most likely corrupted"))
        FDoubtful.insert(number);
    // The record now becomes active, which is what recovers a deleted one, and gets a fitting
    // checksum. From then on only FDoubtful shows that its data was in doubt.
    header.Status = rsActive;
    header.Number = number;
    header.Hash = hash;
    TKarteiCursor::SetRecordHeader(FRecord.data(), header);

    FRecordCount++;
    // After the first missing key the lookups stop for the remaining records. FWordCount is then
    // incomplete, but it is used only while FIndexValid is true.
    if (!FOptions.ForceIndexRebuild && FIndexValid) FIndexValid = VerifyKeysAndCountWords(number);
    for (const int fieldPos : FAutoIncFields) {
        std::int32_t value = 0;
        // Only active records get here, so values in deleted ones don't raise the highest
        // auto-increment value, unlike the highest record ID.
        if (FCursor.GetPhysicalField(fieldPos, FRecord.data(), &value))
            FHighestAutoIncID = std::max(FHighestAutoIncID, value);
    }
}

// Finds keys that are missing from the indexes, but not superfluous ones. Those show up later,
// when the index stage compares the number of entries with FRecordCount and FWordCount: 101
// entries for 100 records mean a mismatch.
bool TKarteiTableRepair::VerifyKeysAndCountWords(int recordNumber) {
    try {
        TKarteiKey key;
        for (int indexPos = PrimaryIndexPos; indexPos <= FCursor.IndexCount(); indexPos++) {
            FCursor.Keys(indexPos).GetKeyValues(FRecord.data(), key);
            if (!VerifyKeyEntry(FCursor, indexPos, key, recordNumber)) return false;
        }
        const auto words = FCursor.TextIndex().KeysOf(FRecord.data());
        FWordCount += static_cast<int>(words.size());
        return std::ranges::all_of(words, [&](const TKarteiTextIndex::TKey& word) {
            return VerifyKeyEntry(FCursor, TextIndexPos, word.data(), recordNumber);
        });
    } catch (const EKarteiEngineError&) {
        return false; // the definition doesn't fit the table
    }
}

// Indexes

void TKarteiTableRepair::CheckAndRepairIndexes() {
    if (FOptions.ForceIndexRebuild) return ReindexAndDeleteDuplicates();
    if (FIndexValid) {
        TKarteiProgress progress = Progress(std::string(Doing()) + "index data");
        const int count = FCursor.IndexCount();
        for (int indexPos = PrimaryIndexPos; indexPos <= count && FIndexValid; indexPos++) {
            FIndexValid = VerifyIndexAndPageLinks(FCursor, indexPos, FRecordCount);
            // IndexCount() can be 0, which gives no range to measure progress against.
            if (count > 0) progress.Reached(indexPos, count);
        }
        FIndexValid = FIndexValid && VerifyIndexAndPageLinks(FCursor, TextIndexPos, FWordCount) &&
                      IsFreePageListValid(FCursor.Index());
        progress.Finish();
    }
    // In a verification the report returns false, so the indexes stay as they are.
    if (FIndexValid ||
        !FFindings.ReportAndMayRepair("Indexes do not match record data and are invalid",
                                      ", starting to fix indexes"))
        return;
    ReindexAndDeleteDuplicates();
    Log("Invalid indexes fixed");
}

void TKarteiTableRepair::ReindexAndDeleteDuplicates() {
    TKarteiProgress progress =
        Progress(FOptions.ForceIndexRebuild ? "Rebuilding indexes" : "Repairing indexes");
    EmptyIndexes();
    // The first attempt builds whole indexes and gives up at the first one with duplicates. The
    // indexes are then emptied again, since those already built would make every record look like
    // a duplicate in the second attempt.
    if (!BuildIndexesIfUnique(progress)) {
        EmptyIndexes();
        AddKeysOrDeleteRecords(progress);
    }
    // The full-text index comes last, so that it gets no words of records deleted as duplicates.
    FCursor.TextIndex().AddAllEntries();
    progress.Finish();
}

void TKarteiTableRepair::EmptyIndexes() {
    FCursor.EmptyIndex();
    // The text settings are kept in the index file, so they must be written again after it is
    // emptied.
    FTextSettings.Store(FCursor.Index());
}

bool TKarteiTableRepair::BuildIndexesIfUnique(TKarteiProgress& progress) {
    // The callback refers to local variables, so it has to be removed on every way out, including
    // an exception.
    TKarteiScopeGuard restoreProgress([&] { FCursor.OnProgress = nullptr; });
    const int count = FCursor.IndexCount() + 1;
    for (int indexPos = PrimaryIndexPos; indexPos < count; indexPos++) {
        FCursor.OnProgress = [&, indexPos](int percent) {
            // Gives each index an equal share. With an IndexCount() of 2, `count` is 3, and index
            // 1 at 50 percent reports 150 of 300.
            progress.Reached(100LL * indexPos + percent, 100LL * count);
        };
        if (!FCursor.BuildIndexAndFindDuplicates(indexPos, true).empty()) return false;
    }
    return true;
}

// If records have equal keys, keeps the first one with a correct checksum, or else the first one.
// Adds each record to all indexes at once. Otherwise a record could keep another one out of the
// first index, and then be rejected by the second.
void TKarteiTableRepair::AddKeysOrDeleteRecords(TKarteiProgress& progress) {
    const int count = FCursor.PhysicalRecordsUsed();
    // Records with correct checksums go first. If record 3 is doubtful and record 8 with the same
    // key is not, 8 is added in the first round and 3 is deleted in the second.
    for (const bool isDoubtful : {false, true}) {
        for (int number = 1; number <= count; number++) {
            if (FDoubtful.contains(number) != isDoubtful) continue;
            const TKarteiHeld<TKarteiRecord> record = FCursor.GetTableRecord(number, dirForward);
            if (record->Status() != rsDeleted) AddKeysOrDeleteRecord(*record);
            // The first round already passes all numbers, so the second one would only make the
            // progress jump back.
            if (!isDoubtful) progress.Reached(number, count);
        }
    }
}

void TKarteiTableRepair::AddKeysOrDeleteRecord(TKarteiRecord& record) {
    // All unique indexes are checked before the first key is added, so a rejected record leaves no
    // keys behind.
    if (IsDuplicate(record.Buffer())) {
        FFindings.ReportAndMayRepair("Error rebuilding index keys" +
                                         RecordLogText(record.Number(), record.ID()),
                                     ", error fixed but physical record deleted");
        // The BLOBs are deleted while the record still refers to them.
        FCursor.DeleteAllBlobs(record.Buffer());
        FCursor.FreeRecordSlot(record);
        FRecordCount--;
        return;
    }
    TKarteiKey key;
    for (int indexPos = PrimaryIndexPos; indexPos <= FCursor.IndexCount(); indexPos++) {
        FCursor.Keys(indexPos).GetKeyValues(record.Buffer(), key);
        FCursor.Tree(indexPos).AddKey(key, record.Number());
    }
}

bool TKarteiTableRepair::IsDuplicate(const std::uint8_t* record) {
    TKarteiKey key;
    for (int indexPos = PrimaryIndexPos; indexPos <= FCursor.IndexCount(); indexPos++) {
        if (!FCursor.IsUniqueIndex(indexPos)) continue;
        FCursor.Keys(indexPos).GetKeyValues(record, key);
        if (FCursor.Tree(indexPos).KeyExists(key)) return true;
    }
    return false;
}

// Counters

void TKarteiTableRepair::CheckAndRepairCounters() {
    TKarteiDataFile& data = FCursor.Data();
    if (CheckCounterAndMayRepair(FLastRecordID, FHighestRecordID, "record ID"))
        FLastRecordID = FHighestRecordID;
    // Written even without a finding, since giving out new record IDs may have advanced the
    // counter.
    if (!FOptions.VerifyOnly) data.SetLastRecordID(FLastRecordID);
    if (CheckCounterAndMayRepair(data.GetLastAutoIncID(), FHighestAutoIncID,
                                 "auto-increment value"))
        data.SetLastAutoIncID(FHighestAutoIncID);

    if (data.RecordCount() == FRecordCount) return;
    const bool mends =
        FOptions.RecoverDeletedRecords
            ? FFindings.ReportAndMayRepair("Record count adjusted to reflect undeleted records", "")
            : FFindings.ReportAndMayRepair("Invalid total record count of " +
                                           std::to_string(data.RecordCount()));
    // In a verification `mends` is false, and the stored count remains.
    if (mends) data.SetRecordCount(FRecordCount);
}

// Reports a counter that is lower than the highest number in use or can't be increased. Returns
// whether to repair it.
bool TKarteiTableRepair::CheckCounterAndMayRepair(int counter, int highest, const char* name) {
    // A counter above the highest number is normal, since the last records may have been deleted:
    // 12 with a highest number of 9 passes, while 5 is reported. INT32_MAX leaves no next number,
    // so it is reported too, unless a record really uses it.
    const bool isAtEnd = counter == INT32_MAX && highest != INT32_MAX;
    return (counter < highest || isAtEnd) &&
           FFindings.ReportAndMayRepair("Invalid next available " + std::string(name) + " of " +
                                        std::to_string(counter));
}

} // namespace kartei
