#include "engine/support/errors/FileErrors.h"

#include "engine/support/errors/ErrorCodes.h"

namespace kartei {

bool IsFileError(int errorCode) {
    switch (errorCode) {
    case KARTEI_HEADERCORRUPT:
    case KARTEI_FILECORRUPT:
    case KARTEI_INDEXCORRUPT:
    case KARTEI_READERR:
    case KARTEI_WRITEERR:
    case KARTEI_TABLEFULL:
        return true;
    default:
        return errorCode >= KARTEI_OSENOENT && errorCode <= KARTEI_OSUNKNOWN;
    }
}

} // namespace kartei
