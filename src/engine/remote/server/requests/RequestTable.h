// The requests that a server answers to a logged-in client. Each group is a table in a file of its
// own; RequestTable.cpp lists the groups.
//
//     const TKarteiRequestRule Rules[] = {
//         {REQUEST_TABLEEXISTS, NoRight, TableExists},
//         {REQUEST_BACKUP, drBackup, Backup},
//         {REQUEST_ADDPASSWORD, NoRight, AddPassword, OnMainPort | InCallbacks},
//     };
#pragma once

#include "engine/remote/server/Ports.h"
#include "engine/support/RequestCodes.h"
#include "engine/support/Rights.h"

#include <map>
#include <optional>
#include <span>
#include <variant>

namespace kartei {

class TKarteiCursor;
class TKarteiDatabaseManager;
class TKarteiRequest;
class TKarteiStatementManager;

enum TKarteiServed {
    OnMainPort = 1 << MainPort,
    OnAdminPort = 1 << AdminPort,
    InCallbacks = 4,      // also while a callback waits for its answer
    InFilterCallbacks = 8 // also while a filter callback waits for its answer
};

// If a handler has a second parameter, the request begins with the handle of that object.
using TKarteiRequestHandler =
    std::variant<void (*)(TKarteiRequest&), void (*)(TKarteiRequest&, TKarteiDatabaseManager&),
                 void (*)(TKarteiRequest&, TKarteiCursor&),
                 void (*)(TKarteiRequest&, TKarteiStatementManager&)>;

inline constexpr std::optional<TDatabaseRight> NoRight;

struct TKarteiRequestRule {
    TKarteiRequestCode Code;
    std::optional<TDatabaseRight> Right; // on the database of the second parameter
    TKarteiRequestHandler Handler;
    int Served = OnMainPort;
};
using TKarteiRequestRules = std::span<const TKarteiRequestRule>;

class TKarteiRequestTable {
public:
    // The rules must outlive this table. Throws std::logic_error if a port has two rules for a
    // code, or if a rule requires a right on a database but its handler gets no database.
    void Add(TKarteiRequestRules rules);

    const TKarteiRequestRule* Find(TKarteiPort port, std::uint16_t code) const;

private:
    std::map<std::uint16_t, const TKarteiRequestRule*> FRules[2];
};

// Returns the rules for all requests. Don't add rules while a client is connected.
TKarteiRequestTable& KnownRequests();

} // namespace kartei
