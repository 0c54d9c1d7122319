#include "support/LeftOut.h"

const TLeftOut leftOut = {
    // Windows finds the names itself, so the path stays unchanged
    "FilesTest.NamesAreFoundWhateverTheirCase",
};
