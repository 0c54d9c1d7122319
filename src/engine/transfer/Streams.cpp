/*
 * Saves a cursor's records to a byte stream and loads them again, leaving the format to
 * TKarteiStreamWriter and TKarteiStreamReader. Remote cursors do both themselves. The mode decides
 * which records are written, and whether loaded ones are appended, applied as changes or copied
 * with their numbers.
 */
#include "engine/transfer/Streams.h"

#include "engine/remote/client/RemoteCursor.h"
#include "engine/session/Progress.h"
#include "engine/transfer/ChangeLoader.h"
#include "engine/transfer/ErrorLine.h"
#include "engine/transfer/TableStream.h"

namespace kartei {

// Writes the new, changed and deleted records. The cursor's table must be a private copy for cached
// updates (CachedUpdates.h).
static void WriteChanges(TKarteiCursor& cursor, TKarteiStreamWriter& writer,
                         TKarteiProgress& progress) {
    cursor.ReadLockTable();
    TKarteiScopeGuard unlock([&] { cursor.ReadUnlockTable(); });
    TKarteiBytes record(cursor.RecordSize());
    for (int number = 1; number <= cursor.PhysicalRecordsUsed(); number++) {
        cursor.ReadRecordInto(number, record.data(), dirForward);
        const TKarteiRecordHeader header = TKarteiCursor::RecordHeader(record.data());
        // Writes the number from the record's header, not its place in this table.
        if (header.Status != rsActive) writer.WriteRecord(header.Number, record.data());
        progress.Reached(number, cursor.PhysicalRecordsUsed());
    }
    unlock.Run();
}

TKarteiBytes SaveToStream(TKarteiCursor& cursor, TKarteiStreamMode mode) {
    if (auto* remote = cursor.Remote()) return remote->SaveToStream(mode);
    TKarteiProgress progress(cursor.Session(), cursor.OnProgress);
    TKarteiStreamWriter writer(cursor, mode);
    if (mode != smChanges)
        cursor.ReadShownRecords(progress,
                                std::bind_front(&TKarteiStreamWriter::WriteRecord, &writer));
    else if (cursor.CachedUpdates)
        WriteChanges(cursor, writer, progress);
    progress.Finish();
    return writer.ReleaseStream();
}

void LoadFromStream(TKarteiCursor& cursor, std::span<const std::uint8_t> source,
                    TKarteiStreamMode mode) {
    if (auto* remote = cursor.Remote()) return remote->LoadFromStream(source, mode);
    TKarteiProgress progress(cursor.Session(), cursor.OnProgress);
    if (source.empty()) return progress.Finish();
    // Checks the signature and the field definitions here, before any record is stored.
    TKarteiStreamReader reader(cursor, source, mode);
    TKarteiChangeLoader changes(cursor, reader.Fields());

    // smPopulate fills a private copy. Doesn't refresh it, since its records would lose their
    // original numbers.
    const bool isCopy = mode == smPopulate;
    // Captures the old SuppressRecordIDs before it is changed below, so that an error restores it
    // too.
    TKarteiScopeGuard end([&, before = cursor.SuppressRecordIDs] {
        cursor.SuppressRecordIDs = before;
        if (!isCopy) cursor.ForceRefresh();
    });
    cursor.SuppressRecordIDs |= isCopy;
    TKarteiBytes record(cursor.RecordSize());
    const auto store = [&] {
        if (mode == smChanges) return changes.Apply(record.data());
        // For a copy, leaves the hash that ReadRecord has put into the record's header.
        cursor.AppendRecord(
            record.data(),
            {.RefreshFilter = false, .SetRecordHash = !isCopy, .CopyRecordNo = isCopy});
    };
    for (int number = 1; !reader.AtEnd(); number++) {
        // Must come before ReadRecord, which may open a BLOB and then fail at a later field.
        TKarteiScopeGuard release([&] { cursor.ReleaseBlobHandles(record.data(), fnCursor); });
        reader.ReadRecord(record.data());
        // Covers only the storing, since the reader's own errors already have the record's number.
        WithErrorLine(number, store);
        release.Run();
        progress.Reached(static_cast<std::int64_t>(reader.Position()), std::ssize(source));
    }
    end.Run();
    progress.Finish();
}

} // namespace kartei
