/*
 * Runs the engine's life cycle, owns its sessions and its server, and passes the engine's calls on
 * to the application's handlers. Initialize() loads the custom functions and creates a server if
 * one is needed; Reset() closes the server first, then the sessions, and then drops the functions.
 * The list of sessions is guarded by FSessionSection, but sessions are destroyed outside that
 * lock. Handlers called for a session or database run within a TInsideEngine, and a handler that
 * isn't set gives a default result.
 */
#include "engine/session/EngineManager.h"

#include "engine/expression/ParamRecord.h"
#include "engine/session/SessionManager.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

// Sets the session's InsideEngine() while a handler of the application runs.
class TInsideEngine {
public:
    explicit TInsideEngine(TKarteiSessionManager& session)
        : FSession(session), FWasInside(FSession.InsideEngine()) {
        FSession.SetInsideEngine(true);
    }
    explicit TInsideEngine(TKarteiDatabaseManager& database) : TInsideEngine(database.Session()) {}
    ~TInsideEngine() { FSession.SetInsideEngine(FWasInside); }
    TInsideEngine(const TInsideEngine&) = delete;

private:
    TKarteiSessionManager& FSession;
    // Restoring the old value instead of false lets handlers nest: if an OnTrigger handler causes
    // an OnSQLTrigger call in the same session, the end of the inner call leaves InsideEngine()
    // true.
    const bool FWasInside;
};

} // namespace

TKarteiEngineManager::TKarteiEngineManager() = default;

TKarteiEngineManager::~TKarteiEngineManager() {
    Reset();
}

void TKarteiEngineManager::Initialize() {
    FFunctions = Events.OnGetCustomFunctions ? Events.OnGetCustomFunctions()
                                             : std::vector<TKarteiFunctionDefinition>();
    // Functions beyond MaxFunctionCount are dropped from the end of the list without an error.
    if (FFunctions.size() > MaxFunctionCount) FFunctions.resize(MaxFunctionCount);
    SetFunctionHost(this);
    // Stored now, because FServer is already set when Open() is reached below. A server that
    // exists before this call is neither created nor opened again.
    const bool needsServer = EngineType == etServer && !FServer;
    if (needsServer) {
        if (!CreateServer) throw EDatabaseError("The program has no database server");
        FServer = CreateServer(*this);
    }
    FInitialized = true;
    if (needsServer) FServer->Open(); // may call the log's handler, which may need the engine
}

void TKarteiEngineManager::Reset() {
    if (FServer) {
        // The server's threads use sessions and FServer, so close the server first, even if a
        // handler throws.
        const TKarteiScopeGuard close([this] { FServer->Close(); });
    }
    FServer.reset();
    // Take the sessions out of the list first: closing them may call handlers that use the list.
    std::vector<std::unique_ptr<TKarteiSessionManager>> sessions;
    {
        // Held only for the swap, so a handler that calls StartSession() or CloseSession() during
        // the loop below doesn't meet a held lock. The loop closes the newest session first.
        const std::lock_guard lock(FSessionSection);
        sessions.swap(FSessions);
    }
    while (!sessions.empty()) sessions.pop_back();
    // Another manager may have registered itself since, and its registration must stay.
    if (FunctionHost() == this) SetFunctionHost(nullptr);
    FFunctions.clear();
    Files.Clear();
    FInitialized = false;
}

TKarteiSessionManager& TKarteiEngineManager::StartSession() {
    auto session = std::make_unique<TKarteiSessionManager>(*this);
    const std::lock_guard lock(FSessionSection);
    // The list holds pointers, so the returned reference stays valid when the list grows. It ends
    // with CloseSession() or Reset().
    return *FSessions.emplace_back(std::move(session));
}

void TKarteiEngineManager::CloseSession(TKarteiSessionManager& session) {
    std::unique_ptr<TKarteiSessionManager> closing; // freed after the list is unlocked
    const std::lock_guard lock(FSessionSection);
    const auto found = std::find_if(FSessions.begin(), FSessions.end(),
                                    [&](const auto& entry) { return entry.get() == &session; });
    // Reset() moves its sessions out of the list before it closes them, so a call for one of them
    // returns here and doesn't delete it twice.
    if (found == FSessions.end()) return;
    closing = std::move(*found);
    FSessions.erase(found);
}

