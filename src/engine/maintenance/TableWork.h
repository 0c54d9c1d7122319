// Work on whole tables, for whoever has a cursor on one. On a server the server does it.
//
// Unless it says otherwise the cursor is exclusive and closed, and is closed again afterwards. An
// open transaction of its database is committed first. What fails leaves the old table as it was.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

void CreateTable(TKarteiCursor& cursor, TKarteiTableDefinition definition, bool overwriteExisting,
                 bool leaveOpen);
// A LastAutoIncID of -1 keeps the table's. The cursor's OnDataLost decides about what is lost.
void AlterTable(TKarteiCursor& cursor, TKarteiTableDefinition definition, bool suppressBackups);
// Writes the records in the order of an index. How many they are; 0 through a server.
int OptimizeTable(TKarteiCursor& cursor, std::string_view optimizeIndexName, bool suppressBackups);
// Of an open table, and only what the cursor shows.
void CopyTable(TKarteiCursor& cursor, std::string_view newDatabaseName,
               std::string_view newTableName, bool copyIndexes, bool copyData);
// True when nothing was wrong.
bool RepairTable(TKarteiCursor& cursor, bool verifyOnly, bool fixBlobSignatures = false,
                 bool forceIndexRebuild = false, bool recoverDeletedRecords = false);
// From an older version of the file format. The old files stay under the upgrade extensions.
void UpgradeTable(TKarteiCursor& cursor);

} // namespace kartei
