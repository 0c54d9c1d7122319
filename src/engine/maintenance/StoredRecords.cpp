/*
 * Recovers records from the raw bytes of a damaged data file, and counts damage. The constructor
 * takes the header and field definitions from an empty table and cuts the rest of the damaged file
 * into slots of one record length. It decrypts and checks the slots, writes the records in use one
 * after another into FFile, and estimates how many there were before. The counts and the last ID
 * in the damaged header are used only if its layout matches the empty table's. CountDamagedRecords
 * works separately, straight on a file whose field definitions it checks first.
 */
#include "engine/maintenance/StoredRecords.h"

#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

namespace {

TKarteiDataHeader HeaderOf(std::span<const std::uint8_t> file) {
    TKarteiDataHeader header;
    std::memcpy(&header, file.data(), std::min(file.size(), sizeof header));
    return header;
}

// The last record ID of a damaged header is ignored if it is this much above the highest ID found.
// A smaller gap can come from deleted records.
const int MostDeleted = 100'000;

// Leaves out the record header, which holds the hash itself and the number and ID that
// BuildDataFile reassigns. Expects decrypted bytes, at least RecordHeaderSize of them.
TMD5Digest HashOf(std::span<const std::uint8_t> record) {
    TMD5Digest hash;
    MD5Buffer(record.data() + RecordHeaderSize, record.size() - RecordHeaderSize, hash);
    return hash;
}

std::size_t HeaderAndFieldsSize(const TKarteiDataHeader& header) {
    return FileHeaderSize + std::size_t(header.FieldCount) * DefinitionSize;
}

} // namespace

TKarteiStoredRecords::TKarteiStoredRecords(std::span<const std::uint8_t> emptyTable,
                                           std::span<const std::uint8_t> damagedTable,
                                           const TKarteiPassword* password)
    : FHeader(HeaderOf(emptyTable)),
      FFile(emptyTable.begin(), emptyTable.begin() + HeaderAndFieldsSize(FHeader)) {
    // Taken from the empty table, since the damaged header may hold a wrong length.
    const std::size_t length = FHeader.RecordLength;
    TBytes records(damagedTable.begin() + std::min(FFile.size(), damagedTable.size()),
                   damagedTable.end());
    // Fills up an incomplete last record, whose beginning may still be usable.
    records.resize((records.size() + length - 1) / length * length);
    const std::vector<TSlot> slots = ReadSlots(records, password);
    const TKarteiDataHeader damagedHeader = HeaderOf(damagedTable);
    BuildDataFile(slots, damagedHeader, password);
    ComputeFormerCount(slots, damagedHeader);
}

std::vector<TKarteiStoredRecords::TSlot>
TKarteiStoredRecords::ReadSlots(TBytes& records, const TKarteiPassword* password) const {
    const std::size_t length = FHeader.RecordLength;
    std::vector<TSlot> slots(records.size() / length);
    for (std::size_t i = 0; i < slots.size(); i++) {
        TSlot& slot = slots[i];
        // The slots point into `records`, which is decrypted in place and must not be resized
        // while they are in use.
        slot.Bytes = std::span(records).subspan(i * length, length);
        // Tested before decrypting, which would turn the zeros of a blank place into other bytes.
        slot.IsBlank = std::ranges::all_of(slot.Bytes, [](std::uint8_t byte) { return byte == 0; });
        if (slot.IsBlank) continue;
        if (password) password->Decrypt(slot.Bytes.data(), length);
        std::memcpy(&slot.Header, slot.Bytes.data(), sizeof slot.Header);
        slot.IsSound = HashOf(slot.Bytes) == slot.Header.Hash;
    }
    return slots;
}

// Collects the records in use. Records in use store their own number, deleted ones the number of
// another record. If a record's status is damaged, this number decides.
void TKarteiStoredRecords::BuildDataFile(const std::vector<TSlot>& slots,
                                         const TKarteiDataHeader& damagedHeader,
                                         const TKarteiPassword* password) {
    // Deleted records form a chain: the header names the first, and a deleted record stores the
    // number of the next. So a number in this set points to a deleted record.
    std::unordered_set<int> deleted{damagedHeader.NextFreeRecord};
    for (const TSlot& slot : slots)
        if (slot.Header.Status == rsDeleted) deleted.insert(slot.Header.Number);
    int highestID = 0;
    for (std::size_t i = 0; i < slots.size(); i++) {
        const TSlot& slot = slots[i];
        const int number = static_cast<int>(i) + 1;
        const bool hasOwnNumber = slot.Header.Number == number;
        // A deleted status is overruled if the hash and the number both fit. A record with another
        // status is left out only if its number is wrong and the chain leads to it: slot 5 that
        // stores 8 is skipped if a deleted record names 5.
        const bool isDeleted = slot.Header.Status == rsDeleted
                                   ? !(slot.IsSound && hasOwnNumber)
                                   : !hasOwnNumber && deleted.contains(number);
        if (slot.IsBlank || isDeleted) continue;

        TKarteiRecordHeader header;
        // Kept records are numbered without gaps, and the ID equals the number. The new hash fits
        // even damaged contents, so FDamaged has to remember which records were damaged.
        header.Number = header.ID = ++FCount;
        header.Hash = HashOf(slot.Bytes);
        if (slot.IsSound)
            highestID = std::max<int>(highestID, slot.Header.ID);
        else
            FDamaged.insert(FCount);
        TBytes record(slot.Bytes.begin(), slot.Bytes.end());
        std::memcpy(record.data(), &header, sizeof header);
        // Encrypted last, because the hash is that of the plain bytes.
        if (password) password->Encrypt(record.data(), record.size());
        FFile.insert(FFile.end(), record.begin(), record.end());
    }
    FHeader.NextEndingRecord = FCount + 1;
    FHeader.RecordCount = FCount;
    const bool isBelievable = HasSameLayout(damagedHeader) &&
                              damagedHeader.LastRecordID >= highestID &&
                              damagedHeader.LastRecordID - highestID < MostDeleted;
    // With a highest ID of 500, a header value of 700 is believed, but 2,000,000 is not, and 500
    // is used. The result is at least FCount, because the new IDs go up to it.
    FHeader.LastRecordID = std::max(FCount, isBelievable ? +damagedHeader.LastRecordID : highestID);
    std::memcpy(FFile.data(), &FHeader, sizeof FHeader);
}

