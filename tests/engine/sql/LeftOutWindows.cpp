#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "SqlStatement.ThePlanShowsTheStatementAndItsAffectedRows", // on Windows, gtest supports few
                                                               // regular expressions
    // This test names a folder with an umlaut in UTF-8, which Windows reads in another encoding.
    "SqlStatement.ReachesTablesInOtherFoldersAndInMemory",
    "SqlDefinition.ATableThatIsInUseStaysAsItIs", // it compares a file that nobody else can open
};
