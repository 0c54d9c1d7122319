// Settings of TCP connections that differ between operating systems.
#pragma once

#include <QtGlobal>

#include <chrono>

// Makes the socket fail if the other end doesn't answer for that time, even if nothing is sent. By
// default, this takes between 20 seconds and two hours. If the system doesn't support it, the
// socket stays as it is.
void EnableKeepAlive(qintptr socket, std::chrono::seconds timeout = std::chrono::seconds(25));
