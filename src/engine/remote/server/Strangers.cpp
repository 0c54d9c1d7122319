#include "engine/remote/server/Strangers.h"

#include "engine/remote/sockets/SocketWrapper.h"

namespace kartei {

using TClock = std::chrono::steady_clock;

void TKarteiStrangers::Add(const TSocket& socket, std::size_t maxCount) {
    const std::lock_guard lock(FSection);
    while (!FStrangers.empty() && FStrangers.size() >= maxCount) EndOldest();
    FStrangers.push_back({socket, TClock::now()});
}

void TKarteiStrangers::Remove(const TSocket& socket) {
    const std::lock_guard lock(FSection);
    std::erase_if(FStrangers, [&](const TStranger& one) { return one.Socket == socket; });
}

void TKarteiStrangers::EndOldConnections() {
    const std::lock_guard lock(FSection);
    while (!FStrangers.empty() && TClock::now() - FStrangers.front().Since >= Time) EndOldest();
}

// Shuts down the oldest connection without a login. Its thread notices this and cleans up.
void TKarteiStrangers::EndOldest() {
    FStrangers.front().Socket->Shutdown();
    FStrangers.pop_front();
}

} // namespace kartei
