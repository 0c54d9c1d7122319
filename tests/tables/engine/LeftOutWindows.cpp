#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "KarteiRemote.*", // there is no table server on Windows
};
