// The kinds of SQL statements, as queries and the SQL trigger name them.
#pragma once

#include <QtGlobal>

enum TSQLStatementType : quint8 {
    stUnknown,
    stSelect,
    stInsert,
    stUpdate,
    stDelete,
    stCreateTable,
    stCreateIndex,
    stAlterTable,
    stEmptyTable,
    stOptimizeTable,
    stExportTable,
    stImportTable,
    stVerifyTable,
    stRepairTable,
    stUpgradeTable,
    stDropIndex,
    stDropTable,
    stRenameTable,
    stStartTransaction,
    stRollbackTransaction,
    stCommitTransaction,
    stBackup,
    stRestore,
};

// The engine numbers them in another order.
TSQLStatementType ToSQLStatementType(int engineCode);
