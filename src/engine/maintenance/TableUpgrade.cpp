/*
 * Converts the data, index and BLOB files of an older table into new files. The constructor opens
 * the old data file and reads its header, and ConvertInto then runs the steps in an order that
 * they depend on. ConvertFields computes the new record layout, WriteData converts the records
 * with it and collects the first block of each BLOB they refer to, and WriteBlobs copies the
 * chains that start there and turns the other blocks into free ones. Of the index file, the
 * definitions and text settings are kept, but no keys. Counts and block numbers from the old files
 * are limited to what the files can hold.
 */
#include "engine/maintenance/TableUpgrade.h"

#include "base/Text.h"
#include "engine/session/EngineManager.h"
#include "engine/support/Decimals.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

static void ConfigureTableFile(TKarteiEngineFile& file, const TKarteiCursor& table,
                               const std::string& extension) {
    file.FileName = table.DatabaseManager().Directory() + AnsiToUtf8(table.TableName()) + extension;
    file.InMemory = table.DatabaseManager().InMemory();
    file.Exclusive = true;
}

// Returns the claimed number of records, pages or blocks, but no more than fit into the file.
static int UnitsInFile(const TKarteiEngineFile& file, std::int64_t start, int unitSize,
                       std::int64_t claimed) {
    // Example: in a file of 1000 bytes with a start of 200 and units of 300, two whole units fit,
    // so a claim of 5 gives 2. A file shorter than the start, or a negative claim, gives 0.
    return static_cast<int>(
        std::max<std::int64_t>(std::min((file.GetSize() - start) / unitSize, claimed), 0));
}

TKarteiTableUpgrade::TKarteiTableUpgrade(const TKarteiCursor& oldTable, TKarteiLogEvent onLog,
                                         TKarteiSteppedProgressEvent onSteppedProgress)
    : FOldTable(oldTable),
      FOnLog(std::move(onLog)),
      FOnSteppedProgress(std::move(onSteppedProgress)),
      FOldData(oldTable.Engine().Files) {
    ConfigureTableFile(FOldData, oldTable, oldTable.Engine().DataExtension);
    oldTable.DatabaseManager().Journal().UndoUnfinishedWriteAndRun([&] { FOldData.OpenFile(); });
    // The file stays open, and ConvertFields reads on from the position behind the header.
    FOldHeader = ReadOldDataHeader(FOldData);
}

// Call this once per object: the field and block lists only grow, and the old data file is read
// from front to back.
void TKarteiTableUpgrade::ConvertInto(const TKarteiCursor& newTable) {
    CheckNotEncrypted(FOldHeader, FOldTable.ProperTableName(), FOldTable.ProperDatabaseName());
    TKarteiEngineManager& engine = FOldTable.Engine();
    FHeader = ConvertDataHeader(FOldHeader);
    // VersionNum() still returns the old version, which the conversions below depend on, since it
    // reads FOldHeader.
    FHeader.VersionNum = CurrentVersion;
    FHeader.FileSignature = engine.SignatureDigest();
    ConvertFields();

    const auto write = [&](const std::string& extension, auto writeFile) {
        TKarteiEngineFile file(engine.Files);
        ConfigureTableFile(file, newTable, extension);
        file.CreateFile();
        (this->*writeFile)(file);
    };
    // The data file must come before the BLOB file, because converting the records fills
    // FFirstBlocks.
    write(engine.DataExtension, &TKarteiTableUpgrade::WriteData);
    write(engine.IndexExtension, &TKarteiTableUpgrade::WriteIndexDefinitions);
    if (FHeader.BlobFieldCount > 0) write(engine.BlobExtension, &TKarteiTableUpgrade::WriteBlobs);
}

void TKarteiTableUpgrade::LogUpgraded(const std::string& what) const {
    if (FOnLog)
        FOnLog(what + " of " + FOldTable.ProperTableName() + " upgraded to latest table version " +
               TKarteiEngineManager::VersionToStr(CurrentVersion));
}

TKarteiProgress TKarteiTableUpgrade::Progress(const std::string& what) const {
    const std::string step = "Upgrading " + what + " for " + FOldTable.ProperTableName();
    // The step is captured by value, as the returned object outlives this call. It also refers to
    // this upgrade, which must therefore exist longer.
    return {FOldTable.Session(), [this, step](int percent) {
                if (FOnSteppedProgress) FOnSteppedProgress(step, percent);
            }};
}

