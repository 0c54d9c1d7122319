#include "platform/network/Connections.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>

// If the connection is idle, the system sends three probes: after two, three and four fifths of
// `timeout`.
void EnableKeepAlive(qintptr socket, std::chrono::seconds timeout) {
    const int fifth = std::max(1, static_cast<int>(timeout.count()) / 5);
    const auto set = [socket](int level, int option, int value) {
        setsockopt(static_cast<int>(socket), level, option, &value, sizeof value);
    };
    set(IPPROTO_TCP, TCP_KEEPIDLE, 2 * fifth);
    set(IPPROTO_TCP, TCP_KEEPINTVL, fifth);
    set(IPPROTO_TCP, TCP_KEEPCNT, 3);
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
    set(IPPROTO_TCP, TCP_USER_TIMEOUT, 5000 * fifth);
}
