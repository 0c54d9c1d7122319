// Records to and from a block of memory. Its bytes: transfer/TableStream.h.

#include "engine/cursor/Cursor.h"

#include "engine/maintenance/Progress.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/transfer/ChangeLoader.h"
#include "engine/transfer/ErrorLine.h"
#include "engine/transfer/TableStream.h"

namespace kartei {

// In the private copy a record has the number of the one that it stands for, deleted or not.
static void WriteChanges(TKarteiCursor& cursor, TKarteiStreamWriter& writer,
                         TKarteiProgress& progress) {
    // Holds the read lock over the whole loop, so that the changes are saved as one consistent
    // state. The guard releases it if reading or writing throws.
    cursor.ReadLockTable();
    TKarteiScopeGuard unlock([&] { cursor.ReadUnlockTable(); });
    TKarteiBytes record(cursor.RecordSize());
    for (int number = 1; number <= cursor.PhysicalRecordsUsed(); number++) {
        cursor.ReadRecordInto(number, record.data(), dirForward);
        const TKarteiRecordHeader header = TKarteiCursor::RecordHeader(record.data());
        // Records with the status rsActive are skipped, while deleted ones are written so that the
        // deletion can be applied elsewhere.
        if (header.Status != rsActive) writer.WriteRecord(header.Number, record.data());
        progress.Reached(number, cursor.PhysicalRecordsUsed());
    }
    unlock.Run();
}

TKarteiBytes TKarteiCursor::SaveToStream(TKarteiStreamMode mode) {
    if (FRemote) return FRemote->SaveToStream(mode);
    TKarteiProgress progress(Session(), OnProgress);
    TKarteiStreamWriter writer(*this, mode);
    // With smChanges but without cached updates there are no changes to write, so the stream gets
    // no records.
    if (mode != smChanges)
        ReadShownRecords(progress, std::bind_front(&TKarteiStreamWriter::WriteRecord, &writer));
    else if (CachedUpdates)
        WriteChanges(*this, writer, progress);
    progress.Finish();
    return writer.TakeStream();
}

void TKarteiCursor::LoadFromStream(std::span<const std::uint8_t> source, TKarteiStreamMode mode) {
    if (FRemote) return FRemote->LoadFromStream(source, mode);
    TKarteiProgress progress(Session(), OnProgress);
    if (source.empty()) return progress.Finish();
    TKarteiStreamReader reader(*this, source, mode);
    TKarteiChangeLoader changes(*this, reader.Fields());

    // Reading the records of a private copy now would give them their own numbers.
    const bool isCopy = mode == smPopulate;
    // Runs on errors too: restores SuppressRecordIDs and, unless this fills a private copy,
    // refreshes the cursor to show the records stored so far.
    TKarteiScopeGuard end([&, before = SuppressRecordIDs] {
        SuppressRecordIDs = before;
        if (!isCopy) ForceRefresh();
    });
    SuppressRecordIDs |= isCopy;
    TKarteiBytes record(RecordSize());
    const auto store = [&] {
        if (mode == smChanges) return changes.Apply(record.data());
        // Leaves the filters alone for each record, because ForceRefresh brings them up to date
        // once at the end. A private copy takes over the record numbers from the stream and does
        // without hashes.
        AppendRecord(record.data(),
                     {.RefreshFilter = false, .SetRecordHash = !isCopy, .CopyRecordNo = isCopy});
    };
    for (int number = 1; !reader.AtEnd(); number++) {
        // Set up within the loop, so that each record's BLOB handles are released before the next
        // record overwrites the buffer, and also if reading or storing fails.
        TKarteiScopeGuard release([&] { ReleaseBlobHandles(record.data(), fnCursor); });
        reader.ReadRecord(record.data());
        WithErrorLine(number, store);
        release.Run();
        // Measures progress in bytes of the source, not in records.
        progress.Reached(static_cast<std::int64_t>(reader.Position()), std::ssize(source));
    }
    end.Run();
    progress.Finish();
}

} // namespace kartei
