#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "SqlStatement.ThePlanFramesTheStatement",              // gtest has few regular expressions there
    "SqlStatement.ReachesTablesInOtherFoldersAndInMemory", // makes a folder with an umlaut from UTF-8
    "SqlDefinition.ATableThatIsInUseStaysAsItIs",          // compares a file that nobody else can open
};
