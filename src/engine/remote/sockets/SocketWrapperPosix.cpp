/*
 * Implements the blocking TCP socket with POSIX calls. Open() and Listen() resolve the endpoint,
 * create a new handle and set FConnected only after the last step; until then, a scope guard
 * closes the handle if a step throws. Transfers repeat calls that a signal has interrupted, and
 * close the socket before they report a failure. FSocketSection is held only to set, shut down or
 * close the handle, not during blocking calls, so that Shutdown() can get in from another thread
 * and wake them.
 */
#include "engine/remote/sockets/SocketWrapper.h"

#include "engine/support/ScopeGuard.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/threads/TickCount.h"

#include <arpa/inet.h>
#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <system_error>
#include <unistd.h>

namespace kartei {

namespace {

// On every system, logs and messages show the error numbers of Windows.
const struct {
    int Error;
    int Number;
} SocketErrors[] = {
    {EINTR, 10004},        {EBADF, 10009},       {EACCES, 10013},       {EINVAL, 10022},
    {EMFILE, 10024},       {ENOTSOCK, 10038},    {EADDRINUSE, 10048},   {EADDRNOTAVAIL, 10049},
    {ENETDOWN, 10050},     {ENETUNREACH, 10051}, {ECONNABORTED, 10053}, {ECONNRESET, 10054},
    {EPIPE, 10054},        {ENOBUFS, 10055},     {ENOTCONN, 10057},     {ETIMEDOUT, 10060},
    {ECONNREFUSED, 10061}, {EHOSTDOWN, 10064},   {EHOSTUNREACH, 10065},
};
const int HostNotFound = 11001;

[[noreturn]] void RaiseSocketError(const std::string& text, int number, const char* api) {
    SetSocketErrorNumber(number);
    throw EKarteiSocketException("Socket error: " + text + " (" + std::to_string(number) +
                                 "), on API '" + api + "'");
}

// Takes an errno value. The text is the system's own, but the number comes from the table:
// ECONNREFUSED is shown as 10061. An error without an entry keeps its own number.
[[noreturn]] void RaiseSocketError(int error, const char* api) {
    int number = error;
    for (const auto& entry : SocketErrors) {
        if (entry.Error == error) number = entry.Number;
    }
    RaiseSocketError(std::system_category().message(error), number, api);
}

// Repeats a system call while signals interrupt it. The call must report a failure by a negative
// result and errno.
template <class TCall>
auto Uninterrupted(TCall call) {
    for (;;) {
        const auto result = call();
        if (result >= 0 || errno != EINTR) return result;
    }
}

// Either `name` or `service` may be null, but not both. If several addresses are found, the first
// is used.
std::optional<sockaddr_in> Lookup(const char* name, const char* service) {
    addrinfo wanted = {};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(name, service, &wanted, &found) != 0) return std::nullopt;
    sockaddr_in address;
    std::memcpy(&address, found->ai_addr, sizeof address);
    freeaddrinfo(found);
    return address;
}

// Throws if the host is unknown. Otherwise, a client would connect to 0.0.0.0, its own computer.
sockaddr_in Resolve(const TKarteiEndpoint& endpoint, const char* api) {
    // With neither Host nor Address, this stays 0.0.0.0. Listen() thereby uses all addresses;
    // Open() refuses the case before it resolves anything.
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    if (!endpoint.Host.empty()) {
        const auto host = Lookup(endpoint.Host.c_str(), nullptr);
        if (!host) RaiseSocketError("No such host is known", HostNotFound, api);
        address.sin_addr = host->sin_addr;
    } else if (!endpoint.Address.empty()) {
        if (!inet_aton(endpoint.Address.c_str(), &address.sin_addr))
            RaiseSocketError(EADDRNOTAVAIL, api);
    }
    if (!endpoint.Service.empty()) {
        const auto service = Lookup(nullptr, endpoint.Service.c_str());
        address.sin_port = service ? service->sin_port : 0;
    } else {
        // Without this check, the cast would silently choose another port: 70000 would become
        // 70000 - 65536 = 4464.
        if (endpoint.Port < 0 || endpoint.Port > UINT16_MAX) RaiseSocketError(EINVAL, api);
        address.sin_port = htons(static_cast<std::uint16_t>(endpoint.Port));
    }
    return address;
}

sockaddr* ToSockaddr(sockaddr_in& address) {
    return reinterpret_cast<sockaddr*>(&address);
}

void SetOption(int socket, int level, int option, int value) {
    setsockopt(socket, level, option, &value, sizeof value);
}

void SwitchOn(int socket, int level, int option) {
    SetOption(socket, level, option, 1);
}

// Makes the system disconnect clients that haven't answered for two minutes.
void EnableKeepAlive(int socket) {
    SwitchOn(socket, SOL_SOCKET, SO_KEEPALIVE);
    // 60 s of silence plus 6 probes at intervals of 10 s make 120 s.
    SetOption(socket, IPPROTO_TCP, TCP_KEEPIDLE, 60);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPINTVL, 10);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPCNT, 6);
}

// Returns false on a timeout or if poll() fails. After a signal, only the remaining time is
// waited: with a timeout of 15000 ms of which 4000 have passed, poll() gets 11000. `passed` is
// limited to `timeout`, because the unsigned subtraction would wrap around otherwise. The result
// is limited to INT_MAX, because a negative number makes poll() wait without end.
bool WaitFor(int socket, short events, std::uint32_t timeout) {
    const std::uint32_t start = SysTickCount();
    pollfd wanted = {socket, events, 0};
    return Uninterrupted([&] {
               const auto passed = std::min(timeout, TickDifference(start, SysTickCount()));
               return poll(&wanted, 1, std::min<std::uint32_t>(timeout - passed, INT_MAX));
           }) > 0;
}

} // namespace

