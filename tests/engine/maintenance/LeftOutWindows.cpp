#include "support/LeftOut.h"

const TLeftOut leftOut = {
    // This test reads files that the engine has opened exclusively, which Windows doesn't allow.
    "LargeTable.EncipheredKeysAreNeverReadable",
};
