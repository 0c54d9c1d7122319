// Requests that only these tests know, to see what becomes of requests of each kind.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/RawPeer.h"

#include <gmock/gmock.h>

namespace kartei {

constexpr TKarteiRequestCode TestCode(int number) {
    return static_cast<TKarteiRequestCode>(60000 + number);
}

inline constexpr TKarteiRequestCode
    Echo = TestCode(0), // bytes; may be repeated, also on the other port and in callbacks
    EchoInFilter = TestCode(1),
    Fail = TestCode(2),             // an engine error's code; 0 for another error, 1 for EAbort
    GetParams = TestCode(3),        // gives the session's
    OpenTable = TestCode(4),        // database name; gives the handles of database and cursor
    FreeCursor = TestCode(5),       // cursor
    Insert = TestCode(6),           // cursor, number
    CountRecords = TestCode(7),     // cursor; may be repeated
    StartTransaction = TestCode(8), // database
    Commit = TestCode(9),           // database
    CallBack = TestCode(10),        // type; gives the answer as a text
    WaitAtGate = TestCode(11);

inline TKarteiEvent AtGate, Gate;
std::string LastAnswer(); // to CallBack, also where no reply could be sent

// The handles of "Teiln", which is made where it is missing.
struct TRemoteTable {
    int Database = 0;
    int Cursor = 0;
    static auto Items(auto& self) { return ItemsOf(self.Database, self.Cursor); }
};

} // namespace kartei
