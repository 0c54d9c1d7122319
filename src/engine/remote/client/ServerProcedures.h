// Procedures are code of the server's host program (OnServerProcedure) that clients call by name.
// The configuration says which there are, and who may call them.
#pragma once

#include "engine/expression/ParamRecord.h"

namespace kartei {

class TKarteiSessionManager;

// Gives the procedure's results; none on a local session. Its progress goes to the session's
// OnProcedureProgress. KARTEI_REMOTENOPROC also for one that the user may not call.
TKarteiParamRecord CallRemoteProcedure(TKarteiSessionManager& session, const std::string& name,
                                       const TKarteiParamRecord& params);

} // namespace kartei
