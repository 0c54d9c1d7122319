// The table engine as a whole: its settings, the application's handlers, all open files and all
// sessions.
//
// The engine instance owns the only manager. Settings and handlers only change while it isn't
// initialised, so reading them needs no locks.
#pragma once

#include "engine/session/EngineEvents.h"
#include "engine/session/EngineServer.h"
#include "engine/storage/EngineFiles.h"
#include "engine/support/TableCipher.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiSessionManager;

class TKarteiEngineManager : public TKarteiEngineFiles, public TKarteiFunctionHost {
public:
    TKarteiEngineManager();
    ~TKarteiEngineManager() override;
    TKarteiEngineManager(const TKarteiEngineManager&) = delete;
    TKarteiEngineManager& operator=(const TKarteiEngineManager&) = delete;

    static constexpr std::int64_t EngineVersion() { return 45100; } // 4.51

    void Initialize();
    // Ends the server, closes all sessions, and drops the in-memory database.
    void Reset();
    bool Initialized() const { return FInitialized; }
    // Returns nullptr unless the engine is initialised as a server.
    TKarteiEngineServer* Server() const { return FServer.get(); }

    TKarteiEngineEvents Events;
    TKarteiCipherMaker CreateCipher = MakeBlowfishCipher;
    // Set by programs that are a server: see remote/server/ServerManager.h.
    std::function<std::unique_ptr<TKarteiEngineServer>(TKarteiEngineManager&)> CreateServer;

    TKarteiSessionManager& StartSession();
    void CloseSession(TKarteiSessionManager& session);

    // Return a function that the application has added to expressions, or nullptr. Positions begin
    // with 1.
    const TKarteiFunctionDefinition* GetFunctionDefinitionByPos(int functionIndex) const;
    const TKarteiFunctionDefinition*
    GetFunctionDefinitionByName(std::string_view name) const override;
    std::vector<std::uint8_t> CustomFunction(std::string_view functionName,
                                             std::span<const TKarteiFieldDefinition> params,
                                             const std::uint8_t* record,
                                             const TKarteiParamBlobs& blobs, int resultDataType,
                                             int resultSubType) override;

    // Call the application's handlers, if there are any. Meanwhile, the session's InsideEngine() is
    // true.
    void Trigger(TKarteiTriggerType type, TKarteiDatabaseManager& database, TKarteiCursor& cursor,
                 int recordNumber, void* record, void* oldRecord);
    TKarteiErrorResponse Error(TKarteiErrorType type, TKarteiDatabaseManager& database,
                               TKarteiCursor& cursor, int recordNumber, void* record,
                               const std::exception& error);
    void RecordLockTrigger(TKarteiRecordLockType type, TKarteiDatabaseManager& database,
                           TKarteiCursor& cursor, int recordNumber);
    void TransactionTrigger(TKarteiTransactionType type, TKarteiDatabaseManager& database,
                            const std::vector<std::string>& tables = {});
    void SQLTrigger(TKarteiDatabaseManager& database, int statementType, std::string_view sql,
                    double executionTime, int rowsAffected);
    TKarteiParamRecord ServerProcedure(TKarteiSessionManager& session, const std::string& name,
                                       const TKarteiParamRecord& params);

    // Versions of the file format, for example 5 for "3.00". Tables of older versions can be
    // upgraded.
    static bool ValidVersion(int versionNum) { return versionNum < 7; }
    static std::string VersionToStr(int versionNum);

private:
    std::atomic<bool> FInitialized = false;
    std::vector<TKarteiFunctionDefinition> FFunctions;

    std::mutex FSessionSection;
    std::vector<std::unique_ptr<TKarteiSessionManager>> FSessions;
    std::unique_ptr<TKarteiEngineServer> FServer;
};

TKarteiEngineManager& GetEngineManager();

} // namespace kartei
