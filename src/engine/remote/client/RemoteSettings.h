// Where a remote session finds its server, how it talks to it, and whom it asks. Texts are 8-bit.
#pragma once

#include "engine/remote/client/TraceRecord.h"

#include <functional>
#include <string>

namespace kartei {

struct TKarteiRemoteSettings {
    // These hold from the next connect on.
    std::string Host = {}; // goes before the address
    std::string Address = "127.0.0.1";
    int Port = 12005;
    std::string Service = {}; // goes before the port
    bool Encrypted = false;
    std::string EncryptPassword = {}; // the engine's where it is empty; a login always needs it
    std::string UserName = {};
    std::string Password = {};

    // These hold at once.
    int Compression = 0; // up to 9
    int TimeOut = 300;   // seconds for which the server may be silent
    bool Tracing = false;
    bool Ping = false;     // keeps an idle connection, which the server would close
    int PingInterval = 60; // seconds

    bool operator==(const TKarteiRemoteSettings&) const = default;
};

// They run on the thread that makes the request; OnTrace also on the one that pings, where it must
// not change the session.
struct TKarteiRemoteEvents {
    // While name or password is missing or was refused. False gives up, without a word.
    std::function<bool(std::string& userName, std::string& password)> OnLogin = {};
    std::function<bool()> OnTimeout = {}; // whether to go on waiting
    // proceed is true at first. With stopAsking a refusal holds until the next connect.
    std::function<void(bool& proceed, bool& stopAsking)> OnReconnect = {};
    std::function<void(int numBytes, int percentDone)> OnSend = {};
    std::function<void(int numBytes, int percentDone)> OnReceive = {};
    std::function<void(const TKarteiTraceRecord& record)> OnTrace = {};
};

} // namespace kartei
