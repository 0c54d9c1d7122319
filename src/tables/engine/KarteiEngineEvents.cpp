// Passes the engine's events on to the application's handlers. The engine reads its hooks without a
// lock, so they are set only once. Each hook checks whether there is a handler.
#include "base/Cipher.h"
#include "engine/expression/ParamRecord.h"
#include "tables/engine/EngineValues.h"
#include "tables/engine/KarteiDatabase.h"
#include "tables/engine/KarteiRecord.h"
#include "tables/engine/SQLStatementType.h"

using kartei::TKarteiBytes;
using kartei::TKarteiCursor;
using kartei::TKarteiDatabaseManager;

namespace {

// Passed as the error code when the SQLTrigger handler fails; the other triggers take theirs from
// the engine's constants.
const std::uint16_t SQLTriggerError = 11316;

// Calls the application's handler with proxies of the session and the database. Converts the
// handler's exceptions to engine errors.
template <class THandler, class... TValues>
void Trigger(const THandler& handler, std::uint16_t errorCode, TKarteiDatabaseManager& database,
             const TKarteiCursor* cursor, TValues&&... values) {
    TKarteiDatabase& proxy = TKarteiDatabase::EnsureProxyOf(database);
    try {
        // Runs a copy, so the callable stays alive even if the handler assigns something else to
        // the engine's member while it is running.
        const THandler running = handler;
        running(proxy.Session(), proxy, values...);
    } catch (const EKarteiEngineError&) {
        // An engine error goes on unchanged and keeps its own code; the clause below would wrap it
        // in errorCode.
        throw;
    } catch (const std::exception& error) {
        // Transaction and SQL triggers have no cursor, so their errors carry an empty table name.
        kartei::RaiseError(errorCode, {.TableName = cursor ? cursor->TableName() : "",
                                       .DatabaseName = database.ProperDatabaseName(),
                                       .Message = ToAnsi(error.what())});
    }
}

// Passes the record to a handler. If the record is about to be deleted, passes a copy, since the
// handler's changes must not stay in the cursor.
template <class TCall>
void RunWithRecord(TKarteiCursor& cursor, int number, void* image, void* oldImage, bool isEditing,
                   bool isDeleting, TCall call) {
    TKarteiBytes copy;
    if (isDeleting) {
        copy.assign(static_cast<std::uint8_t*>(image),
                    static_cast<std::uint8_t*>(image) + cursor.RecordSize());
    }
    // Frees the BLOB handles in the copy even if the call throws. The guard is declared after copy
    // and before shown, so on leaving, shown ends first, then the handles are released, and only
    // then the buffer goes.
    const kartei::TKarteiScopeGuard release([&] {
        if (isDeleting) cursor.ReleaseBlobHandles(copy.data(), kartei::fnStored);
    });
    TKarteiRecord& record = TKarteiRecord::Of(cursor, kartei::fnStored);
    // The result needs a name: a temporary would already be destroyed before the call on the next
    // line, while this one lasts until the call is over.
    const auto shown = record.Show(number, isDeleting ? copy.data() : image, oldImage, isEditing);
    call(record);
}

TKarteiBytes ToBytes(const QByteArray& bytes) {
    return {bytes.begin(), bytes.end()};
}

// A cipher that calls the application's handlers. Steps without a handler use Blowfish.
class TEventCipher final : public kartei::TKarteiCipher {
public:
    // Copies the handlers, so the cipher keeps no reference to the engine.
    TEventCipher(const TKarteiEngine& engine, const TMD5Digest& key)
        : onEncrypt_(engine.OnEncryptBlock),
          onDecrypt_(engine.OnDecryptBlock),
          onReset_(engine.OnCryptoReset) {
        if (engine.OnCryptoInit) {
            // The key is passed as raw bytes with an explicit length, so zero bytes in it don't
            // cut it short. The bytes that come back become the state that is handed to the other
            // handlers.
            data_ = ToBytes(engine.OnCryptoInit({reinterpret_cast<const char*>(&key), sizeof key}));
        }
        // Only ever enlarges the state, filling with zeros. A built-in step reads data_ as a
        // TBlowfishState, so a shorter result from OnCryptoInit would make it run past the end.
        data_.resize(std::max(data_.size(), sizeof(TBlowfishState)));
        // Skipped if there is an OnCryptoInit, since it would overwrite the state which that
        // handler returned.
        if (!engine.OnCryptoInit) BlowfishInit(State(), &key, sizeof key);
    }

    void Encrypt(void* buffer, std::size_t size) override {
        Chain(onEncrypt_, BlowfishEncryptCBC, buffer, size);
    }
    void Decrypt(void* buffer, std::size_t size) override {
        Chain(onDecrypt_, BlowfishDecryptCBC, buffer, size);
    }

private:
    static constexpr std::size_t BlockSize = 8;

