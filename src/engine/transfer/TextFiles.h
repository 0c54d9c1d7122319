// Imports and exports records as delimited text. Lines end with carriage return and line feed. An
// empty column is Null, or the field's default in an import. BLOBs are left out.
//
// `fields` has the position of the field for each column. In an import, 0 skips a column, and a
// header line replaces the whole list. The functions return the number of records, 0 in a remote
// session.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Uses no transaction: if an error occurs, the records imported before it stay. Error messages
// contain the line and column.
int ImportTable(TKarteiCursor& cursor, const std::string& fileToImport, std::vector<int> fields,
                const TKarteiTextFormat& format);
// Exports the records that the cursor shows, without moving it.
int ExportTable(TKarteiCursor& cursor, const std::string& exportToFile,
                const std::vector<int>& fields, const TKarteiTextFormat& format);

} // namespace kartei