// The data file

void TKarteiTableUpgrade::ConvertFields() {
    const auto check = [&](bool isSound) {
        if (!isSound) FOldTable.RaiseTableError(KARTEI_HEADERCORRUPT);
    };
    const int count = FOldHeader.FieldCount;
    // NextEndingRecord is one more than the number of records, so even an empty table has 1 here.
    check(count >= 1 && count <= MaxFieldCount && FOldHeader.NextEndingRecord >= 1);
    const TKarteiLocaleSettings locale = GetDefaultLocaleSettings(FHeader.LocaleID);
    TKarteiProgress progress = Progress("field definitions");
    TKarteiBytes old(OldDefinitionSize(VersionNum()));
    // Offsets are assigned anew, since the new record header also contains the hash and fields may
    // have grown.
    int offset = RecordHeaderSize;
    int blobFields = 0;
    for (int i = 1; i <= count; i++) {
        FOldData.Read(old.data(), static_cast<int>(old.size()));
        TKarteiFieldDefinition field = ConvertFieldDefinition(old.data(), VersionNum(), locale);
        const int oldOffset = field.Offset;
        // ConvertRecord copies from this offset without checks, so the flag byte and the value
        // must lie behind the old header and within the old record.
        check(field.DataSize > 0 && oldOffset >= OldRecordHeaderSize &&
              oldOffset + 1 + OldDataSize(field, VersionNum()) <= FOldHeader.RecordLength);
        const std::string name = field.FieldName.Str();
        if (SameName(name, RecordIDFieldName) || SameName(name, RecordHashFieldName)) {
            field.FieldName = "_" + name;
            if (FOnLog)
                FOnLog("Field name '" + name +
                       "' is a reserved field name and has been changed to '_" + name + "'");
        }
        field.Offset = static_cast<std::uint16_t>(offset);
        // Each field takes one byte more than its data, for the flag in front that tells whether
        // it has a value. A field with 4 bytes of data moves the next offset by 5.
        offset += field.DataSize + 1;
        // Checked after each field, so that the offset can't grow further before the next one is
        // stored in 16 bits.
        if (RoundUp(offset, 8) > MaxRecordLength) FOldTable.RaiseTableError(KARTEI_RECTOOBIG);
        blobFields += field.DataType == dtBlob;
        FFields.push_back({field, oldOffset});
        progress.Reached(i, count);
    }
    // The header's count decides whether a BLOB file is written and how signatures are numbered,
    // so it must agree with the definitions.
    check(blobFields == FOldHeader.BlobFieldCount);
    // BlockNumber divides by the block size, and CopyBlobChain needs room for content behind the
    // block header.
    check(blobFields == 0 || (FOldHeader.BlobBlockSize > BlockHeaderSize &&
                              FOldHeader.BlobBlockSize <= MaxBlobBlockSize));
    // Records are padded to a multiple of 8 bytes: fields that end at offset 37 give a length of
    // 40.
    FHeader.RecordLength = static_cast<std::uint16_t>(RoundUp(offset, 8));
    progress.Finish();
    LogUpgraded("Field definitions");
}

// If the file has fewer records than the header states, the following repair reports it.
void TKarteiTableUpgrade::WriteData(TKarteiEngineFile& file) {
    // Written here to take up its space, and again at the end, when the record count is known.
    file.Write(&FHeader, sizeof FHeader);
    for (const TField& field : FFields) file.Write(&field.Definition, DefinitionSize);

    TKarteiProgress progress = Progress("records");
    TKarteiBytes old(FOldHeader.RecordLength);
    TKarteiBytes record(FHeader.RecordLength);
    // ConvertFields has read the last definition, so the current position is where the records
    // start.
    const int count = UnitsInFile(FOldData, FOldData.GetPos(), FOldHeader.RecordLength,
                                  FOldHeader.NextEndingRecord - 1);
    for (int number = 1; number <= count; number++) {
        FOldData.Read(old.data(), FOldHeader.RecordLength);
        // The buffer is reused. Leftovers of the previous record in padding or in longer fields
        // would get into the file and the hash.
        std::ranges::fill(record, 0);
        ConvertRecord(number, old.data(), record.data());
        file.Write(record.data(), FHeader.RecordLength);
        // Deleted records are written too, so that the others keep their numbers, but they aren't
        // counted.
        if (record[0] != rsDeleted) FHeader.RecordCount.Add(1);
        progress.Reached(number, count);
    }
    file.Seek(0);
    file.Write(&FHeader, sizeof FHeader);
    progress.Finish();
    LogUpgraded(std::to_string(count) + " records");
}

