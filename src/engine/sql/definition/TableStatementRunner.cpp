#include "engine/sql/definition/TableStatementRunner.h"

#include "base/Text.h"
#include "engine/files/PathNames.h"
#include "engine/maintenance/TableWork.h"
#include "engine/sql/definition/TableDefinitions.h"
#include "engine/sql/statement/LocalStatement.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/transfer/TextFiles.h"

#include <numeric>

namespace kartei {

TKarteiTableStatementRunner::TKarteiTableStatementRunner(TKarteiQueryManager& query)
    : FQuery(query), FCursor(query.CreateResultCursor()) {}

// Opens the table just for reading, so that other users can work with it.
template <class TRead>
auto TKarteiTableStatementRunner::RunWithReadOnlyTable(TRead read) {
    FCursor.Exclusive = false;
    FCursor.SystemOpen = FCursor.ReadOnly = true;
    const TKarteiScopeGuard restore([&] {
        FCursor.Exclusive = true;
        FCursor.SystemOpen = FCursor.ReadOnly = false;
    });
    FCursor.OpenCursor();
    const TKarteiScopeGuard close([&] { FCursor.CloseCursor(); });
    return read();
}

// Commits an open transaction, which would keep the table from being opened exclusively.
void TKarteiTableStatementRunner::CommitTransactionAndOpen() {
    FCursor.CheckTransaction();
    FCursor.OpenCursor();
}

// Returns false for statements on an index: their IF [NOT] EXISTS is checked later.
bool TKarteiTableStatementRunner::IsSkipped() const {
    if (FQuery.QueryType == sqCreateIndex || FQuery.QueryType == sqDropIndex) return false;
    if (!FQuery.OnlyIfExists && !FQuery.OnlyIfNotExists) return false;
    return FCursor.DatabaseManager().TableExists(FCursor.TableName()) != FQuery.OnlyIfExists;
}

void TKarteiTableStatementRunner::Prepare() {
    if (FQuery.QueryType == sqCreateTable)
        BuildTableDefinition(FQuery);
    else if (FQuery.QueryType == sqCreateIndex)
        RunWithReadOnlyTable([&] { BuildIndexDefinition(FQuery, FCursor); });
    else if (FQuery.QueryType == sqAlterTable && !IsSkipped())
        RunWithReadOnlyTable([&] { AlteredTableDefinition(FQuery, FCursor); });
}

bool TKarteiTableStatementRunner::Execute() {
    if (IsSkipped()) return true;
    FCursor.Exclusive = true;
    FCursor.ReadOnly = false;
    TKarteiScopeGuard close([&] { FCursor.CloseCursor(); });
    ExecuteOperation();
    close.Run();
    return true;
}

void TKarteiTableStatementRunner::ExecuteOperation() {
    const TKarteiStatementManager& events = FQuery.Statement;
    FCursor.OnSteppedProgress = events.OnSteppedProgress;
    FCursor.OnLog = events.OnLog;
    switch (FQuery.QueryType) {
    case sqCreateTable:
        return CreateTable(FCursor, BuildTableDefinition(FQuery), false, false);
    case sqAlterTable:
        return ExecuteAlterTable();
    case sqCreateIndex:
        return ExecuteCreateIndex();
    case sqDropIndex:
        return ExecuteDropIndex();
    case sqEmptyTable:
        CommitTransactionAndOpen();
        FQuery.RowsAffected = FCursor.TotalRecordCount();
        return FCursor.EmptyTable();
    case sqOptimizeTable:
        FCursor.OnProgress = events.OnProgress;
        FQuery.RowsAffected = OptimizeTable(FCursor, FQuery.ResultIndexName, FQuery.NoBackups);
        return;
    case sqVerifyTable:
        if (!RepairTable(FCursor, true))
            FQuery.ExecuteError("The table " + FCursor.ProperTableName() + " is damaged");
        return;
    case sqRepairTable:
        RepairTable(FCursor, false, false, FQuery.ForceIndexRebuild);
        return;
    case sqUpgradeTable:
        return UpgradeTable(FCursor);
    case sqDropTable:
        return FCursor.DeleteTable();
    case sqRenameTable:
        return ExecuteRenameTable();
    default:
        return ExecuteExportOrImport();
    }
}

void TKarteiTableStatementRunner::ExecuteAlterTable() {
    auto definition = RunWithReadOnlyTable([&] { return AlteredTableDefinition(FQuery, FCursor); });
    if (!definition) return;
    FCursor.OnProgress = FQuery.Statement.OnProgress;
    FCursor.OnDataLost = FQuery.Statement.OnDataLost;
    // No record may be lost unless an OnDataLost handler agrees.
    FCursor.KeepsAllRecords = !FCursor.OnDataLost;
    AlterTable(FCursor, std::move(*definition), FQuery.NoBackups);
}

void TKarteiTableStatementRunner::ExecuteCreateIndex() {
    const std::string name = FQuery.CreateIndexes.front()->IndexName.substr(0, MaxNameLength);
    if (FQuery.OnlyIfNotExists && RunWithReadOnlyTable([&] { return FCursor.IndexExists(name); }))
        return;
    CommitTransactionAndOpen();
    FCursor.OnProgress = FQuery.Statement.OnProgress;
    FCursor.OnDataLost = FQuery.Statement.OnDataLost;
    FCursor.AddSecondaryIndex(BuildIndexDefinition(FQuery, FCursor), false);
}

void TKarteiTableStatementRunner::ExecuteDropIndex() {
    std::string name = FQuery.ResultIndexName.substr(0, MaxNameLength);
    if (SameName(name, "PRIMARY")) name.clear();
    const auto exists = [&] {
        return name.empty() ? !FCursor.AutoPrimaryIndex() : FCursor.IndexExists(name);
    };
    if (FQuery.OnlyIfExists && !RunWithReadOnlyTable(exists)) return;
    CommitTransactionAndOpen();
    FCursor.DeleteIndex(name);
}

void TKarteiTableStatementRunner::ExecuteRenameTable() {
    const TKarteiDatabaseManager& database = FCursor.DatabaseManager();
    const TKarteiTableLocation place = ResolveTableReference(database, FQuery.NewResultTableName);
    if (!place.IsSameTable({database.Directory(), place.TableName}))
        FQuery.ExecuteError("A table cannot be renamed into another database");
    FCursor.RenameTable(place.TableName);
}

void TKarteiTableStatementRunner::ExecuteExportOrImport() {
    const bool isExport = FQuery.QueryType == sqExportTable;
    FCursor.Exclusive = FQuery.ResultExclusive;
    FCursor.OpenCursor();
    std::vector<int> fields;
    if (isExport || !FQuery.TextFormat.Headers) { // otherwise the file names the fields
        fields.resize(FQuery.Fields.empty() ? FCursor.FieldCount() : 0);
        std::iota(fields.begin(), fields.end(), 1);
        for (const std::string& name : FQuery.Fields) fields.push_back(FCursor.GetFieldPos(name));
    }
    const std::string file = BackToForwardSlashes(AnsiToUtf8(FQuery.ResultFile));
    FCursor.OnProgress = FQuery.Statement.OnProgress;
    FQuery.RowsAffected = isExport ? ExportTable(FCursor, file, fields, FQuery.TextFormat)
                                   : ImportTable(FCursor, file, fields, FQuery.TextFormat);
}

} // namespace kartei
