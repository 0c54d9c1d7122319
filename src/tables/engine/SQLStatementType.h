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

TSQLStatementType ToSQLStatementType(int engineCode);
