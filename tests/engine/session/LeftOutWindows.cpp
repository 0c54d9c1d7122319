#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "TableManager.AnIndexComesBackFromItsCopy",   // compares a file that nobody else can open
    "LockFile.LocksAreTakenOnceAndGivenBackWhole", // needs the assertions of a debug build
};
