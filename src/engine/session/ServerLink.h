// The interface by which a remote session and its databases call their server. See
// remote/client/RemoteSession.h.
#pragma once

#include "engine/support/errors/EngineError.h"

#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiServerLink {
public:
    virtual ~TKarteiServerLink() = default;

    [[noreturn]] virtual void Raise(std::uint16_t errorCode,
                                    TKarteiErrorNames names = {}) const = 0;

    virtual void AddPassword(std::string_view text) = 0;
    virtual void DeletePassword(std::string_view text) = 0;
    virtual void DeleteAllPasswords() = 0;

    struct TDatabase {
        int ID; // identifies the database in the functions below
        bool ReadOnly;
    };
    virtual TDatabase OpenDatabase(std::string_view name, bool keepTablesOpen) = 0;
    virtual void CloseDatabase(int id) = 0;
    virtual std::vector<std::string> ListTableNames(int id) = 0;
    virtual bool TableExists(int id, const std::string& tableName) = 0;

    virtual void StartTransaction(int id, const std::vector<std::string>& tableNames) = 0;
    virtual void CommitTransaction(int id, bool forceFlush) = 0;
    virtual void RollbackTransaction(int id) = 0;
    // Discards the records that were read ahead. Call this after a statement or a rollback, which
    // may change any table.
    virtual void TablesChanged() = 0;
};

} // namespace kartei