// Converts a record. Computes its hash before copying the BLOB fields, which the hash doesn't
// cover.
void TKarteiTableUpgrade::ConvertRecord(int number, const std::uint8_t* old, std::uint8_t* record) {
    // Copies the flag byte and the old number of data bytes. If the new field is longer, the rest
    // stays zero. The result points to the flag, so the data starts at value + 1.
    const auto copy = [&](const TField& field) {
        std::uint8_t* const value = record + field.Definition.Offset;
        std::copy_n(old + field.OldOffset, 1 + OldDataSize(field.Definition, VersionNum()), value);
        return value;
    };
    std::copy_n(old, OldRecordHeaderSize, record);
    for (const TField& field : FFields) {
        const TKarteiFieldDefinition& type = field.Definition;
        if (type.DataType == dtBlob) continue;
        std::uint8_t* const value = copy(field);
        // The flag is set even if the old record had none, so an autoinc field is never null
        // afterwards.
        if (type.DataType == dtInteger && type.SubType == subAutoInc) *value = 1;
        // The data occupies the bytes 1 to DataSize, so this is its last byte. It ends the string
        // even if the old one filled the field.
        if (type.DataType == dtString) value[type.DataSize] = 0;
        // Before Version300, the field holds a scaled 64-bit integer instead of a BCD value. Null
        // fields have nothing to convert.
        if (type.DataType == dtBcd && VersionNum() < Version300 && *value != 0) {
            const auto amount = ScaledIntToCurrency(LoadValue<std::int64_t>(value + 1));
            StoreValue(value + 1, CurrencyToBcd(type.DataDecimals, amount));
        }
    }
    TMD5Digest hash;
    // The BLOB fields are still zero at this point, so their references don't influence the hash.
    MD5Buffer(record + RecordHeaderSize, FHeader.RecordLength - RecordHeaderSize, hash);
    StoreValue(record + OldRecordHeaderSize, hash);

    // Gives each BLOB field of the table its own number. With 2 BLOB fields, record 3 starts from
    // 4 and assigns 5 and 6. Null fields use up a number too, which keeps the records apart.
    std::uint32_t signature = static_cast<std::uint32_t>(number - 1) * FHeader.BlobFieldCount;
    for (const TField& field : FFields) {
        if (field.Definition.DataType != dtBlob) continue;
        std::uint8_t* const value = copy(field);
        // The signature lies behind the flag byte and the 4 bytes of the block reference.
        if (VersionNum() < Version200) StoreValue(value + 5, ++signature);
        ConvertBlobReference(value, *record == rsDeleted);
    }
}

// Converts a BLOB field, which refers to the BLOB's first block. If the record is deleted, clears
// the field, so that the BLOB's blocks become free.
void TKarteiTableUpgrade::ConvertBlobReference(std::uint8_t* value, bool isDeleted) {
    // Block 0 means no BLOB. The flag is then derived from the block number, so a reference that
    // BlockNumber turns into 0 makes the field null.
    const int firstBlock =
        isDeleted || *value == 0 ? 0 : BlockNumber(LoadValue<std::int32_t>(value + 1));
    *value = firstBlock != 0;
    StoreValue<std::int32_t>(value + 1, firstBlock);
    if (firstBlock != 0) FFirstBlocks.push_back(firstBlock);
}

// The index file

static std::vector<TKarteiBytes> ReadTextSettingsPages(TKarteiEngineFile& old, int pageNumber) {
    std::vector<TKarteiBytes> pages;
    // Returns before using the file, which isn't open if the table has no index file.
    if (pageNumber == 0) return pages;
    const int start = OldIndexHeaderSize(Version300);
    const int count = UnitsInFile(old, start, OldIndexPageSize, INT32_MAX);
    // A number outside the file ends the chain, and the limit on the number of pages stops one
    // that runs in a circle.
    while (pageNumber >= 1 && pageNumber <= count && std::ssize(pages) < count) {
        TKarteiBytes& page = pages.emplace_back(OldIndexPageSize);
        old.Seek(start + std::int64_t{pageNumber - 1} * OldIndexPageSize);
        old.Read(page.data(), OldIndexPageSize);
        auto header = LoadValue<TKarteiPageHeader>(page.data());
        // The pages are renumbered in the order of the chain: the old pages 7, 3 and 9 become 1, 2
        // and 3, with the right neighbours 2, 3 and 0.
        pageNumber = header.RightNumber;
        header.LeftNumber = 0;
        header.RightNumber = pageNumber == 0 ? 0 : static_cast<int>(pages.size()) + 1;
        StoreValue(page.data(), header);
    }
    return pages;
}

