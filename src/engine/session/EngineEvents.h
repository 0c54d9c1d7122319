// What the engine reports to the application, and asks it, while it works on tables.
#pragma once

#include "engine/expression/ExprSources.h"

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiCursor;
class TKarteiDatabaseManager;
class TKarteiSessionManager;
struct TKarteiLogRecord;
struct TKarteiParamRecord;

// The numbers are known to database servers.
enum TKarteiTriggerType : std::uint8_t {
    ttBeforeInsert = 0,
    ttAfterInsert = 1,
    ttBeforeUpdate = 2,
    ttAfterUpdate = 3,
    ttBeforeDelete = 4,
    ttAfterDelete = 5
};
enum TKarteiErrorType : std::uint8_t { etInsertError = 0, etUpdateError = 1, etDeleteError = 3 };
enum TKarteiErrorResponse : std::uint8_t { daFail = 0, daAbort = 1, daRetry = 2 };
enum TKarteiRecordLockType : std::uint8_t { rlLock = 0, rlUnlock = 1 };
enum TKarteiTransactionType : std::uint8_t { ttStart = 0, ttCommit = 1, ttRollback = 2 };

// Each is called only while assigned. What a handler raises reaches the engine's caller.
struct TKarteiEngineEvents {
    std::function<void(TKarteiTriggerType type, TKarteiDatabaseManager& database,
                       TKarteiCursor& cursor, int recordNumber, void* record, void* oldRecord)>
        OnTrigger;
    std::function<TKarteiErrorResponse(TKarteiErrorType type, TKarteiDatabaseManager& database,
                                       TKarteiCursor& cursor, int recordNumber, void* record,
                                       const std::exception& error)>
        OnError;
    std::function<void(TKarteiRecordLockType type, TKarteiDatabaseManager& database,
                       TKarteiCursor& cursor, int recordNumber)>
        OnRecordLockTrigger;
    // Tables are those that a restricted transaction names; else there are none.
    std::function<void(TKarteiTransactionType type, TKarteiDatabaseManager& database,
                       const std::vector<std::string>& tables)>
        OnTransactionTrigger;
    std::function<void(TKarteiDatabaseManager& database, int statementType, std::string_view sql,
                       double executionTime, int rowsAffected)>
        OnSQLTrigger;

    // Asked once at every start of the engine.
    std::function<std::vector<TKarteiFunctionDefinition>()> OnGetCustomFunctions;
    // The parameters are fields of the record, long ones lie in blobs. An empty result is Null.
    std::function<std::vector<std::uint8_t>(
        std::string_view functionName, std::span<const TKarteiFieldDefinition> params,
        const std::uint8_t* record, const TKarteiParamBlobs& blobs, int resultDataType,
        int resultSubType)>
        OnCustomFunction;

    // May rewrite a text before the full-text index takes its words, and leave out single words.
    std::function<void(std::string_view tableName, std::string_view fieldName, std::string& text)>
        OnTextIndexFilter;
    std::function<void(std::string_view tableName, std::string_view fieldName,
                       std::string_view word, bool& include)>
        OnTextIndexTokenFilter;

    // Of a server. These, and for its clients all above, run on the server's own threads and
    // several at once; only the three of the log come one at a time.
    std::function<void()> OnServerStart; // of the main listener, as the next
    std::function<void()> OnServerStop;
    std::function<void(const TKarteiLogRecord& record)> OnServerLogEvent;
    std::function<int()> OnServerLogCount;
    std::function<TKarteiLogRecord(int number)> OnServerLogRecord;
    // About the sessions of the main port, each of which keeps its userData for the application.
    // Raising refuses a connect, reconnect or login. Logout ends every session that the server
    // doesn't end by closing; Disconnect is for one that stays.
    using TUserData = std::shared_ptr<void>;
    std::function<void(bool isEncrypted, const std::string& address, TUserData& userData)>
        OnServerConnect;
    std::function<void(bool isEncrypted, const std::string& address, const TUserData& userData)>
        OnServerReconnect;
    std::function<void(const std::string& userName, const TUserData& userData)> OnServerLogin;
    std::function<void(TUserData& userData)> OnServerLogout;
    std::function<void(const TUserData& userData, const std::string& lastAddress)>
        OnServerDisconnect;
    // True when it has completed; else it stays due. Closing the server waits for it.
    std::function<bool(const std::string& eventName)> OnServerScheduledEvent;
    // The session is the calling client's. Gives what goes back to it.
    std::function<TKarteiParamRecord(TKarteiSessionManager& session, const std::string& name,
                                     const TKarteiParamRecord& params)>
        OnServerProcedure;
};

} // namespace kartei
