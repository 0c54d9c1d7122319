// Requests that exist only in these tests, one for each way of handling requests.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/RawPeer.h"

#include <gmock/gmock.h>

namespace kartei {

constexpr TKarteiRequestCode TestCode(int number) {
    return static_cast<TKarteiRequestCode>(60000 + number);
}

inline constexpr TKarteiRequestCode
    Echo = TestCode(0), // returns bytes; can be repeated, on both ports and in callbacks
    EchoInFilter = TestCode(1),
    Fail = TestCode(2),       // throws an engine error with this code; 0: another error, 1: EAbort
    GetParams = TestCode(3),  // returns the parameters of the session
    OpenTable = TestCode(4),  // takes a database name; returns the handles of database and cursor
    FreeCursor = TestCode(5), // takes a cursor
    Insert = TestCode(6),     // takes a cursor and a number
    CountRecords = TestCode(7),     // takes a cursor; can be repeated
    StartTransaction = TestCode(8), // takes a database
    Commit = TestCode(9),           // takes a database
    CallBack = TestCode(10),        // takes a type; returns the client's answer as text
    WaitAtGate = TestCode(11);

inline TKarteiEvent AtGate, Gate;
std::string LastAnswer(); // the answer to CallBack, even if no reply could be sent

// The handles of the table "Teiln", which is created if it is missing.
struct TRemoteTable {
    int Database = 0;
    int Cursor = 0;
    static auto Items(auto& self) { return ItemsOf(self.Database, self.Cursor); }
};

} // namespace kartei
