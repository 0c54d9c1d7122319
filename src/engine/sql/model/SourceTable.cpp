/*
 * Resolves a table reference once, at construction, and opens a cursor for it on demand. Text
 * searches and the last autoincrement value are then answered by that cursor, so the searches need
 * a successful Open() first, while GetLastAutoIncID() checks this itself and reports an error.
 */
#include "engine/sql/model/SourceTable.h"

#include "engine/cursor/TextIndex.h"
#include "engine/sql/model/QueryManager.h"

namespace kartei {

TKarteiSourceTable::TKarteiSourceTable(TKarteiQueryManager& query, std::string_view reference)
    : QueryManager(query),
      Location(ResolveTableReference(query.Database(), reference)),
      AliasName(Location.TableName) {}

void TKarteiSourceTable::Open(bool wantLive) {
    if (IsOpen()) return;
    const TKarteiStatementType type = QueryManager.QueryType;
    // In UPDATE a … FROM a JOIN b, just the master table a asks for the right that belongs to the
    // statement type. The joined table b is opened with drRead, even if wantLive is set.
    const bool isChanged = IsDataChange(type) && this == &QueryManager.MasterSourceTable();
    TKarteiCursor& cursor =
        *FCursor.emplace(QueryManager.Database(), Location, isChanged ? RightFor(type) : drRead);
    cursor.ReadOnly = !wantLive;
    cursor.Exclusive = Exclusive;
    cursor.SourceTable = true;
    cursor.OpenCursor();
}

bool TKarteiSourceTable::TextSearch(int fieldNumber, std::string_view fieldName,
                                    std::string_view words, std::string_view text) {
    return Cursor().TextIndex().TextSearch(fieldNumber, fieldName, words, text);
}

int TKarteiSourceTable::TextOccurs(int fieldNumber, std::string_view fieldName,
                                   std::string_view words, std::string_view text) {
    return Cursor().TextIndex().TextOccurs(fieldNumber, fieldName, words, text);
}

int TKarteiSourceTable::GetLastAutoIncID() {
    if (!IsOpen())
        QueryManager.ExecuteError("Illegal use of LASTAUTOINC() or IDENT_CURRENT() functions");
    return Cursor().LastAutoIncID();
}

} // namespace kartei
