#include "engine/maintenance/DataLoss.h"

namespace kartei {

bool TKarteiDataLoss::IsFileError(int errorCode) {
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

bool TKarteiDataLoss::AcceptsError(const EKarteiEngineError& error) {
    switch (error.ErrorCode) {
    case KARTEI_KEYVIOL:
        return Accepts(dlKeyViolation, error.Names.IndexName);
    case KARTEI_MINVALERR:
    case KARTEI_MAXVALERR:
    case KARTEI_REQDERR:
        return Accepts(dlValidityCheckFail, error.Names.FieldName);
    default:
        return Accepts(dlUnknown, "");
    }
}

} // namespace kartei
