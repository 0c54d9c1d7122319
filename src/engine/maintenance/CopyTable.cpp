#include "engine/maintenance/CopyPlan.h"
#include "engine/maintenance/NewTable.h"
#include "engine/maintenance/RecordCopier.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/client/RemoteCursor.h"

namespace kartei {

static int CopyRecords(TKarteiCursor& source, TKarteiRecordCopier& copier, bool keepHash,
                       TKarteiProgress& progress) {
    return source.ReadShownRecords(
        progress, [&](int, const std::uint8_t* record) { copier.Append(record, keepHash); });
}

static TKarteiTextSettings TextIndexSettingsOf(const TKarteiCursor& cursor) {
    TKarteiTextSettings settings;
    settings.LoadUnlessDamaged(cursor.Index());
    return settings;
}

int OptimizeTable(TKarteiCursor& cursor, std::string_view optimizeIndexName, bool suppressBackups) {
    CheckCanReplaceTable(cursor);
    if (auto* remote = cursor.Remote()) {
        remote->OptimizeTable(optimizeIndexName, suppressBackups);
        return 0; // a server doesn't return the number of records
    }
    TKarteiProgress progress(cursor.Session(), cursor.OnProgress);
    TKarteiDatabaseManager& database = cursor.DatabaseManager();
    const TKarteiTempDatabase tempDatabase(database);
    TKarteiNewTable newTable(tempDatabase, database, cursor.TableName());

    cursor.OpenCursor();
    TKarteiScopeGuard close([&] { cursor.CloseCursor(); });
    cursor.CheckNotReadOnly();
    cursor.SetIndexName(optimizeIndexName);
    const TKarteiTableDefinition definition = DefinitionOf(cursor);
    newTable.Create(WithoutIndexes(definition, false));
    TKarteiRecordCopier copier(cursor, newTable.Cursor());
    const int copied = CopyRecords(cursor, copier, false, progress);
    CopyCounters(cursor, newTable.Cursor());
    newTable.BuildIndexes(definition, TextIndexSettingsOf(cursor));
    newTable.ReplaceOldTable(!suppressBackups, [&] { close.Run(); });
    progress.Finish();
    return copied;
}

// `name` is a folder, or the name of a database on a server. If it is empty, returns `source`.
static TKarteiDatabaseManager& OpenTarget(TKarteiDatabaseManager& source, std::string_view name) {
    TKarteiSessionManager& session = source.Session();
    if (name.empty()) {
        ++source.UseCount;
        return source;
    }
    if (session.IsKnownByNameOnly(name))
        return session.OpenServerDatabase(std::string(name), false);
    return session.OpenDatabase(name, IsMemoryDatabase(name) ? "" : name, false, false);
}

void CopyTable(TKarteiCursor& cursor, std::string_view newDatabaseName,
               std::string_view newTableName, bool copyIndexes, bool copyData) {
    cursor.CheckTransaction();
    if (auto* remote = cursor.Remote())
        return remote->CopyTable(newDatabaseName, newTableName, copyIndexes, copyData);
    TKarteiSessionManager& session = cursor.Session();
    TKarteiProgress progress(session, cursor.OnProgress);
    TKarteiDatabaseManager& database = OpenTarget(cursor.DatabaseManager(), newDatabaseName);
    TKarteiScopeGuard closeDatabase([&] { session.CloseDatabase(database); });
    if (session.ServesClient()) session.OnCheckRights(database, drCreate);
    {
        TKarteiNewTable newTable(database, database, newTableName);
        cursor.ReadLockTable();
        TKarteiScopeGuard unlock([&] { cursor.ReadUnlockTable(); });
        TKarteiCopyPlan plan = PlanCopy(cursor, copyIndexes);
        newTable.Create(WithoutIndexes(plan.Definition, false));
        if (copyData) {
            TKarteiRecordCopier copier(cursor, std::move(plan.SourceFields), newTable.Cursor());
            // A query's rows may have no hashes, so compute new ones.
            CopyRecords(cursor, copier, !cursor.ResultSet, progress);
            CopyCounters(cursor, newTable.Cursor());
        }
        const TKarteiTextSettings textSettings = TextIndexSettingsOf(cursor);
        unlock.Run();
        newTable.BuildIndexes(plan.Definition, textSettings);
        newTable.ReplaceOldTable(false);
    }
    closeDatabase.Run();
    progress.Finish();
}

} // namespace kartei
