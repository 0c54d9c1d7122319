/*
 * Runs the server procedure that the client names, if the configuration allows it for the user,
 * and replies with the parameters that the procedure returns.
 */
#include "engine/remote/protocol/Parameters.h"
#include "engine/remote/server/requests/Request.h"
#include "engine/session/EngineManager.h"

namespace kartei {

namespace {

void RunProcedure(TKarteiRequest& request) {
    const auto name = request.Get<std::string>();
    if (!request.Configuration().CheckForProcedure(request.UserName(), name))
        RaiseError(KARTEI_REMOTENOPROC, {.ProcedureName = name});
    TKarteiSessionManager& session = request.Session().SessionManager();
    // The client's parameters are unpacked before the procedure starts, and its results are packed
    // after it returns.
    PackParameters(request.Out,
                   session.Engine().ServerProcedure(session, name, UnpackParameters(request.In)));
}

const TKarteiRequestRule Rules[] = {{REQUEST_PROCEDURE, NoRight, RunProcedure}};

} // namespace

TKarteiRequestRules ProcedureRequests() {
    return Rules;
}

} // namespace kartei
