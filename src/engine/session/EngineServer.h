// The database server of an engine whose type is etServer, as the engine itself sees it.
//
// It is a library of its own (remote/server/ServerManager.h), which only such programs need.
#pragma once

#include "engine/support/RequestCodes.h"

namespace kartei {

class TKarteiPacker;
class TKarteiUnpacker;

class TKarteiEngineServer {
public:
    virtual ~TKarteiEngineServer() = default;

    // Opening starts no listener yet.
    virtual void Open() = 0;
    virtual void Close() = 0;
    virtual void StartMainServer() = 0;
    virtual void StartAdminServer() = 0;
    virtual void StopAdminServer() = 0;

    // As for a request on the administration port. KARTEI_REMOTEINVREQUEST for a code that is no
    // such call.
    virtual void RunAdminCall(TKarteiRequestCode code, TKarteiUnpacker& in, TKarteiPacker& out) = 0;
};

} // namespace kartei