void TKarteiTableUpgrade::WriteIndexDefinitions(TKarteiEngineFile& file) {
    TKarteiEngineFile old(FOldTable.Engine().Files);
    ConfigureTableFile(old, FOldTable, FOldTable.Engine().IndexExtension);
    TKarteiBytes oldHeader(OldIndexHeaderSize(VersionNum()));
    // A missing index file isn't an error. The header buffer is then converted as it was created,
    // and the new file is written all the same.
    if (old.Exists()) {
        old.OpenFile();
        old.Read(oldHeader.data(), static_cast<int>(oldHeader.size()));
    }
    const TKarteiOldIndexes indexes = ConvertIndexHeader(oldHeader, VersionNum());
    const std::vector<TKarteiBytes> pages = ReadTextSettingsPages(old, indexes.TextSettingsPage);

    TKarteiIndexHeader header;
    header.UpdateStamp = indexes.UpdateStamp;
    header.VersionNum = CurrentVersion;
    header.FileSignature = FHeader.FileSignature;
    header.NextEndingPage = static_cast<int>(pages.size()) + 1;
    header.IndexCount = static_cast<std::uint8_t>(indexes.IndexCount);
    // The text settings are the only pages in the new file and start at page 1.
    header.DataRootPages[TextIndexPos] = pages.empty() ? 0 : 1;
    file.Write(&header, sizeof header);
    file.Write(indexes.Definitions.data(), sizeof indexes.Definitions);
    for (const TKarteiBytes& page : pages) file.Write(page.data(), OldIndexPageSize);
    if (!old.IsOpen()) return;
    Progress("index definitions").Finish();
    LogUpgraded("Index definitions");
}

// The BLOB file. Blocks keep their numbers, but may become larger. Since all blocks of a BLOB
// except the last one must be full, its content is distributed anew.

int TKarteiTableUpgrade::BlockNumber(std::int32_t reference) const {
    // Before Version300, a reference is a byte position in the file. With blocks of 512 bytes,
    // FileHeaderSize gives block 1 and FileHeaderSize + 1024 gives block 3. Later versions store
    // the block number itself.
    if (reference <= 0) return 0;
    if (VersionNum() >= Version300) return reference;
    return std::max((reference - FileHeaderSize) / FOldHeader.BlobBlockSize + 1, 0);
}

void TKarteiTableUpgrade::WriteBlobs(TKarteiEngineFile& file) {
    TKarteiEngineFile old(FOldTable.Engine().Files);
    ConfigureTableFile(old, FOldTable, FOldTable.Engine().BlobExtension);
    old.OpenFile();
    struct {
        TKarteiInt32 UpdateStamp, NextFreeBlock, NextEndingBlock;
    } oldHeader;
    old.Read(&oldHeader, sizeof oldHeader);
    // NextEndingBlock is one more than the last block, and in older versions also a byte position.
    const int count = UnitsInFile(old, FileHeaderSize, FOldHeader.BlobBlockSize,
                                  BlockNumber(oldHeader.NextEndingBlock) - 1);
    TKarteiBlobHeader header;
    header.UpdateStamp = oldHeader.UpdateStamp;
    header.VersionNum = CurrentVersion;
    header.FileSignature = FHeader.FileSignature;
    header.NextEndingBlock = count + 1;
    LogUpgraded("BLOB header");

    TKarteiProgress progress = Progress("BLOB blocks");
    // Has one element more than there are blocks, so that block numbers, which start at 1, serve
    // as indexes.
    std::vector<bool> isTaken(count + 1);
    std::int64_t done = 0;
    for (const int firstBlock : FFirstBlocks) {
        CopyBlobChain(firstBlock, old, file, isTaken);
        progress.Reached(++done, std::ssize(FFirstBlocks));
    }
    // Going backwards makes the free list ascend. If 2 and 5 are free, block 5 is written first,
    // then block 2 with 5 as its next block, and the header points to 2. Blocks that only deleted
    // records used end up here as well.
    for (int number = count; number >= 1; number--) {
        if (isTaken[number]) continue;
        TKarteiBlockHeader freeBlock;
        freeBlock.NextNumber = header.NextFreeBlock;
        WriteBlock(file, number, freeBlock, {});
        header.NextFreeBlock = number;
    }
    // The header comes last, because the start of the free list is known only now.
    file.Seek(0);
    file.Write(&header, sizeof header);
    progress.Finish();
    LogUpgraded(std::to_string(count) + " BLOB blocks");
}

