// What both sides know about the requests of a logged-in client. Each group of them is one table in
// a file of its own; RequestTable.cpp lists the groups.
//
//     const TKarteiRequestRule Rules[] = {
//         {REQUEST_TABLEEXISTS, NoRight, Repeatable, TableExists},
//         {REQUEST_BACKUP, drBackup, Once, Backup},
//         {REQUEST_ADDPASSWORD, NoRight, Repeatable, AddPassword, OnMainPort | InCallbacks},
//     };
//
// The name that logs and traces show comes with the code (support/RequestCodes.h).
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

// Whether the client may send it again when the connection was lost before the reply came: only
// what changes neither data, nor locks, nor a position on the server.
enum TKarteiRepeat : bool { Once, Repeatable };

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
    TKarteiRepeat Repeat;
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
    bool MayRepeat(std::uint16_t code) const; // on whichever port; false for an unknown one

private:
    std::map<std::uint16_t, const TKarteiRequestRule*> FRules[2];
};

// With all groups. It has no lock: whoever adds more does so before any connection is made.
TKarteiRequestTable& KnownRequests();

} // namespace kartei
