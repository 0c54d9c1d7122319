#include "support/LeftOut.h"

const TLeftOut leftOut = {
    // Windows ignores the case of file names, so PathAsOnDisk() returns the path unchanged
    "FilesTest.NamesAreFoundWhateverTheirCase",
};