    TBlowfishState& State() { return *reinterpret_cast<TBlowfishState*>(data_.data()); }

    // Treats one buffer as one chain: the state carries over from block to block and is reset at
    // the end, so the next buffer starts afresh. Only whole blocks are processed: with a size of
    // 20, the blocks at 0 and 8 are handled, and the last 4 bytes stay as they are.
    void Chain(const TKarteiEngine::TCryptoBlockEvent& event,
               void (*blowfish)(TBlowfishState&, void*), void* buffer, std::size_t size) {
        // Set up before the loop, so that the chain is also reset if a block handler throws.
        // Otherwise the next buffer would continue a broken chain.
        kartei::TKarteiScopeGuard reset(
            [this] { onReset_ ? onReset_(data_.data()) : BlowfishReset(State()); });
        for (std::size_t done = 0; done + BlockSize <= size; done += BlockSize) {
            void* const block = static_cast<std::uint8_t*>(buffer) + done;
            event ? event(data_.data(), block) : blowfish(State(), block);
        }
        // Resets in an ordinary statement on the normal path, so an exception from the reset
        // handler can leave from here and not from a destructor.
        reset.Run();
    }

    const TKarteiEngine::TCryptoBlockEvent onEncrypt_, onDecrypt_;
    const std::function<void(void* data)> onReset_;
    TKarteiBytes data_;
};

} // namespace

void TKarteiEngine::ForwardRecordEvents() {
    kartei::TKarteiEngineEvents& events = Handle().Events;
    events.OnTrigger = [this](kartei::TKarteiTriggerType type, TKarteiDatabaseManager& database,
                              TKarteiCursor& cursor, int number, void* image, void* oldImage) {
        // Indexed by the trigger type, so the order must match the enum's values: a Before type is
        // even, and its After type is the next number. For example, 2 is BeforeUpdate and 3 is
        // AfterUpdate.
        const TTriggerEvent* const handlers[] = {&BeforeInsertTrigger, &AfterInsertTrigger,
                                                 &BeforeUpdateTrigger, &AfterUpdateTrigger,
                                                 &BeforeDeleteTrigger, &AfterDeleteTrigger};
        const bool isBefore = type % 2 == 0;
        if (*handlers[type]) {
            // The record is open for editing only in a Before trigger. Only BeforeDelete works on
            // a copy.
            RunWithRecord(cursor, number, image, oldImage, isBefore, type == kartei::ttBeforeDelete,
                          [&](TKarteiRecord& record) {
                              Trigger(*handlers[type], kartei::KARTEI_TRIGGERERROR, database,
                                      &cursor, FromAnsi(cursor.TableName()), record);
                          });
        }
        // Copies the old BLOBs, which the engine overwrites before the After trigger runs. The
        // cursor frees the copies.
        if (isBefore && type != kartei::ttBeforeInsert && *handlers[type + 1]) {
            cursor.CreateBlobCopies(static_cast<std::uint8_t*>(oldImage), kartei::fnStored);
        }
    };
    events.OnError = [this](kartei::TKarteiErrorType type, TKarteiDatabaseManager& database,
                            TKarteiCursor& cursor, int number, void* image,
                            const std::exception& error) {
        const bool isDeleting = type == kartei::etDeleteError;
        // A copy, for the same reason as in Trigger. A type that is neither delete nor insert
        // counts as an update.
        const TErrorEvent handler = isDeleting                      ? OnDeleteError
                                    : type == kartei::etInsertError ? OnInsertError
                                                                    : OnUpdateError;
        if (!handler) return kartei::daFail;
        // The handler gets this by reference. If it doesn't set it, the operation fails, just as
        // it does without a handler.
        TDataAction action = daFail;
        TKarteiDatabase& proxy = TKarteiDatabase::EnsureProxyOf(database);
        // The image serves as the old image too. It can be edited, so a handler can correct the
        // record and then ask for a retry; for a delete, the changes go to the copy.
        RunWithRecord(cursor, number, image, image, true, isDeleting, [&](TKarteiRecord& record) {
            handler(proxy.Session(), proxy, FromAnsi(cursor.TableName()), record, error, action);
        });
        return action == daRetry   ? kartei::daRetry
               : action == daAbort ? kartei::daAbort
                                   : kartei::daFail;
    };
    events.OnRecordLockTrigger = [this](kartei::TKarteiRecordLockType type,
                                        TKarteiDatabaseManager& database, TKarteiCursor& cursor,
                                        int number) {
        const auto& handler = type == kartei::rlLock ? RecordLockTrigger : RecordUnlockTrigger;
        if (!handler) return;
        Trigger(handler, kartei::KARTEI_TRIGGERERROR, database, &cursor,
                FromAnsi(cursor.TableName()), number);
    };
}

