/*
 * Sends the name of a server procedure, followed by its packed parameters, as one request and
 * unpacks the results from the reply. Without a remote session nothing is sent.
 */
#include "engine/remote/client/ServerProcedures.h"

#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/protocol/Parameters.h"
#include "engine/session/SessionManager.h"

namespace kartei {

TKarteiParamRecord CallRemoteProcedure(TKarteiSessionManager& session, const std::string& name,
                                       const TKarteiParamRecord& params) {
    if (!session.Remote()) return {};
    TKarteiUnpacker reply = session.Remote()->Call(
        REQUEST_PROCEDURE, name, [&](TKarteiPacker& out) { PackParameters(out, params); });
    return UnpackParameters(reply);
}

} // namespace kartei
