#include "tables/engine/SQLStatementType.h"

#include "engine/support/StatementType.h"

#include <utility>

using namespace kartei;

TSQLStatementType ToSQLStatementType(int engineCode) {
    static const std::pair<TKarteiStatementType, TSQLStatementType> types[] = {
        {sqSelect, stSelect},
        {sqInsert, stInsert},
        {sqUpdate, stUpdate},
        {sqDelete, stDelete},
        {sqCreateTable, stCreateTable},
        {sqAlterTable, stAlterTable},
        {sqEmptyTable, stEmptyTable},
        {sqOptimizeTable, stOptimizeTable},
        {sqExportTable, stExportTable},
        {sqImportTable, stImportTable},
        {sqVerifyTable, stVerifyTable},
        {sqRepairTable, stRepairTable},
        {sqUpgradeTable, stUpgradeTable},
        {sqDropTable, stDropTable},
        {sqRenameTable, stRenameTable},
        {sqCreateIndex, stCreateIndex},
        {sqDropIndex, stDropIndex},
        {sqStartTransaction, stStartTransaction},
        {sqRollback, stRollbackTransaction},
        {sqCommit, stCommitTransaction},
        {sqBackup, stBackup},
        {sqRestore, stRestore},
    };
    for (const auto& [code, type] : types) {
        if (code == engineCode) return type;
    }
    return stUnknown;
}