bool TKarteiStoredRecords::HasSameLayout(const TKarteiDataHeader& header) const {
    return header.VersionNum == FHeader.VersionNum &&
           TMD5Digest(header.FileSignature) == FHeader.FileSignature &&
           header.FieldCount == +FHeader.FieldCount && header.RecordLength == +FHeader.RecordLength;
}

// Estimates the number of records before the damage. Uses the number in the header, but at most
// what the file had room for. If the header is unusable, counts the records and the blank places
// between them, but not those at the end, which a crash can leave.
void TKarteiStoredRecords::ComputeFormerCount(const std::vector<TSlot>& slots,
                                              const TKarteiDataHeader& damagedHeader) {
    int blanks = 0;
    int blanksBetween = 0;
    int unclear = 0;
    for (const TSlot& slot : slots) {
        blanks += slot.IsBlank;
        // Deleted records have valid checksums. So a record with a wrong one may have been in use.
        unclear += !slot.IsBlank && !slot.IsSound && slot.Header.Status == rsDeleted;
        // The slots used, blank, used, blank, blank give 3 blanks, but 1 between records.
        if (!slot.IsBlank) blanksBetween = blanks;
    }
    FFormerCount = FCount + blanksBetween;
    if (!HasSameLayout(damagedHeader)) return;
    const std::int64_t places = std::int64_t(damagedHeader.NextEndingRecord) - 1;
    // Places that the header counts but the file lacks: with NextEndingRecord 101 and 80 slots, 20
    // were cut off.
    const std::int64_t cutOff = std::max<std::int64_t>(places - std::ssize(slots), 0);
    // With FCount 70, no blanks, 1 unclear and 20 cut off, the limit is 91: a header count of 90
    // is taken, one of 5000 becomes 91. The sound records are the lower limit.
    FFormerCount = static_cast<int>(std::clamp<std::int64_t>(
        damagedHeader.RecordCount, SoundCount(), FCount + blanks + unclear + cutOff));
}

static bool HasValidFieldDefinitions(std::span<const std::uint8_t> file,
                                     const TKarteiPassword* password) {
    const TKarteiDataHeader header = HeaderOf(file);
    if (header.FieldCount == 0 || file.size() < HeaderAndFieldsSize(header)) return false;
    std::vector<TKarteiFieldDefinition> fields(header.FieldCount);
    const std::size_t size = HeaderAndFieldsSize(header) - FileHeaderSize;
    std::memcpy(fields.data(), file.data() + FileHeaderSize, size);
    if (password) password->Decrypt(fields.data(), size);
    int offset = RecordHeaderSize, number = 0;
    for (const TKarteiFieldDefinition& field : fields) {
        // Fields are numbered from 1 and lie without gaps, each with one more byte for its null
        // flag. Damage or a wrong password most likely breaks this pattern.
        if (field.FieldNum != ++number || field.Offset != offset) return false;
        offset += field.DataSize + 1;
    }
    return header.RecordLength == RoundUp(offset, 8);
}

int CountDamagedRecords(std::span<const std::uint8_t> file, const TKarteiPassword* password) {
    // Returns -1 if the definitions don't fit. Otherwise the record length covers at least the
    // record header, which HashOf needs, and the loop below moves forward.
    if (!HasValidFieldDefinitions(file, password)) return -1;
    const TKarteiDataHeader header = HeaderOf(file);
    std::span<const std::uint8_t> rest = file.subspan(HeaderAndFieldsSize(header));
    std::vector<std::uint8_t> record(header.RecordLength);
    int sound = 0;
    // Ends at the header's last record or at the end of the file, so records missing from a short
    // file aren't counted as sound.
    for (int number = 1; number < header.NextEndingRecord && rest.size() >= record.size();
         number++, rest = rest.subspan(record.size())) {
        std::copy_n(rest.begin(), record.size(), record.begin());
        if (password) password->Decrypt(record.data(), record.size());
        TKarteiRecordHeader stored;
        std::memcpy(&stored, record.data(), sizeof stored);
        if (stored.Status != rsDeleted && stored.Number == number && HashOf(record) == stored.Hash)
            sound++;
    }
    // 100 records in the header and 97 sound ones give 3, as do 97 in the header and 100 sound
    // ones.
    return std::abs(header.RecordCount - sound);
}

} // namespace kartei
