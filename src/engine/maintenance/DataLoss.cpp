#include "engine/maintenance/DataLoss.h"

namespace kartei {

bool TKarteiDataLoss::ConfirmRecordLoss(const EKarteiEngineError& error) {
    switch (error.ErrorCode) {
    case KARTEI_KEYVIOL:
        return ConfirmLoss(dlKeyViolation, error.Names.IndexName);
    case KARTEI_MINVALERR:
    case KARTEI_MAXVALERR:
    case KARTEI_REQDERR:
        return ConfirmLoss(dlValidityCheckFail, error.Names.FieldName);
    default:
        return ConfirmLoss(dlUnknown, "");
    }
}

} // namespace kartei
