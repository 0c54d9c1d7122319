#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "FilesTest.NamesAreFoundWhateverTheirCase", // the system finds them, and the path stays as it was
    "Secrets.KeyBelongsToTheUser",              // by the rights of his folder, which Qt doesn't see
};
