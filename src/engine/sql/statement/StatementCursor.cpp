#include "engine/sql/statement/StatementCursor.h"

#include "base/Text.h"
#include "engine/files/PathNames.h"
#include "engine/session/EngineManager.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

bool IsSameDirectory(std::string_view a, std::string_view b) {
    return FileNameKey(a) == FileNameKey(b);
}

// Opens a table's database for a statement. The statement doesn't count as a user of its own
// database. Otherwise, this database would always have a user and never be closed.
TKarteiDatabaseManager& OpenDatabase(TKarteiDatabaseManager& statementDatabase,
                                     const TKarteiTableLocation& place) {
    TKarteiSessionManager& session = statementDatabase.Session();
    const std::string& name = place.DatabaseName;
    if (name.empty()) {
        if (IsSameDirectory(place.Directory, statementDatabase.Directory()))
            return statementDatabase;
        return session.OpenDatabase(place.Directory.empty() ? "Memory" : "", place.Directory,
                                    statementDatabase.KeepTablesOpen, false);
    }
    if (name == RemoteQueryDatabase) {
        // Also compare names (true), since another database may have the same folder.
        TKarteiDatabaseManager& results = session.OpenDatabase(name, place.Directory, false, true);
        results.ServerRights = AdminRights;
        return results;
    }
    TKarteiDatabaseManager& database =
        session.OpenServerDatabase(name, statementDatabase.KeepTablesOpen);
    if (&database == &statementDatabase) session.CloseDatabase(database);
    return database;
}

} // namespace

bool TKarteiTableLocation::IsSameTable(const TKarteiTableLocation& other) const {
    return IsSameDirectory(Directory, other.Directory) && SameName(TableName, other.TableName);
}

TKarteiTableLocation ResolveTableReference(const TKarteiDatabaseManager& database,
                                           std::string_view reference) {
    const std::string name = BackToForwardSlashes(TrimText(reference));
    std::string path = AnsiToUtf8(ExtractFilePath(name));
    // If a statement names a table as "/wk/"\Teiln, the path ends in two slashes.
    if (path.ends_with("//")) path.pop_back();
    const std::string tableName = ExtractFileBaseName(name, database.Engine().DataExtension);
    if (path.empty()) return {database.Directory(), tableName};
    if (!database.Session().IsKnownByNameOnly(path))
        return {IsMemoryDatabase(path) ? "" : path, tableName};
    const std::string databaseName = TrimSlashes(ExtractFilePath(name));
    return {database.Session().OnGetPath(databaseName), tableName, databaseName};
}

TKarteiTableLocation TemporaryLocation(const TKarteiDatabaseManager& database, bool inMemory) {
    const TKarteiSessionManager& session = database.Session();
    if (inMemory && !session.ServesClient()) return {};
    return {session.PrivateDirectory(), "",
            std::string(session.ServesClient() ? RemoteQueryDatabase : "")};
}

TKarteiStatementCursor::TKarteiStatementCursor(TKarteiDatabaseManager& statementDatabase,
                                               const TKarteiTableLocation& place,
                                               TDatabaseRight right)
    : FDatabase(OpenDatabase(statementDatabase, place)),
      FIsOwnDatabase(&FDatabase == &statementDatabase) {
    TKarteiScopeGuard close([this] { CloseDatabase(); });
    if (FDatabase.Session().ServesClient()) FDatabase.Session().OnCheckRights(FDatabase, right);
    FCursor = &FDatabase.AddCursor(std::make_unique<TKarteiCursor>(FDatabase));
    FCursor->SetTableName(place.TableName);
    close.Dismiss();
}

TKarteiStatementCursor::~TKarteiStatementCursor() {
    FDatabase.RemoveCursor(*FCursor);
    CloseDatabase();
}

void TKarteiStatementCursor::CloseDatabase() {
    if (!FIsOwnDatabase) FDatabase.Session().CloseDatabase(FDatabase);
}

} // namespace kartei