// Writes the readable part of a broken chain. The following repair reports that the BLOB is too
// short.
void TKarteiTableUpgrade::CopyBlobChain(int firstBlock, TKarteiEngineFile& old,
                                        TKarteiEngineFile& file, std::vector<bool>& isTaken) {
    TKarteiBytes block(FOldHeader.BlobBlockSize);
    TKarteiBlockHeader first;
    TKarteiBytes content;
    std::vector<int> numbers;
    // A block that is already taken ends the chain. This stops circles, and it keeps two BLOBs
    // from sharing a block: the one copied first gets it.
    for (int number = firstBlock;
         number >= 1 && number < std::ssize(isTaken) && !isTaken[number];) {
        old.Seek(FileHeaderSize + std::int64_t{number - 1} * FOldHeader.BlobBlockSize);
        old.Read(block.data(), FOldHeader.BlobBlockSize);
        const auto header = LoadValue<TKarteiBlockHeader>(block.data());
        if (numbers.empty()) first = header;
        isTaken[number] = true;
        numbers.push_back(number);
        // The stored length may exceed what the block can hold, so it is limited to the bytes
        // read.
        const auto length =
            std::min<std::ptrdiff_t>(header.Length, std::ssize(block) - BlockHeaderSize);
        const auto begin = block.begin() + BlockHeaderSize;
        content.insert(content.end(), begin, begin + length);
        number = BlockNumber(header.NextNumber);
    }

    // Fills the blocks of the chain from the front. If 1200 bytes were spread over three blocks as
    // 500, 500 and 200, and a new block holds 1000, they get 1000, 200 and 0. The emptied block
    // stays in the chain.
    std::span<const std::uint8_t> rest = content;
    for (std::size_t i = 0; i < numbers.size(); i++) {
        const auto length =
            std::min<std::size_t>(rest.size(), FHeader.BlobBlockSize - BlockHeaderSize);
        TKarteiBlockHeader header = i == 0 ? first : TKarteiBlockHeader();
        header.PrevNumber = i == 0 ? 0 : numbers[i - 1];
        header.NextNumber = i + 1 == numbers.size() ? 0 : numbers[i + 1];
        // What TotalLength leaves for this block and the following ones. If TotalLength is 1100
        // but 1200 bytes were read, the blocks in this example get the lengths 1000, 100 and 0.
        const std::int64_t wanted = first.TotalLength - std::ssize(content) + std::ssize(rest);
        header.Length = static_cast<std::uint16_t>(
            std::clamp<std::int64_t>(wanted, 0, static_cast<std::int64_t>(length)));
        WriteBlock(file, numbers[i], header, rest.first(length));
        rest = rest.subspan(length);
    }
}

// Writes a whole block, with zeros behind the content. The content must fit behind the block
// header, which callers ensure by passing at most BlobBlockSize - BlockHeaderSize bytes.
void TKarteiTableUpgrade::WriteBlock(TKarteiEngineFile& file, int number,
                                     const TKarteiBlockHeader& header,
                                     std::span<const std::uint8_t> content) const {
    TKarteiBytes block(FHeader.BlobBlockSize);
    StoreValue(block.data(), header);
    std::ranges::copy(content, block.begin() + BlockHeaderSize);
    // Multiplied in 64 bits, since the position in a large BLOB file can exceed the range of int.
    file.Seek(FileHeaderSize + std::int64_t{number - 1} * FHeader.BlobBlockSize);
    file.Write(block.data(), FHeader.BlobBlockSize);
}

} // namespace kartei
