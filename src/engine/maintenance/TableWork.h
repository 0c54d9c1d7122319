// Operations on whole tables. In a remote session they run on the server.
//
// Unless stated otherwise, pass an exclusive, closed cursor. The operation opens and closes it. An
// open transaction of its database is committed first. If an operation fails, the old table stays
// as it was.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

void CreateTable(TKarteiCursor& cursor, TKarteiTableDefinition definition, bool overwriteExisting,
                 bool leaveOpen);
// If the definition's LastAutoIncID is -1, the table keeps its last automatic number. If data would
// be lost, the cursor's OnDataLost decides whether to continue.
void AlterTable(TKarteiCursor& cursor, TKarteiTableDefinition definition, bool suppressBackups);
// Writes the records in the order of an index. Returns their number, or 0 in a remote session.
int OptimizeTable(TKarteiCursor& cursor, std::string_view optimizeIndexName, bool suppressBackups);
// Copies an open table, but only what the cursor shows.
void CopyTable(TKarteiCursor& cursor, std::string_view newDatabaseName,
               std::string_view newTableName, bool copyIndexes, bool copyData);
// Returns whether the table was undamaged.
bool RepairTable(TKarteiCursor& cursor, bool verifyOnly, bool fixBlobSignatures = false,
                 bool forceIndexRebuild = false, bool recoverDeletedRecords = false);
// Converts a table of an older file format. Keeps the old files with the extension ".dup" etc.
void UpgradeTable(TKarteiCursor& cursor);

} // namespace kartei
