#include "engine/cursor/Cursor.h"

#include "engine/maintenance/NewTable.h"
#include "engine/support/TextRoutines.h"

#include <utility>

namespace kartei {

void TKarteiCursor::CreateTable(TKarteiTableDefinition definition, bool overwriteExisting,
                                bool leaveOpen) {
    CheckTransaction();
    CheckExclusive();
    CheckNotReadOnly();
    CheckNotOpen();
    definition.IndexPageSize = static_cast<int>(RoundUp(definition.IndexPageSize, 8));
    definition.BlobBlockSize = static_cast<int>(RoundUp(definition.BlobBlockSize, 8));
    VerifyTableParams(definition, false);
    const bool exists = FDatabaseManager.TableExists(FTableName, false, Temporary);
    if (exists && !overwriteExisting) RaiseTableError(KARTEI_TABLEEXISTS);
    if (exists && !Temporary) { // the old table goes when the new one is complete
        TKarteiNewTable newTable(FDatabaseManager, FDatabaseManager, FTableName);
        newTable.Create(std::move(definition));
        newTable.TakePlace(false);
        if (leaveOpen) OpenCursor();
        return;
    }

    FTableManager = &FDatabaseManager.CreateTable(
        FTableName, definition,
        {.Temporary = Temporary, .DeleteOnClose = Temporary && leaveOpen, .ResultSet = ResultSet});
    FTableManager->ErrorTableName = FErrorTableName;
    FOpenedBySystem = false;
    if (leaveOpen)
        InitializeCursor();
    else
        FDatabaseManager.CloseTable(*std::exchange(FTableManager, nullptr));
}

} // namespace kartei
