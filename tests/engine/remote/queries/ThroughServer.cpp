// Runs the tests of SQL statements again, with every session as the client of a server.

#include "support/LeftOut.h"
#include "support/engine/CursorTable.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // Left out, because these tests name folders, but a client can only name databases (see
    // ../sql).
    "Result.IsSavedAsATable",
    "SqlMaintenance.RenamesOnlyWithinItsDatabaseAndOverNothing",
    "SqlStatement.ReachesTablesInOtherFoldersAndInMemory",
    "SqlStatement.KnowsItsTypeAndTableAndReportsRowsToTheTrigger",
    // Left out, because clients have no request that locks a record by its number, reads in natural
    // order or changes the limit of rows.
    "Interrupted.IntervalFreesItsRecordsButNotTheTable",
    "SqlMaintenance.OptimizesAndEmpties",
    "Select.TheRowLimitAppliesToRowsReadOrToCompleteGroups",
    // Left out, because this test runs a statement in a handler. While a client's handler runs, the
    // server accepts no statement from the same session.
    "Select.MissesNoRecordWhileOthersDelete",
};

} // namespace
