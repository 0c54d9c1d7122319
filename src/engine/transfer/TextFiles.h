// Records to and from delimited text. Lines end with carriage return and line feed; an empty column
// is Null, or the field's default in an import; BLOBs stay out.
//
// The fields are positions, one for each column; 0 skips a column of an import, and with headers it
// needs none. The results are numbers of records, 0 through a server.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Starts no transaction: the records before a failure stay. Errors name line and column.
int ImportTable(TKarteiCursor& cursor, const std::string& fileToImport, std::vector<int> fields,
                const TKarteiTextFormat& format);
// The records that the cursor shows; it doesn't move.
int ExportTable(TKarteiCursor& cursor, const std::string& exportToFile,
                const std::vector<int>& fields, const TKarteiTextFormat& format);

} // namespace kartei
