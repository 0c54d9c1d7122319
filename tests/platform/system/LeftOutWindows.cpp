#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "Secrets.KeyBelongsToTheUser", // by the rights of his folder, which Qt doesn't see
};
