// The parameters of a statement or of a server procedure, as they travel in both directions.
#pragma once

#include "engine/expression/ParamRecord.h"
#include "engine/remote/protocol/Items.h"

namespace kartei {

void PackParameters(TKarteiPacker& out, const TKarteiParamRecord& params);
// Lays the record out anew. KARTEI_REMOTEINVREQUEST for more than a record can have.
TKarteiParamRecord UnpackParameters(TKarteiUnpacker& in);

} // namespace kartei
