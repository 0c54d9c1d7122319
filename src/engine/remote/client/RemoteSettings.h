// The settings and events of a remote session. Texts are 8-bit.
#pragma once

#include "engine/remote/client/TraceRecord.h"

#include <functional>
#include <string>

namespace kartei {

struct TKarteiRemoteSettings {
    // These take effect with the next connection.
    std::string Host = {}; // has priority over Address
    std::string Address = "127.0.0.1";
    int Port = 12005;
    std::string Service = {}; // has priority over Port
    bool Encrypted = false;
    // Encrypts all logins. If empty, the engine's RemoteEncryptPassword is used.
    std::string EncryptPassword = {};
    std::string UserName = {};
    std::string Password = {};

    // These take effect at once.
    int Compression = 0; // up to 9
    int TimeOut = 300;   // seconds for which the server may be silent
    bool Tracing = false;
    bool Ping = false;     // keeps the server from closing an idle connection
    int PingInterval = 60; // seconds

    bool operator==(const TKarteiRemoteSettings&) const = default;
};

// The events are called in the thread that sends the request. OnTrace is also called in the timer
// thread that sends pings, where it must not change the session.
struct TKarteiRemoteEvents {
    // Called if a user name or password is missing or was refused. False cancels the login with
    // EAbort.
    std::function<bool(std::string& userName, std::string& password)> OnLogin = {};
    std::function<bool()> OnTimeout = {}; // returns whether to go on waiting
    // Asks whether to reconnect. `proceed` is true at first. If the handler declines, stopAsking
    // prevents further questions until the next Connect().
    std::function<void(bool& proceed, bool& stopAsking)> OnReconnect = {};
    std::function<void(int numBytes, int percentDone)> OnSend = {};
    std::function<void(int numBytes, int percentDone)> OnReceive = {};
    std::function<void(const TKarteiTraceRecord& record)> OnTrace = {};
};

} // namespace kartei
