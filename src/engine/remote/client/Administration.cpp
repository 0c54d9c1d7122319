/*
 * Passes administrative requests to the server that the object was made for, either over a
 * session's connection or directly within the process. Both ways take packed values and return a
 * packed reply, so callers needn't tell them apart.
 */
#include "engine/remote/client/Administration.h"

#include "engine/remote/client/RemoteSession.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "engine/support/text/FormattedTexts.h"

namespace kartei {

TKarteiAdministration::TKarteiAdministration(const TKarteiEngineManager& engine)
    : FServer(engine.Server()) {}

TKarteiAdministration::TKarteiAdministration(const TKarteiSessionManager& session)
    : FRemote(session.Remote()) {}

TKarteiUnpacker TKarteiAdministration::Exchange(TKarteiRequestCode code,
                                                const TPacking& pack) const {
    // One of the two pointers must be set. Call() and Ask() check this with HasServer().
    if (FRemote) return FRemote->Call(code, pack);
    const TKarteiVersion version = TKarteiEngineManager::EngineVersion();
    TKarteiUnpacker in(TKarteiPacker(version).Pack(pack).Body(), version);
    TKarteiPacker out(version);
    FServer->RunAdminCall(code, in, out);
    return {out.Body(), version};
}

std::string TKarteiAdministration::GetEngineVersion() const {
    if (!FRemote) return {};
    // A text of three characters such as "4.5" is filled up to "4.50".
    std::string text = CurrToStrWithDecimalChar(FRemote->RemoteEngineVersion(), '.');
    text.resize(std::max<std::size_t>(text.size(), 4), '0');
    return text + " Build " + std::to_string(FRemote->RemoteEngineBuildNumber());
}

} // namespace kartei
