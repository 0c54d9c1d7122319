// Verifying and repairing a table. What is checked and how it is mended: maintenance/TableRepair.h.

#include "engine/cursor/Cursor.h"

#include "base/Text.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/TableRepair.h"
#include "engine/session/EngineManager.h"

#include <unicode/localpointer.h>
#include <unicode/udat.h>

namespace kartei {

// Date and time as the user's system writes them.
static std::string TimeText() {
    const auto part = [](UDateFormatStyle timeStyle, UDateFormatStyle dateStyle) {
        char16_t text[64];
        UErrorCode error = U_ZERO_ERROR;
        const icu::LocalUDateFormatPointer format(
            udat_open(timeStyle, dateStyle, nullptr, nullptr, 0, nullptr, 0, &error));
        const std::int32_t length =
            udat_format(format.getAlias(), ucal_getNow(), text, 64, nullptr, &error);
        return U_SUCCESS(error) ? UnicodeToAnsi({text, static_cast<std::size_t>(length)}) : "";
    };
    return part(UDAT_NONE, UDAT_MEDIUM) + " " + part(UDAT_MEDIUM, UDAT_NONE);
}

// Another table with the same bytes in its files, whatever is wrong with them.
static void CopyFiles(TKarteiCursor& cursor, const TKarteiCursor& copy) {
    const TKarteiEngineManager& engine = cursor.Engine();
    const std::string name = copy.DatabaseManager().Directory() + AnsiToUtf8(copy.TableName());
    cursor.Data().CopyToFile(name + engine.DataExtension, 0);
    cursor.Index().CopyToFile(name + engine.IndexExtension, 0);
    // A damaged header can hide the BLOB file, so that the table was opened without it.
    TKarteiEngineFile blobs(cursor.Engine().Files);
    blobs.FileName = cursor.Blob().FileName;
    blobs.InMemory = cursor.Blob().InMemory;
    if (cursor.Blob().IsOpen())
        cursor.Blob().CopyToFile(name + engine.BlobExtension, 0);
    else if (blobs.Exists()) {
        blobs.OpenFile();
        blobs.CopyToFile(name + engine.BlobExtension, 0);
    }
}

namespace {

struct TRepairEvents {
    const TKarteiLogEvent OnLog;
    const TKarteiSteppedProgressEvent OnSteppedProgress;
};

// Whatever fails, the table is still what it was. Of a damaged one the old files stay as a backup:
// there may be more in them than could be mended.
template <class TClose>
bool RepairCopy(TKarteiCursor& cursor, const TKarteiRepairOptions& options,
                const TRepairEvents& events, TClose closeOldTable) {
    TKarteiDatabaseManager& database = cursor.DatabaseManager();
    const TKarteiTempDatabase tempDatabase(database);
    TKarteiNewTable newTable(tempDatabase, database, cursor.TableName());
    TKarteiCursor& copy = newTable.Cursor();
    TKarteiScopeGuard deleteCopy([&] {
        if (copy.IsOpen()) copy.FreeBuffers(false, false, false);
        copy.CloseCursor();
        copy.DatabaseManager().DeleteTable(copy.TableName());
    });
    CopyFiles(cursor, copy);
    copy.Repairing = true;
    copy.OpenCursor();
    const bool isSound =
        TKarteiTableRepair(copy, options, events.OnLog, events.OnSteppedProgress).Run();
    newTable.TakePlace(!isSound && !database.InMemory(), closeOldTable);
    deleteCopy.Dismiss();
    return isSound;
}

} // namespace

bool TKarteiCursor::RepairTable(bool verifyOnly, bool fixBlobSignatures, bool forceIndexRebuild,
                                bool recoverDeletedRecords) {
    CheckTransaction();
    CheckNotOpen();
    CheckExclusive();
    if (!verifyOnly) CheckNotReadOnly();
    const TKarteiRepairOptions options = {
        .VerifyOnly = verifyOnly,
        .FixBlobSignatures = fixBlobSignatures,
        .ForceIndexRebuild = !verifyOnly && (forceIndexRebuild || recoverDeletedRecords),
        .RecoverDeletedRecords = !verifyOnly && recoverDeletedRecords};
    const TRepairEvents events = {OnLog, OnSteppedProgress}; // closing forgets them
    const auto log = [&](const char* state) {
        const char* const work = verifyOnly ? "Verification of table " : "Repair of table ";
        if (events.OnLog)
            events.OnLog(work + ProperTableName() + " " + state + " at " + TimeText());
    };

    Repairing = true;
    TKarteiScopeGuard restore([&] { Repairing = false; });
    OpenCursor();
    TKarteiScopeGuard close([&] { CloseCursor(); });
    log("started");
    bool isSound = false;
    if (verifyOnly) {
        isSound = TKarteiTableRepair(*this, options, events.OnLog, events.OnSteppedProgress).Run();
    } else {
        CheckNotReadOnly();
        isSound = RepairCopy(*this, options, events, [&] { close.Run(); });
    }
    close.Run();
    log("completed");
    return isSound;
}

} // namespace kartei