const TKarteiFunctionDefinition*
TKarteiEngineManager::GetFunctionDefinitionByPos(int functionIndex) const {
    // Positions start at 1. For 0 the subtraction wraps around to the largest size_t, and negative
    // numbers become huge too, so the one comparison below rejects them all.
    const auto index = static_cast<std::size_t>(functionIndex) - 1;
    return index < FFunctions.size() ? &FFunctions[index] : nullptr;
}

const TKarteiFunctionDefinition*
TKarteiEngineManager::GetFunctionDefinitionByName(std::string_view name) const {
    const auto found =
        std::find_if(FFunctions.begin(), FFunctions.end(),
                     [&](const auto& function) { return SameName(function.FunctionName, name); });
    return found == FFunctions.end() ? nullptr : &*found;
}

std::vector<std::uint8_t>
TKarteiEngineManager::CustomFunction(std::string_view functionName,
                                     std::span<const TKarteiFieldDefinition> params,
                                     const std::uint8_t* record, const TKarteiParamBlobs& blobs,
                                     int resultDataType, int resultSubType) {
    // Empty means Null. No session is passed in, so unlike the handlers below, this one runs
    // without a TInsideEngine.
    if (!Events.OnCustomFunction) return {};
    return Events.OnCustomFunction(functionName, params, record, blobs, resultDataType,
                                   resultSubType);
}

void TKarteiEngineManager::Trigger(TKarteiTriggerType type, TKarteiDatabaseManager& database,
                                   TKarteiCursor& cursor, int recordNumber, void* record,
                                   void* oldRecord) {
    if (!Events.OnTrigger) return;
    // Restores the flag even if the handler throws, since the exception goes on to the caller.
    const TInsideEngine inside(database);
    Events.OnTrigger(type, database, cursor, recordNumber, record, oldRecord);
}

TKarteiErrorResponse TKarteiEngineManager::Error(TKarteiErrorType type,
                                                 TKarteiDatabaseManager& database,
                                                 TKarteiCursor& cursor, int recordNumber,
                                                 void* record, const std::exception& error) {
    // Without a handler the answer is daFail; daAbort and daRetry come only from the application.
    if (!Events.OnError) return daFail;
    const TInsideEngine inside(database);
    return Events.OnError(type, database, cursor, recordNumber, record, error);
}

void TKarteiEngineManager::RecordLockTrigger(TKarteiRecordLockType type,
                                             TKarteiDatabaseManager& database,
                                             TKarteiCursor& cursor, int recordNumber) {
    if (!Events.OnRecordLockTrigger) return;
    const TInsideEngine inside(database);
    Events.OnRecordLockTrigger(type, database, cursor, recordNumber);
}

void TKarteiEngineManager::TransactionTrigger(TKarteiTransactionType type,
                                              TKarteiDatabaseManager& database,
                                              const std::vector<std::string>& tables) {
    if (!Events.OnTransactionTrigger) return;
    const TInsideEngine inside(database);
    Events.OnTransactionTrigger(type, database, tables);
}

void TKarteiEngineManager::SQLTrigger(TKarteiDatabaseManager& database, int statementType,
                                      std::string_view sql, double executionTime,
                                      int rowsAffected) {
    if (!Events.OnSQLTrigger) return;
    const TInsideEngine inside(database);
    Events.OnSQLTrigger(database, statementType, sql, executionTime, rowsAffected);
}

TKarteiParamRecord TKarteiEngineManager::ServerProcedure(TKarteiSessionManager& session,
                                                         const std::string& name,
                                                         const TKarteiParamRecord& params) {
    if (!Events.OnServerProcedure) return {};
    const TInsideEngine inside(session);
    return Events.OnServerProcedure(session, name, params);
}

std::string TKarteiEngineManager::VersionToStr(int versionNum) {
    static const char* const texts[] = {"1.00", "1.02", "1.04", "1.08", "2.00", "3.00", "4.00"};
    // The number is an index into texts: 0 gives "1.00" and 4 gives "2.00". ValidVersion() has to
    // refuse numbers above 6, where the array ends, so a new version needs a text here too.
    return versionNum >= 0 && ValidVersion(versionNum) ? texts[versionNum] : "";
}

} // namespace kartei
