#include "platform/network/Connections.h"

#include <winsock2.h>

#include <mstcpip.h>
#include <ws2tcpip.h>

#ifndef TCP_MAXRT
#define TCP_MAXRT 5
#endif

// Makes the system end a silent connection after `timeout`. Spreads the system's ten probes over
// the last 60 % of this time.
void EnableKeepAlive(qintptr socket, std::chrono::seconds timeout) {
    const auto handle = static_cast<SOCKET>(socket);
    const auto seconds = static_cast<DWORD>(timeout.count());
    tcp_keepalive times{
        .onoff = 1, .keepalivetime = 400 * seconds, .keepaliveinterval = 60 * seconds};
    DWORD size = 0;
    WSAIoctl(handle, SIO_KEEPALIVE_VALS, &times, sizeof times, nullptr, 0, &size, nullptr, nullptr);
    setsockopt(handle, IPPROTO_TCP, TCP_MAXRT, reinterpret_cast<const char*>(&seconds),
               sizeof seconds);
}
