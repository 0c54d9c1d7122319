// What a server does for its administrators, wherever they are.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/support/RequestCodes.h"

namespace kartei {

class TKarteiServerManager;

// As for a request on the administration port. KARTEI_REMOTEINVREQUEST for a code that is no such
// call.
void RunAdminCall(TKarteiServerManager& server, TKarteiRequestCode code, TKarteiUnpacker& in,
                  TKarteiPacker& out);

} // namespace kartei
