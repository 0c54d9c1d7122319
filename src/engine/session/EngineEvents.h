// The handlers by which the engine informs and asks the application.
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

// Database servers know these numbers, so they never change.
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

// Handlers may be empty. If a handler throws, the engine's caller gets the exception.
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
    // `tables` is empty if the transaction covers the whole database.
    std::function<void(TKarteiTransactionType type, TKarteiDatabaseManager& database,
                       const std::vector<std::string>& tables)>
        OnTransactionTrigger;
    std::function<void(TKarteiDatabaseManager& database, int statementType, std::string_view sql,
                       double executionTime, int rowsAffected)>
        OnSQLTrigger;

    // Called once at each start of the engine.
    std::function<std::vector<TKarteiFunctionDefinition>()> OnGetCustomFunctions;
    // Computes a function that the application has added. `record` contains the parameters as
    // fields, and `blobs` those of type BLOB. An empty result means Null.
    std::function<std::vector<std::uint8_t>(
        std::string_view functionName, std::span<const TKarteiFieldDefinition> params,
        const std::uint8_t* record, const TKarteiParamBlobs& blobs, int resultDataType,
        int resultSubType)>
        OnCustomFunction;

    // The first handler can change a text before it is indexed, the second one can leave out words.
    std::function<void(std::string_view tableName, std::string_view fieldName, std::string& text)>
        OnTextIndexFilter;
    std::function<void(std::string_view tableName, std::string_view fieldName,
                       std::string_view word, bool& include)>
        OnTextIndexTokenFilter;

    // Handlers for a server. Its threads may call them at the same time, except the three log
    // handlers, which run one by one. During a client's request, these threads also call the
    // handlers above.
    std::function<void()> OnServerStart; // for the main port, like the next one
    std::function<void()> OnServerStop;
    std::function<void(const TKarteiLogRecord& record)> OnServerLogEvent;
    std::function<int()> OnServerLogCount;
    std::function<TKarteiLogRecord(int number)> OnServerLogRecord;
    // Handlers for the sessions of the main port. The application can keep userData for each
    // session. Throw an exception to refuse a connect, reconnect or login. OnServerLogout is called
    // at the end of a session, unless the whole server closes. OnServerDisconnect is called if a
    // session loses its connection but stays open.
    using TUserData = std::shared_ptr<void>;
    std::function<void(bool isEncrypted, const std::string& address, TUserData& userData)>
        OnServerConnect;
    std::function<void(bool isEncrypted, const std::string& address, const TUserData& userData)>
        OnServerReconnect;
    std::function<void(const std::string& userName, const TUserData& userData)> OnServerLogin;
    std::function<void(TUserData& userData)> OnServerLogout;
    std::function<void(const TUserData& userData, const std::string& lastAddress)>
        OnServerDisconnect;
    // Runs a scheduled event. If this returns false, the event stays due. A closing server waits
    // for this handler.
    std::function<bool(const std::string& eventName)> OnServerScheduledEvent;
    // Runs a procedure for the client of `session`.
    std::function<TKarteiParamRecord(TKarteiSessionManager& session, const std::string& name,
                                     const TKarteiParamRecord& params)>
        OnServerProcedure;
};

} // namespace kartei
