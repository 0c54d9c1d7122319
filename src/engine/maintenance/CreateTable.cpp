#include "engine/cursor/TableStructure.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/client/RemoteCursor.h"

namespace kartei {

// Creates the table under a temporary name first, since an incomplete table could neither be opened
// nor repaired.
void CreateTable(TKarteiCursor& cursor, TKarteiTableDefinition definition, bool overwriteExisting,
                 bool leaveOpen) {
    CheckCanReplaceTable(cursor);
    VerifyTableParams(cursor, definition, false);
    const std::string& name = cursor.TableName();
    TKarteiDatabaseManager& database = cursor.DatabaseManager();
    const auto checkName = [&] {
        if (!overwriteExisting && database.TableExists(name, false, cursor.Temporary))
            cursor.RaiseTableError(KARTEI_TABLEEXISTS);
    };
    if (auto* remote = cursor.Remote()) {
        remote->CreateTable(definition, overwriteExisting);
    } else if (cursor.Temporary) {
        checkName();
        return cursor.CreateFiles(definition, leaveOpen);
    } else {
        checkName();
        database.CheckNotReadOnly(name);
        TKarteiTableLockManager& locks = database.LockManager().AddTable(name);
        locks.WriteLock(true);
        TKarteiScopeGuard unlock([&] { locks.WriteUnlock(true); });
        checkName(); // another PC may have created it meanwhile
        TKarteiNewTable newTable(database, database, name);
        newTable.Cursor().ResultSet = cursor.ResultSet; // if true, Create() commits no transaction
        newTable.Create(std::move(definition));
        newTable.ReplaceOldTable(false);
        unlock.Run();
    }
    if (leaveOpen) cursor.OpenCursor();
}

} // namespace kartei
