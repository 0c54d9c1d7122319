// Settings of TCP connections that differ between operating systems.
#pragma once

#include <QtGlobal>

#include <chrono>

// Makes the socket fail if the other end doesn't answer within `timeout`, even if nothing is sent.
// Otherwise the system may need up to two hours for this. Not all systems support it.
void EnableKeepAlive(qintptr socket, std::chrono::seconds timeout = std::chrono::seconds(25));
