// The connections of one port on which nobody has logged in yet.
//
// They take no user's seat. There are few of them, and each has only a short time. When one more
// comes the oldest one goes, so that strangers can't keep users from logging in.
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

    // Somebody may have to type a password.
    std::chrono::milliseconds Time = std::chrono::minutes(1);

    void Add(const TSocket& socket, std::size_t maxCount);
    void Remove(const TSocket& socket); // a user has logged in, or it has ended
    void EndOldConnections();           // whose time is over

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
