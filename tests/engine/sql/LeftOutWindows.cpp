#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "SqlStatement.ThePlanShowsTheStatementAndItsAffectedRows", // on Windows, gtest supports few
                                                               // regular expressions
    // This test creates a folder with an umlaut from UTF-8.
    "SqlStatement.ReachesTablesInOtherFoldersAndInMemory",
    "SqlDefinition.ATableThatIsInUseStaysAsItIs", // it compares a file that nobody else can open
};
