#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "TableManager.AnIndexComesBackFromItsCopy",    // it compares a file that nobody else can open
    "LockFile.LocksAreTakenOnceAndGivenBackWhole", // it needs the assertions of a debug build
};
