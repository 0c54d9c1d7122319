// One blocking TCP socket over IPv4.
//
// One thread at a time uses it, and only that one closes it: the system gives a closed handle's
// number out again at once. All others may call Shutdown and Connected, at any time.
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

// A host name goes before the address, and a service name before the port.
struct TKarteiEndpoint {
    std::string Host = {};
    std::string Address = {}; // dotted; a listener without both listens on all addresses
    std::string Service = {};
    int Port = 0; // a listener with 0 takes any that is free

    bool operator==(const TKarteiEndpoint&) const = default;
};

class TKarteiSocketWrapper {
public:
    static constexpr std::uint32_t ConnectTimeout = 15000; // milliseconds, as all times here

    TKarteiSocketWrapper() = default;
    ~TKarteiSocketWrapper() { Close(); }
    TKarteiSocketWrapper(const TKarteiSocketWrapper&) = delete;
    TKarteiSocketWrapper& operator=(const TKarteiSocketWrapper&) = delete;

    // What raises leaves the socket closed.
    void Open(const TKarteiEndpoint& server, std::uint32_t timeout = ConnectTimeout);
    void Listen(const TKarteiEndpoint& local);
    // Waits for the next connection to a listener. Null when that failed, or after Shutdown.
    std::shared_ptr<TKarteiSocketWrapper> AcceptClient();

    // Ends the connection, and wakes the thread that waits, reads, writes or accepts on it.
    void Shutdown();
    void Close();
    bool Connected() const { return FConnected; } // until either of them, or a failure

    // The bytes moved, which may be fewer; 0 when the connection has ended. A failure raises.
    int SendBuffer(const void* buffer, int count);
    int ReceiveBuffer(void* buffer, int count);
    bool WaitForData(std::uint32_t timeout); // true also when the connection has ended

    int LocalPort() const;
    const std::string& RemoteAddress() const { return FRemoteAddress; } // of an accepted one

private:
    void Create();
    void Adopt(int socket);
    int Moved(std::ptrdiff_t result, const char* api);

    std::mutex FSocketSection; // keeps Shutdown from a handle that is being closed
    int FSocket = -1;
    std::atomic<bool> FConnected = false;
    std::string FRemoteAddress;
};

} // namespace kartei
