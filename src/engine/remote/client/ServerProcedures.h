// Procedures are code of the server's host program (OnServerProcedure) that clients call by name.
// The server's configuration lists them and their users.
#pragma once

#include "engine/expression/ParamRecord.h"

namespace kartei {

class TKarteiSessionManager;

// Returns the results, empty in a local session. Progress goes to the session's
// OnProcedureProgress. Throws KARTEI_REMOTENOPROC if the procedure doesn't exist or the user may
// not call it.
TKarteiParamRecord CallRemoteProcedure(TKarteiSessionManager& session, const std::string& name,
                                       const TKarteiParamRecord& params);

} // namespace kartei
