// The requests that a server answers to a logged-in client. Each group of them is one table in a
// file of its own; RequestTable.cpp lists the groups.
//
//     const TKarteiRequestRule Rules[] = {
//         {REQUEST_TABLEEXISTS, NoRight, TableExists},
//         {REQUEST_BACKUP, drBackup, Backup},
//         {REQUEST_ADDPASSWORD, NoRight, AddPassword, OnMainPort | InCallbacks},
//     };
//
// The name that logs and traces show comes with the code (support/RequestCodes.h). What a client
// may send again after a lost reply stands in client/RepeatableRequests.cpp.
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
    InCallbacks = 4,      // also while the server waits for the answer to a callback
    InFilterCallbacks = 8 // the same, for that of a filter only
};

// With a second parameter, the first item of the request is the handle of that object.
using TKarteiRequestHandler =
    std::variant<void (*)(TKarteiRequest&), void (*)(TKarteiRequest&, TKarteiDatabaseManager&),
                 void (*)(TKarteiRequest&, TKarteiCursor&),
                 void (*)(TKarteiRequest&, TKarteiStatementManager&)>;

inline constexpr std::optional<TDatabaseRight> NoRight;

struct TKarteiRequestRule {
    TKarteiRequestCode Code;
    std::optional<TDatabaseRight> Right; // on the database of the handler's object
    TKarteiRequestHandler Handler;
    int Served = OnMainPort;
};
using TKarteiRequestRules = std::span<const TKarteiRequestRule>;

class TKarteiRequestTable {
public:
    // The rules must last. Raises std::logic_error for a code that a port serves already, and for a
    // right without an object.
    void Add(TKarteiRequestRules rules);

    const TKarteiRequestRule* Find(TKarteiPort port, std::uint16_t code) const; // or null

private:
    std::map<std::uint16_t, const TKarteiRequestRule*> FRules[2];
};

// With all groups. It has no lock: whoever adds more does so before any connection is made.
TKarteiRequestTable& KnownRequests();

} // namespace kartei
