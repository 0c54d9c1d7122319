// The kinds of SQL statements. Their numbers never change, since clients of a server and
// OnSQLTrigger get them.
#pragma once

#include "engine/support/Rights.h"

#include <cstdint>

namespace kartei {

enum TKarteiStatementType : std::uint8_t {
    sqUnknown = 0, // not parsed yet
    sqSelect = 1,
    sqInsert = 2,
    sqUpdate = 3,
    sqDelete = 4,
    sqCreateTable = 5,
    sqAlterTable = 6,
    sqEmptyTable = 7,
    sqOptimizeTable = 8,
    sqExportTable = 9,
    sqImportTable = 10,
    sqVerifyTable = 11,
    sqRepairTable = 12,
    sqUpgradeTable = 13,
    sqDropTable = 14,
    sqRenameTable = 15,
    sqCreateIndex = 16,
    sqDropIndex = 17,
    sqStartTransaction = 18,
    sqRollback = 19,
    sqCommit = 20,
    sqBackup = 21, // no SQL text has these two types
    sqRestore = 22
};

constexpr bool IsDataChange(TKarteiStatementType type) {
    return type >= sqInsert && type <= sqDelete;
}
constexpr bool IsTableStatement(TKarteiStatementType type) {
    return type >= sqCreateTable && type <= sqDropIndex;
}

// Returns the right that a user of the server needs for the table that the statement changes. For a
// SELECT, this is the table that it creates with INTO. Tables that are only read need drRead.
constexpr TDatabaseRight RightFor(TKarteiStatementType type) {
    switch (type) {
    case sqSelect:
    case sqCreateTable:
    case sqCreateIndex:
        return drCreate;
    case sqInsert:
    case sqImportTable:
        return drInsert;
    case sqUpdate:
        return drUpdate;
    case sqDelete:
    case sqEmptyTable:
        return drDelete;
    case sqAlterTable:
        return drAlter;
    case sqDropTable:
    case sqDropIndex:
        return drDrop;
    case sqRenameTable:
        return drRename;
    case sqExportTable:
        return drRead;
    default:
        return drMaintain;
    }
}

} // namespace kartei
