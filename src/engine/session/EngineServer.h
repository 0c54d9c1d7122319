// The interface by which the engine controls its database server. Only engines of type etServer
// have one.
//
// The server itself is in remote/server/ServerManager.h.
#pragma once

#include "engine/support/RequestCodes.h"

namespace kartei {

class TKarteiPacker;
class TKarteiUnpacker;

class TKarteiEngineServer {
public:
    virtual ~TKarteiEngineServer() = default;

    // Open() doesn't start the listeners yet.
    virtual void Open() = 0;
    virtual void Close() = 0;
    virtual void StartMainServer() = 0;
    virtual void StartAdminServer() = 0;
    virtual void StopAdminServer() = 0;

    // Runs a request of the administration port without a connection. Throws
    // KARTEI_REMOTEINVREQUEST if `code` isn't such a request.
    virtual void RunAdminCall(TKarteiRequestCode code, TKarteiUnpacker& in, TKarteiPacker& out) = 0;
};

} // namespace kartei
