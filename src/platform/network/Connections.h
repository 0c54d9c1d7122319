// What systems leave to programs about TCP connections.
#pragma once

#include <QtGlobal>

#include <chrono>

// Makes the socket fail after that time when nobody answers at the other end any more, also while
// nothing is sent. Else systems take from 20 seconds to two hours for it. Where the system can't do
// it the socket stays as it is.
void NoticeDeadConnection(qintptr socket, std::chrono::seconds after = std::chrono::seconds(25));
