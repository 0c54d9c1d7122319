// The table engine as a whole: its settings, the application's hooks, all open files, all sessions.
//
// The engine instance owns the one manager of the program and hands it to everything below.
// Settings and hooks change only while the manager isn't initialised, so they are read without
// locks.
#pragma once

#include "base/Digest.h"
#include "engine/files/FileRegistry.h"
#include "engine/session/EngineEvents.h"
#include "engine/session/EngineSettings.h"
#include "engine/support/TableCipher.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiServerManager;
class TKarteiSessionManager;

class TKarteiEngineManager : public TKarteiEngineSettings, public TKarteiFunctionHost {
public:
    TKarteiEngineManager();
    ~TKarteiEngineManager() override;
    TKarteiEngineManager(const TKarteiEngineManager&) = delete;
    TKarteiEngineManager& operator=(const TKarteiEngineManager&) = delete;

    TMD5Digest SignatureDigest() const;
    bool AcceptsSignature(const TMD5Digest& digest) const;          // its own, and the default one
    static constexpr std::int64_t EngineVersion() { return 45100; } // 4.51

    void Initialize();
    // Ends the server, closes all sessions with their databases and tables, and drops the in-memory
    // database.
    void Reset();
    bool Initialized() const { return FInitialized; }
    // While it is initialised as a server, else null. Its listeners are started separately.
    TKarteiServerManager* Server() const { return FServer.get(); }

    TKarteiFileRegistry Files;
    TKarteiEngineEvents Events;
    TKarteiCipherMaker CreateCipher = MakeBlowfishCipher;

    // Raise KARTEI_COMPRESS and KARTEI_UNCOMPRESS.
    TKarteiBytes Compress(std::span<const std::uint8_t> buffer, int level) const;
    TKarteiBytes Decompress(std::span<const std::uint8_t> buffer,
                            std::size_t maxSize = MaxInflatedSize) const;

    TKarteiSessionManager& StartSession();
    void CloseSession(TKarteiSessionManager& session);

    // The functions that the application adds. Expressions know them while the engine runs.
    // Positions count from 1. Null when there is none.
    const TKarteiFunctionDefinition* GetFunctionDefinitionByPos(int functionIndex) const;
    const TKarteiFunctionDefinition*
    GetFunctionDefinitionByName(std::string_view name) const override;
    std::vector<std::uint8_t> CustomFunction(std::string_view functionName,
                                             std::span<const TKarteiFieldDefinition> params,
                                             const std::uint8_t* record,
                                             const TKarteiParamBlobs& blobs, int resultDataType,
                                             int resultSubType) override;

    // Call the application's handlers, if there are any, with the session marked as inside the
    // engine.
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

    // File format versions below the current one can be upgraded: 5 is "3.00".
    static bool ValidVersion(int versionNum) { return versionNum < 7; }
    static std::string VersionToStr(int versionNum);

    static constexpr std::int64_t MaximumFileSize() { return 128'000'000'000; }
    static constexpr int MaximumNumRecords() { return 1'000'000'000; }

    // Where the ranges lie through whose locks the PCs agree. Each begins at its byte and goes
    // down. The first ones are in the lock file of a data folder, the last two in a data file.
    static constexpr std::int64_t FileLockByte() { return INT64_MAX; }
    static constexpr std::int64_t FileLockRange() { return 65535; }
    static constexpr std::int64_t TransLockByte() { return FileLockByte() - FileLockRange(); }
    static constexpr std::int64_t TransLockRange() { return 4096; }
    static constexpr std::int64_t ReadLockByte() { return TransLockByte() - TransLockRange(); }
    static constexpr std::int64_t ReadLockRange() { return 65535; }
    static constexpr std::int64_t WriteLockByte() { return ReadLockByte(); }
    static constexpr std::int64_t WriteLockRange() { return 65535; }
    static constexpr std::int64_t TransWriteLockByte() { return ReadLockByte(); }
    static constexpr std::int64_t TransWriteLockRange() { return 4096 * 65535; }
    static constexpr std::int64_t JournalLockByte() {
        return TransWriteLockByte() - TransWriteLockRange();
    }
    static constexpr std::int64_t RecordLockByte() { return INT64_MAX; }
    static constexpr std::int64_t RecordLockRange() { return MaximumNumRecords(); }
    static constexpr std::int64_t SemaphoreLockByte() {
        return RecordLockByte() - RecordLockRange();
    }
    static constexpr std::int64_t SemaphoreLockRange() { return 1024; }

private:
    std::atomic<bool> FInitialized = false;
    std::vector<TKarteiFunctionDefinition> FFunctions;

    std::mutex FSessionSection;
    std::vector<std::unique_ptr<TKarteiSessionManager>> FSessions;
    std::unique_ptr<TKarteiServerManager> FServer;
};

// The manager of the program's engine instance.
TKarteiEngineManager& GetEngineManager();

} // namespace kartei
