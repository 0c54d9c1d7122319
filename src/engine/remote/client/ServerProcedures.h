// Procedures are code of the server's host program (OnServerProcedure) that clients call by name.
// The server's configuration lists them, and who may call them.
#pragma once

#include "engine/expression/ParamRecord.h"

namespace kartei {

class TKarteiSessionManager;

// Returns the procedure's results; empty in a local session. Its progress goes to the session's
// OnProcedureProgress. Throws KARTEI_REMOTENOPROC if the procedure doesn't exist or the user may
// not call it.
TKarteiParamRecord CallRemoteProcedure(TKarteiSessionManager& session, const std::string& name,
                                       const TKarteiParamRecord& params);

} // namespace kartei
