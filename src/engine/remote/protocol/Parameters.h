// Sends and receives the parameters of an SQL statement or a server procedure.
#pragma once

#include "engine/expression/ParamRecord.h"
#include "engine/remote/protocol/Items.h"

namespace kartei {

void PackParameters(TKarteiPacker& out, const TKarteiParamRecord& params);
// Throws KARTEI_REMOTEINVREQUEST if there are too many parameters.
TKarteiParamRecord UnpackParameters(TKarteiUnpacker& in);

} // namespace kartei
