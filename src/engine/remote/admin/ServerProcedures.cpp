/*
 * Holds both ends of the request that runs a named procedure on the server. CallRemoteProcedure()
 * packs the name and then the parameters; RunProcedure() reads them in the same order and replies
 * with the parameters that the procedure returns.
 */
#include "engine/remote/admin/ServerProcedures.h"

#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/protocol/Parameters.h"
#include "engine/remote/requests/Request.h"
#include "engine/session/EngineManager.h"

namespace kartei {

namespace {

void RunProcedure(TKarteiRequest& request) {
    const auto name = request.Get<std::string>();
    // The rule below has NoRight, so the user's right to this procedure is checked here, once its
    // name is known.
    if (!request.Configuration().CheckForProcedure(request.UserName(), name))
        RaiseError(KARTEI_REMOTENOPROC, {.ProcedureName = name});
    TKarteiSessionManager& session = request.Session().SessionManager();
    PackParameters(request.Out,
                   session.Engine().ServerProcedure(session, name, UnpackParameters(request.In)));
}

const TKarteiRequestRule Rules[] = {{REQUEST_PROCEDURE, NoRight, Once, RunProcedure}};

} // namespace

TKarteiRequestRules ProcedureRequests() {
    return Rules;
}

TKarteiParamRecord CallRemoteProcedure(TKarteiSessionManager& session, const std::string& name,
                                       const TKarteiParamRecord& params) {
    // In a local session nothing runs, and the result is empty.
    if (!session.Remote()) return {};
    TKarteiUnpacker reply = session.Remote()->Call(
        REQUEST_PROCEDURE, name, [&](TKarteiPacker& out) { PackParameters(out, params); });
    return UnpackParameters(reply);
}

} // namespace kartei
