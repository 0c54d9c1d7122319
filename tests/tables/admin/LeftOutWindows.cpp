#include "support/LeftOut.h"

const TLeftOut leftOut = {
    "ServerCalls.*", "ServerProcedures.*", // there is no table server on Windows
};
