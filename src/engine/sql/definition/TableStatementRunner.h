// Runs statements on a whole table, such as CREATE TABLE, EXPORT TABLE and DROP INDEX.
//
// All except EXPORT and IMPORT need the table exclusively, commit an open transaction first and
// can't be rolled back. Prepare() and Execute() close the table again, so each execution reads its
// definition anew.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/sql/statement/StatementRunner.h"

namespace kartei {

class TKarteiTableStatementRunner final : public TKarteiStatementRunner {
public:
    explicit TKarteiTableStatementRunner(TKarteiQueryManager& query);

    void Prepare() override;
    bool Execute() override;

private:
    bool IsSkipped() const;
    template <class TRead>
    auto RunWithReadOnlyTable(TRead read);
    void CommitTransactionAndOpen();

    void ExecuteOperation();
    void ExecuteAlterTable();
    void ExecuteCreateIndex();
    void ExecuteDropIndex();
    void ExecuteRenameTable();
    void ExecuteExportOrImport();

    TKarteiQueryManager& FQuery;
    TKarteiCursor& FCursor;
};

} // namespace kartei
