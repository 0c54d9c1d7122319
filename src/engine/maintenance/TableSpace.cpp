/*
 * Reports how an index and the BLOBs fill their files. The index functions pass a visitor to one
 * shared page walk, which adds up figures or appends text page by page. The BLOB function instead
 * goes through the records and then the chain of free blocks. Pages, records and blocks are read
 * under the table's read lock.
 */
#include "engine/maintenance/TableSpace.h"

#include "engine/cursor/PageWalk.h"

namespace kartei {

// Calls `visit` for each page of the index. The read lock prevents changes meanwhile.
template <class TVisit>
static void ReadIndexPages(TKarteiCursor& cursor, int indexPos, TVisit visit) {
    cursor.ReadLockTable();
    // Releases the lock if the walk or the visitor throws; otherwise Run() does so at the end.
    TKarteiScopeGuard unlock([&] { cursor.ReadUnlockTable(); });
    TKarteiPageWalk(cursor, indexPos).Run(visit);
    unlock.Run();
}

static std::string DumpPage(const TKarteiPage& page) {
    // The page type is the index into this list, so the order must match its values, with
    // ptRootLeaf last. A damaged page may have a higher type and then gets no heading.
    static const char* const headings[] = {"Root Page # ", "Internal Page # ", "External Page # ",
                                           "Root/External Page # "};
    const std::string line = "\r\n";
    const std::string rule = line + std::string(30, '=');
    std::string text = line + line;
    if (page.PageType() <= ptRootLeaf)
        text += headings[page.PageType()] + std::to_string(page.Number());
    text += rule + line + "Key Count: " + std::to_string(page.NumberOfKeys());
    text += line + "Total Page Size: " + std::to_string(page.CompressedSize()) + rule + line;
    for (int i = 1; i <= page.NumberOfKeys(); i++) {
        const auto* key = reinterpret_cast<const char*>(page.GetKey(i));
        // A key need not end with a zero byte, so its size limits the length. Bytes after the
        // first zero are not shown.
        text.append(key, strnlen(key, page.KeySize())) += line + line;
        text += "Row/Page Pointer: " + std::to_string(page.GetRecordNumber(i)) + line + line;
    }
    return text;
}

std::string DumpIndex(TKarteiCursor& cursor, int indexPos) {
    std::string text;
    try {
        ReadIndexPages(cursor, indexPos, [&](const TKarteiPage& page) { text += DumpPage(page); });
    } catch (const EKarteiEngineError&) {
        // Shows the readable part of a damaged index.
    }
    return text;
}

TKarteiIndexSpace GetIndexSpaceStats(TKarteiCursor& cursor, int indexPos) {
    TKarteiIndexSpace space;
    ReadIndexPages(cursor, indexPos, [&](const TKarteiPage& page) {
        const int count = page.NumberOfKeys();
        if (!page.IsLeaf()) {
            space.InternalCount++;
            // An entry takes 8 bytes besides its key here and 4 in a leaf: 50 keys of 12 bytes
            // make 1000 bytes here, but 800 in an uncompressed leaf. Internal entries lead to
            // other pages and so don't add to KeyCount.
            space.InternalSpace += count * (page.KeySize() + 8);
            return;
        }
        space.ExternalCount++;
        space.KeyCount += count;
        space.ExternalSpace += page.KeyCompressionType() != icNone ? page.CompressedSize()
                                                                   : count * (page.KeySize() + 4);
    });
    return space;
}

TKarteiIndexSpace GetIndexFreeSpaceStats(TKarteiCursor& cursor, int indexPos) {
    TKarteiIndexSpace space;
    ReadIndexPages(cursor, indexPos, [&](const TKarteiPage& page) {
        const int count = page.NumberOfKeys();
        if (!page.IsLeaf()) {
            space.InternalCount++;
            space.InternalSpace += cursor.IndexPageBufferSize() - count * (page.KeySize() + 8);
            return;
        }
        // The compressed size counts only if the page holds more keys than MaximumKeys(). With a
        // maximum of 100, a page with 80 keys is calculated from the key size, one with 150 from
        // its compressed size.
        const bool isPacked = page.KeyCompressionType() != icNone && count > page.MaximumKeys();
        space.ExternalCount++;
        space.ExternalSpace += cursor.IndexPageBufferSize() -
                               (isPacked ? page.CompressedSize() : count * (page.KeySize() + 4));
    });
    return space;
}

std::int64_t GetBlobSpaceUsed(TKarteiCursor& cursor) {
    if (cursor.BlobFieldCount() == 0) return 0;
    std::vector<int> offsets;
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = cursor.GetPhysicalFieldDefinitionByPos(i);
        if (field.DataType == dtBlob) offsets.push_back(field.Offset);
    }
    cursor.ReadLockTable();
    TKarteiScopeGuard unlock([&] { cursor.ReadUnlockTable(); });
    std::int64_t blocks = 0;
    std::vector<std::uint8_t> record(cursor.RecordSize());
    for (int number = 1; number <= cursor.PhysicalRecordsUsed(); number++) {
        cursor.ReadRecordInto(number, record.data(), dirForward);
        for (const int offset : offsets) {
            // The field begins with a byte that is 0 if it has no value, followed by the number of
            // the first block.
            const auto firstBlock = LoadValue<std::int32_t>(&record[offset + 1]);
            if (record[offset] == 0 || firstBlock == 0) continue;
            const int length = cursor.Blob().StoredLength(*cursor.GetTableBlock(firstBlock));
            // Rounds up to whole blocks: with 504 bytes per block, a length of 504 takes one block
            // and 1000 takes two.
            blocks += (length + cursor.BlobBlockBufferSize() - 1) / cursor.BlobBlockBufferSize();
        }
    }
    // Limit the loop, since a damaged chain of free blocks can go in circles.
    const int used = cursor.PhysicalBlocksUsed();
    int free = cursor.Blob().GetNextFreeBlockNumber();
    // Free blocks still occupy the file, so each one visited is added to `blocks` as well.
    for (int i = 0; i < used && free >= 1 && free <= used; i++, blocks++)
        free = cursor.GetTableBlock(free)->NextNumber();
    unlock.Run();
    return blocks * cursor.BlobBlockSize();
}

} // namespace kartei
