// Runs the tests of SQL statements again, with every session as the client of a server.

#include "support/LeftOut.h"
#include "support/engine/CursorTable.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // These tests name folders, but a client names databases (see ../sql).
    "Result.IsSavedAsATable",
    "SqlMaintenance.RenamesOnlyWithinItsDatabaseAndOverNothing",
    "SqlStatement.ReachesTablesInOtherFoldersAndInMemory",
    "SqlStatement.KnowsItsTypeAndTableAndReportsRowsToTheTrigger",
    // No request locks a record by its number, reads in natural order or changes the limit of rows.
    "Interrupted.IntervalFreesItsRecordsButNotTheTable",
    "SqlMaintenance.OptimizesAndEmpties",
    "Select.TheRowLimitAppliesToRowsReadOrToCompleteGroups",
    // This test runs a statement from a handler of the same session.
    "Select.MissesNoRecordWhileOthersDelete",
};

} // namespace
