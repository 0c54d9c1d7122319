// Repairs and upgrades tables. Works on a copy, which replaces the table only if all steps succeed.

#include "base/Text.h"
#include "engine/maintenance/LogTime.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/TableRepair.h"
#include "engine/maintenance/TableSwap.h"
#include "engine/maintenance/TableUpgrade.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/session/EngineManager.h"

namespace kartei {

// Copies even damaged files, byte by byte.
static void CopyFiles(TKarteiCursor& cursor, const TKarteiCursor& target) {
    const TKarteiEngineManager& engine = cursor.Engine();
    // Table names are ANSI but file names are UTF-8, so the name is converted before the engine's
    // extensions are added.
    const std::string name = target.DatabaseManager().Directory() + AnsiToUtf8(target.TableName());
    cursor.Data().CopyToFile(name + engine.DataExtension, 0);
    cursor.Index().CopyToFile(name + engine.IndexExtension, 0);
    // Copy the BLOB file even if it isn't open: a damaged header may hide that the table has one.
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

// The events of the original table's cursor, kept apart because the repair runs on another cursor,
// that of the copy, and the original is closed before the end.
struct TRepairEvents {
    const TKarteiLogEvent OnLog;
    const TKarteiSteppedProgressEvent OnSteppedProgress;
};

// Repairs the copy of the table that makeFiles creates, then calls `replace`. If anything fails,
// the table itself stays as it was.
template <class TMakeFiles, class TReplace>
void RepairCopyAndReplace(TKarteiCursor& cursor, const TKarteiRepairOptions& options,
                          const TRepairEvents& events, TMakeFiles makeFiles, TReplace replace) {
    TKarteiDatabaseManager& database = cursor.DatabaseManager();
    const TKarteiTempDatabase tempDatabase(database);
    TKarteiNewTable newTable(tempDatabase, database, cursor.TableName());
    TKarteiCursor& copy = newTable.Cursor();
    // makeFiles writes the files without TKarteiNewTable::Create, so newTable's destructor doesn't
    // delete them and this guard must. It is declared after newTable so that it runs first, while
    // the cursor still exists, and before makeFiles is called so that it also covers half-written
    // files.
    TKarteiScopeGuard deleteCopy([&] {
        if (copy.IsOpen()) copy.FreeBuffers(false, false, false);
        copy.CloseCursor();
        copy.DatabaseManager().DeleteTable(copy.TableName());
    });
    makeFiles(copy);
    copy.Repairing = true;
    copy.OpenCursor();
    TKarteiTableRepair repair(copy, options, events.OnLog, events.OnSteppedProgress);
    repair.CheckAndRepair();
    // Reached only if the repair ran through without an exception. If `replace` throws, the guard
    // still deletes the copy.
    replace(newTable, repair.WasSound());
    deleteCopy.Dismiss();
}

} // namespace

bool RepairTable(TKarteiCursor& cursor, bool verifyOnly, bool fixBlobSignatures,
                 bool forceIndexRebuild, bool recoverDeletedRecords) {
    cursor.CheckTransaction();
    cursor.CheckNotOpen();
    cursor.CheckExclusive();
    // A read-only table can still be verified.
    if (!verifyOnly) cursor.CheckNotReadOnly();
    if (auto* remote = cursor.Remote())
        return remote->RepairTable(verifyOnly, fixBlobSignatures, forceIndexRebuild);
    // A verification switches off the index rebuild and the recovery. Recovering deleted records
    // also forces a rebuild, because their keys have to get into the indexes again.
    const TKarteiRepairOptions options = {
        .VerifyOnly = verifyOnly,
        .FixBlobSignatures = fixBlobSignatures,
        .ForceIndexRebuild = !verifyOnly && (forceIndexRebuild || recoverDeletedRecords),
        .RecoverDeletedRecords = !verifyOnly && recoverDeletedRecords};
    const TRepairEvents events = {cursor.OnLog, cursor.OnSteppedProgress}; // closing clears them
    const auto log = [&](const char* state) {
        const char* const work = verifyOnly ? "Verification of table " : "Repair of table ";
        if (events.OnLog)
            events.OnLog(work + cursor.ProperTableName() + " " + state + " at " + LogTimeText());
    };

    cursor.Repairing = true;
    // Declared before `close`, so it runs after it: the cursor is still in repair mode while it
    // closes.
    TKarteiScopeGuard restore([&] { cursor.Repairing = false; });
    cursor.OpenCursor();
    TKarteiScopeGuard close([&] { cursor.CloseCursor(); });
    log("started");
    bool wasSound = false;
    if (verifyOnly) {
        TKarteiTableRepair verification(cursor, options, events.OnLog, events.OnSteppedProgress);
        verification.CheckAndRepair();
        wasSound = verification.WasSound();
    } else {
        cursor.CheckNotReadOnly();
        // Keep the files of a damaged table: they may contain more than could be repaired.
        const auto replace = [&](TKarteiNewTable& newTable, bool copyWasSound) {
            // The table stays open as the source of the copy until ReplaceOldTable closes it
            // through the callback. A backup is kept just for a damaged table on disk.
            wasSound = copyWasSound;
            newTable.ReplaceOldTable(!wasSound && !cursor.DatabaseManager().InMemory(),
                                     [&] { close.Run(); });
        };
        const auto copyFiles = [&](const TKarteiCursor& copy) { CopyFiles(cursor, copy); };
        RepairCopyAndReplace(cursor, options, events, copyFiles, replace);
    }
    close.Run();
    log("completed");
    // False if the table was damaged, even if the repair has succeeded.
    return wasSound;
}

void UpgradeTable(TKarteiCursor& cursor) {
    CheckCanReplaceTable(cursor);
    if (auto* remote = cursor.Remote()) return remote->UpgradeTable();
    // Takes the handlers out of the cursor. From here on, the upgrade and the repair of the copy
    // get them from `events`.
    const TRepairEvents events = {std::exchange(cursor.OnLog, {}),
                                  std::exchange(cursor.OnSteppedProgress, {})};
    const auto log = [&](const std::string& line) {
        if (events.OnLog) events.OnLog(line);
    };
    const std::string name = cursor.ProperTableName();
    const std::string version = TKarteiEngineManager::VersionToStr(CurrentVersion);
    TKarteiTableUpgrade upgrade(cursor, events.OnLog, events.OnSteppedProgress);
    // Both early returns come before a copy is made, so a table of the current or a newer version
    // isn't replaced.
    if (upgrade.VersionNum() == CurrentVersion)
        return log(name + " is already at the highest table version of " + version +
                   ", upgrade aborted");
    if (upgrade.VersionNum() > CurrentVersion)
        return log(name + " is already at a higher table version then the current engine version"
                          ", upgrade aborted");

    const std::string work = "Upgrade of table " + name + " to version " + version;
    log(work + " started at " + LogTimeText());
    const auto convert = [&](const TKarteiCursor& copy) { upgrade.ConvertInto(copy); };
    // Ignores whether the copy was sound and asks for a backup in either case. Calls ReplaceTable
    // directly, because ReplaceOldTable has no parameter for the backup kind bkUpgrade, and so has
    // to close the copy itself first.
    const auto replace = [&](TKarteiNewTable& newTable, bool) {
        TKarteiCursor& copy = newTable.Cursor();
        copy.CloseCursor();
        ReplaceTable(
            copy.DatabaseManager(), copy.TableName(), cursor.DatabaseManager(), cursor.TableName(),
            true, [&] { upgrade.Close(); }, bkUpgrade);
    };
    // The repair finishes the converted copy: it fills in BLOB signatures and builds the indexes
    // anew, whether or not the check finds faults in them.
    RepairCopyAndReplace(cursor, {.FixBlobSignatures = true, .ForceIndexRebuild = true}, events,
                         convert, replace);
    log(work + " completed at " + LogTimeText());
}

} // namespace kartei
