#include "support/LeftOut.h"

const TLeftOut leftOut = {
    // On Windows, nobody else can open the file that it checks.
    "LargeTable.EncipheredKeysAreNeverReadable",
};
