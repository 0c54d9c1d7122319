#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "Secrets.KeyBelongsToTheUser", // the folder's permissions protect it, but Qt doesn't see them
};