void TKarteiSocketWrapper::Create() {
    // A socket that was only shut down isn't connected any more, but still owns its handle.
    Close();
    const int handle = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (handle < 0) throw EKarteiSocketException("Cannot create new socket");
    Adopt(handle);
}

// Turns off the delay of small packets (TCP_NODELAY), so that a message after a ping or callback
// doesn't wait for the peer's acknowledgement.
void TKarteiSocketWrapper::Adopt(int socket) {
    SwitchOn(socket, IPPROTO_TCP, TCP_NODELAY);
    const std::lock_guard lock(FSocketSection);
    FSocket = socket;
}

void TKarteiSocketWrapper::Open(const TKarteiEndpoint& server, std::uint32_t timeout) {
    if (FConnected) throw EKarteiSocketException("Socket already open");
    if (server.Host.empty() && server.Address.empty())
        throw EKarteiSocketException("No socket address specified");
    sockaddr_in address = Resolve(server, "connect");
    Create();
    TKarteiScopeGuard close([this] { Close(); });

    // Connects in non-blocking mode, because a blocking connect() would ignore `timeout`. The old
    // flags are restored afterwards, since transfers rely on a blocking handle.
    const int flags = fcntl(FSocket, F_GETFL);
    fcntl(FSocket, F_SETFL, flags | O_NONBLOCK);
    if (connect(FSocket, ToSockaddr(address), sizeof address) != 0 && errno != EINPROGRESS)
        RaiseSocketError(errno, "connect");
    fcntl(FSocket, F_SETFL, flags);
    if (!WaitFor(FSocket, POLLOUT, timeout)) RaiseSocketError(ETIMEDOUT, "connect");
    // poll() also returns when the connection was refused, so the outcome must be read from
    // SO_ERROR. 0 means connected.
    int error = 0;
    socklen_t size = sizeof error;
    if (getsockopt(FSocket, SOL_SOCKET, SO_ERROR, &error, &size) != 0)
        RaiseSocketError(errno, "getsockopt");
    if (error) RaiseSocketError(error, "connect");

    close.Dismiss();
    FConnected = true;
}

void TKarteiSocketWrapper::Listen(const TKarteiEndpoint& local) {
    if (FConnected) throw EKarteiSocketException("Cannot listen on an open socket");
    sockaddr_in address = Resolve(local, "bind");
    Create();
    TKarteiScopeGuard close([this] { Close(); });

    SwitchOn(FSocket, SOL_SOCKET, SO_REUSEADDR); // so that the port can be used again at once
    if (bind(FSocket, ToSockaddr(address), sizeof address) != 0) RaiseSocketError(errno, "bind");
    // Uses the longest queue: after a restart of the server, all clients connect at once, and would
    // wait for seconds if it were full.
    if (listen(FSocket, SOMAXCONN) != 0) RaiseSocketError(errno, "listen");

    close.Dismiss();
    FConnected = true;
}

std::shared_ptr<TKarteiSocketWrapper> TKarteiSocketWrapper::AcceptClient() {
    auto client = std::make_shared<TKarteiSocketWrapper>();
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    const int handle =
        Uninterrupted([&] { return accept4(FSocket, ToSockaddr(address), &size, SOCK_CLOEXEC); });
    if (handle < 0) return nullptr;
    client->Adopt(handle);
    EnableKeepAlive(handle);
    char text[INET_ADDRSTRLEN] = {};
    client->FRemoteAddress = inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
    client->FConnected = true;
    return client;
}

// Leaves the handle open, because another thread may still be using its number. The thread that
// uses the socket frees it with Close().
void TKarteiSocketWrapper::Shutdown() {
    const std::lock_guard lock(FSocketSection);
    FConnected = false;
    if (FSocket >= 0) shutdown(FSocket, SHUT_RDWR);
}

void TKarteiSocketWrapper::Close() {
    const std::lock_guard lock(FSocketSection);
    FConnected = false;
    if (FSocket >= 0) close(std::exchange(FSocket, -1));
}

int TKarteiSocketWrapper::SendBuffer(const void* buffer, int count) {
    if (!FConnected) return 0;
    // Without MSG_NOSIGNAL, sending on a broken connection would raise SIGPIPE, which ends the
    // process by default. With it, send() fails with EPIPE, shown as 10054.
    return CheckTransferOrClose(
        Uninterrupted([&] { return send(FSocket, buffer, count, MSG_NOSIGNAL); }), "send");
}

int TKarteiSocketWrapper::ReceiveBuffer(void* buffer, int count) {
    if (!FConnected) return 0;
    return CheckTransferOrClose(Uninterrupted([&] { return recv(FSocket, buffer, count, 0); }),
                                "recv");
}

int TKarteiSocketWrapper::CheckTransferOrClose(std::ptrdiff_t result, const char* api) {
    if (result >= 0) return static_cast<int>(result);
    // Saved first, because Close() may overwrite errno.
    const int error = errno;
    Close();
    RaiseSocketError(error, api);
}

bool TKarteiSocketWrapper::WaitForData(std::uint32_t timeout) {
    return !FConnected || WaitFor(FSocket, POLLIN, timeout);
}

// Tells which port the system has chosen if the endpoint had port 0. Returns -1 if the socket has
// no handle.
int TKarteiSocketWrapper::LocalPort() const {
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    return getsockname(FSocket, ToSockaddr(address), &size) == 0 ? ntohs(address.sin_port) : -1;
}

} // namespace kartei
