#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "LargeTable.EncipheredKeysAreNeverReadable", // nobody else can open the file that it looks into
};
