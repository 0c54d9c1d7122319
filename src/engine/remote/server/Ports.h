// A server has two ports with the same protocol: one for tables, one for administration.
#pragma once

#include <cstdint>

namespace kartei {

enum TKarteiPort : std::uint8_t { MainPort, AdminPort };

// Texts of a port's log entries.
struct TKarteiPortTexts {
    const char* Server;
    const char* Connection;
    const char* Reconnection;
    const char* Login;
    const char* InvalidLogin;
    const char* Logout;
};
inline constexpr TKarteiPortTexts PortTexts[] = {
    {"server", "Connection", "Re-connection", "Login", "Invalid login", "Logout"},
    {"admin server", "Admin connection", "Admin re-connection", "Admin login",
     "Invalid admin login", "Admin logout"},
};

} // namespace kartei
