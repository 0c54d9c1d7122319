#include "engine/maintenance/DataLoss.h"

namespace kartei {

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
