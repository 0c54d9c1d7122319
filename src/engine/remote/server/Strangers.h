// The connections of one port on which nobody has logged in yet.
//
// They don't count towards MaxConnections, but are limited in number and time. If there are too
// many, the oldest is ended.
#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <mutex>

namespace kartei {

class TKarteiSocketWrapper;

class TKarteiStrangers {
public:
    using TSocket = std::shared_ptr<TKarteiSocketWrapper>;

    // The time allowed for the login. The user may have to type his password.
    std::chrono::milliseconds Time = std::chrono::minutes(1);

    void Add(const TSocket& socket, std::size_t maxCount);
    void Remove(const TSocket& socket); // after a login, or if the connection has ended
    void EndOldConnections();           // older than Time

private:
    struct TStranger {
        TSocket Socket;
        std::chrono::steady_clock::time_point Since;
    };

    void EndOldest();

    std::mutex FSection;
    std::deque<TStranger> FStrangers; // the oldest first
};

} // namespace kartei
