/*
 * Builds a lookup table for each port from the rules of the request groups. The first call of
 * KnownRequests runs BuildRequestTable, and later calls return the same table. Find then maps a
 * port and a code to a rule. Contradictory rules throw while the table is built, not when a client
 * sends the code.
 */
#include "engine/remote/server/requests/RequestTable.h"

#include <stdexcept>

namespace kartei {

// The groups of requests, each in the source file of the same name.
TKarteiRequestRules SessionRequests();
TKarteiRequestRules DatabaseRequests();
TKarteiRequestRules CursorRequests();
TKarteiRequestRules RecordRequests();
TKarteiRequestRules BlobRequests();
TKarteiRequestRules TableRequests();
TKarteiRequestRules StatementRequests();
TKarteiRequestRules FileRequests();
TKarteiRequestRules AdminRequests(); // in AdminCalls.cpp
TKarteiRequestRules ProcedureRequests();

namespace {

TKarteiRequestTable BuildRequestTable() {
    TKarteiRequestTable table;
    table.Add(SessionRequests());
    table.Add(DatabaseRequests());
    table.Add(CursorRequests());
    table.Add(RecordRequests());
    table.Add(BlobRequests());
    table.Add(TableRequests());
    table.Add(StatementRequests());
    table.Add(FileRequests());
    table.Add(AdminRequests());
    table.Add(ProcedureRequests());
    return table;
}

} // namespace

TKarteiRequestTable& KnownRequests() {
    static TKarteiRequestTable table = BuildRequestTable();
    return table;
}

void TKarteiRequestTable::Add(TKarteiRequestRules rules) {
    for (const TKarteiRequestRule& rule : rules) {
        const std::string name = "Request " + std::to_string(rule.Code);
        if (rule.Right && std::holds_alternative<void (*)(TKarteiRequest&)>(rule.Handler))
            throw std::logic_error(name + " has no database for its right");
        for (const TKarteiPort port : {MainPort, AdminPort}) {
            // The shift binds before the &, so this tests the port's bit in Served, and emplace
            // runs only for a served port. One code may therefore have a different rule on each
            // port.
            if ((rule.Served & 1 << port) && !FRules[port].emplace(rule.Code, &rule).second)
                throw std::logic_error(name + " has two rules");
        }
    }
}

// Returns null if this port doesn't serve the code, even if the other port does.
const TKarteiRequestRule* TKarteiRequestTable::Find(TKarteiPort port, std::uint16_t code) const {
    const auto found = FRules[port].find(code);
    return found == FRules[port].end() ? nullptr : found->second;
}

} // namespace kartei
