#include "engine/sql/statement/StatementCursor.h"

#include "base/Text.h"
#include "engine/files/PathNames.h"
#include "engine/session/EngineManager.h"
#include "engine/support/TextRoutines.h"

namespace kartei {

namespace {

bool IsSameDirectory(std::string_view a, std::string_view b) {
    return FileNameKey(a) == FileNameKey(b);
}

TKarteiDatabaseManager& OpenDatabase(TKarteiDatabaseManager& statementDatabase,
                                     const std::string& directory) {
    return statementDatabase.Session().OpenDatabase(directory.empty() ? "Memory" : "", directory,
                                                    statementDatabase.KeepTablesOpen, false);
}

} // namespace

bool TKarteiTablePlace::IsSameTable(const TKarteiTablePlace& other) const {
    return IsSameDirectory(Directory, other.Directory) && SameName(TableName, other.TableName);
}

TKarteiTablePlace ResolveTableReference(const TKarteiDatabaseManager& database,
                                        std::string_view reference) {
    const std::string name = BackToForwardSlashes(TrimText(reference));
    std::string path = AnsiToUtf8(ExtractFilePath(name));
    if (path.ends_with("//")) path.pop_back(); // "/wk/"\Teiln
    return {.Directory = path.empty()             ? database.Directory()
                         : IsMemoryDatabase(path) ? ""
                                                  : path,
            .TableName = ExtractFileBaseName(name, database.Engine().DataExtension)};
}

// The statement's own database isn't counted: it would never be closed while it owns the statement.
TKarteiStatementCursor::TKarteiStatementCursor(TKarteiDatabaseManager& statementDatabase,
                                               const TKarteiTablePlace& place)
    : FIsOwnDatabase(IsSameDirectory(place.Directory, statementDatabase.Directory())),
      FDatabase(FIsOwnDatabase ? statementDatabase
                               : OpenDatabase(statementDatabase, place.Directory)),
      FCursor(FDatabase.AddCursor(std::make_unique<TKarteiCursor>(FDatabase))) {
    FCursor.SetTableName(place.TableName);
}

TKarteiStatementCursor::~TKarteiStatementCursor() {
    FDatabase.RemoveCursor(FCursor);
    if (!FIsOwnDatabase) FDatabase.Session().CloseDatabase(FDatabase);
}

} // namespace kartei
