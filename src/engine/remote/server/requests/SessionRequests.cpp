#include "engine/remote/server/requests/Request.h"
#include "engine/session/EngineManager.h"

namespace kartei {

namespace {

const int MaxProgressSteps = 100;

void SetSessionParams(TKarteiRequest& request) {
    const auto params = request.Get<TKarteiSessionParams>();
    TKarteiSessionManager& session = request.Session().SessionManager();
    session.ForceBufferFlush = params.ForceBufferFlush;
    session.StrictChangeDetection = params.StrictChangeDetection;
    session.LockRetries = params.LockRetries;
    session.LockWait = params.LockWait;
    session.LockProtocol = params.LockProtocol == lpOptimistic ? lpOptimistic : lpPessimistic;
    session.Progress = std::min<int>(params.Progress, MaxProgressSteps);
}

// Deletes the in-memory tables of all processes on the client's PC. The request contains the PC's
// name. Each process has a folder whose name begins with the client's address and the PC's name.
void DeleteMemoryTablesOfClientPC(TKarteiRequest& request) {
    const std::string folders = request.Session().MemoryFolder(request.Get<std::string>()) + "*/";
    const TKarteiEngineSettings& settings = request.Server().Engine();
    for (const auto extension : TKarteiEngineSettings::Extensions)
        request.Server().DeleteMemoryFiles(folders + "*" + settings.*extension);
}

const TKarteiRequestRule Rules[] = {
    {REQUEST_SESSIONPARAMS, NoRight, SetSessionParams},
    {REQUEST_SESSIONPARAMS, NoRight, [](TKarteiRequest&) {}, OnAdminPort},
    {REQUEST_DELALLMEMTABLES, NoRight, DeleteMemoryTablesOfClientPC},
};

} // namespace

TKarteiRequestRules SessionRequests() {
    return Rules;
}

} // namespace kartei
