// A blocking TCP socket over IPv4.
//
// Only one thread at a time may use or close it, because the system reuses the number of a closed
// handle at once. Other threads may call Shutdown() and Connected() at any time.
#pragma once

#include "base/Errors.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

namespace kartei {

class EKarteiSocketException : public EError {
public:
    using EError::EError;
};

// Host has priority over Address, and Service over Port.
struct TKarteiEndpoint {
    std::string Host = {};
    std::string Address = {}; // numeric; if both are empty, a listener uses all addresses
    std::string Service = {};
    int Port = 0; // 0: a listener uses any free port

    bool operator==(const TKarteiEndpoint&) const = default;
};

class TKarteiSocketWrapper {
public:
    static constexpr std::uint32_t ConnectTimeout = 15000; // ms, like all times here

    TKarteiSocketWrapper() = default;
    ~TKarteiSocketWrapper() { Close(); }
    TKarteiSocketWrapper(const TKarteiSocketWrapper&) = delete;
    TKarteiSocketWrapper& operator=(const TKarteiSocketWrapper&) = delete;

    // If Open() or Listen() throws, the socket is closed.
    void Open(const TKarteiEndpoint& server, std::uint32_t timeout = ConnectTimeout);
    void Listen(const TKarteiEndpoint& local);
    // Waits for the next connection. Returns nullptr on failure or after Shutdown().
    std::shared_ptr<TKarteiSocketWrapper> AcceptClient();

    // Ends the connection, and wakes the thread that waits, reads, writes or accepts on it.
    void Shutdown();
    void Close();
    bool Connected() const { return FConnected; } // until Shutdown(), Close() or a failure

    // Return the number of bytes transferred, maybe fewer than `count`, or 0 if the connection has
    // ended. Throw on a failure.
    int SendBuffer(const void* buffer, int count);
    int ReceiveBuffer(void* buffer, int count);
    bool WaitForData(std::uint32_t timeout); // true also when the connection has ended

    int LocalPort() const;
    const std::string& RemoteAddress() const { return FRemoteAddress; } // of accepted sockets

private:
    void Create();
    void Adopt(int socket);
    int CheckTransferOrClose(std::ptrdiff_t result, const char* api);

    std::mutex FSocketSection; // so that Shutdown() can't use a handle that is being closed
    int FSocket = -1;
    std::atomic<bool> FConnected = false;
    std::string FRemoteAddress;
};

} // namespace kartei