void TKarteiEngine::ForwardDatabaseEvents() {
    kartei::TKarteiEngineEvents& events = Handle().Events;
    events.OnTransactionTrigger = [this](kartei::TKarteiTransactionType type,
                                         TKarteiDatabaseManager& database,
                                         const std::vector<std::string>& tables) {
        const auto code = kartei::KARTEI_TRANSTRIGGERERROR;
        if (type == kartei::ttStart) {
            // Tested inside the branch on purpose. If it were part of the outer condition, a start
            // without a handler would reach the else branch and call RollbackTrigger.
            if (!StartTransactionTrigger) return;
            Trigger(StartTransactionTrigger, code, database, nullptr, FromAnsiList(tables));
        } else if (const auto& end = type == kartei::ttCommit ? CommitTrigger : RollbackTrigger) {
            Trigger(end, code, database, nullptr);
        }
    };
    events.OnSQLTrigger = [this](TKarteiDatabaseManager& database, int type, std::string_view sql,
                                 double executionTime, int rowsAffected) {
        if (!SQLTrigger) return;
        Trigger(SQLTrigger, SQLTriggerError, database, nullptr, ToSQLStatementType(type),
                FromAnsi(sql), executionTime, rowsAffected);
    };
}

void TKarteiEngine::ForwardFunctionAndTextIndexEvents() {
    kartei::TKarteiEngineEvents& events = Handle().Events;
    events.OnGetCustomFunctions = [this] { return Functions.Pack(); };
    events.OnCustomFunction =
        [this](std::string_view name, std::span<const kartei::TKarteiFieldDefinition> fields,
               const std::uint8_t* data, const kartei::TKarteiParamBlobs& blobs, int resultType,
               int resultSubType) {
            // An empty result means null, as in PackFunctionResult.
            if (!OnCustomFunction) return TKarteiBytes();
            // Takes the record's length from the last field, so the fields must be in the order of
            // their offsets. A last field at offset 5 with a DataSize of 4 gives 5 + 1 + 4 = 10
            // bytes.
            const int size = fields.empty() ? 0 : fields.back().Offset + 1 + fields.back().DataSize;
            TKarteiParams params;
            params.Unpack({{fields.begin(), fields.end()}, {data, data + size}, blobs});
            return PackFunctionResult(OnCustomFunction(FromAnsi(name), params), resultType,
                                      resultSubType);
        };
    events.OnTextIndexFilter = [this](std::string_view table, std::string_view field,
                                      std::string& text) {
        if (!OnTextIndexFilter) return;
        QString changed = FromAnsi(text);
        OnTextIndexFilter(FromAnsi(table), FromAnsi(field), changed);
        text = ToAnsi(changed);
    };
    events.OnTextIndexTokenFilter = [this](std::string_view table, std::string_view field,
                                           std::string_view word, bool& include) {
        if (OnTextIndexTokenFilter) {
            OnTextIndexTokenFilter(FromAnsi(table), FromAnsi(field), FromAnsi(word), include);
        } else {
            // Without a handler, every word is indexed. A handler that doesn't touch include
            // leaves the engine's value in force.
            include = true;
        }
    };
}

void TKarteiEngine::InstallCipherAndCompression() {
    Handle().CreateCipher =
        [this](const TMD5Digest& key) -> std::unique_ptr<kartei::TKarteiCipher> {
        // One handler is enough to choose TEventCipher, which fills in the missing steps itself.
        // This is decided anew for each cipher.
        const bool isOwn = OnCryptoInit || OnEncryptBlock || OnDecryptBlock || OnCryptoReset;
        if (!isOwn) return kartei::MakeBlowfishCipher(key);
        return std::make_unique<TEventCipher>(*this, key);
    };
    kartei::TKarteiCompression& compression = Handle().Files.Compression;
    compression.Compress = [this](std::span<const std::uint8_t> buffer, int level) {
        if (!OnCompress) return kartei::DeflateBuffer(buffer, level);
        return ToBytes(OnCompress(QByteArrayView(buffer).toByteArray(), level));
    };
    compression.Decompress = [this](std::span<const std::uint8_t> buffer, std::size_t maxSize) {
        if (!OnDecompress) return kartei::InflateBuffer(buffer, maxSize);
        TKarteiBytes bytes = ToBytes(OnDecompress(QByteArrayView(buffer).toByteArray()));
        // The handler isn't told the limit, so its result is checked afterwards; exactly maxSize
        // bytes are still accepted. InflateBuffer gets the limit directly.
        if (bytes.size() > maxSize) throw EError("The decompressed data are too long");
        return bytes;
    };
}
