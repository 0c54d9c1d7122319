#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "FilesTest.NamesAreFoundWhateverTheirCase", // the system finds them, and the path stays as it
                                                // was
};
