// A client's line to its server: whole messages out and in, with progress and trace. It knows
// nothing of sessions and logins. Its remote session owns it, and lets one thread at a time in.
#pragma once

#include "engine/remote/client/RemoteSettings.h"
#include "engine/remote/protocol/Transport.h"

namespace kartei {

class TKarteiSessionManager;

class TKarteiClientConnection {
public:
    // It goes by what these three say at each moment.
    TKarteiClientConnection(const TKarteiSessionManager& session,
                            const TKarteiRemoteSettings& settings,
                            const TKarteiRemoteEvents& events)
        : FSession(session), FSettings(settings), FEvents(events) {}

    // Messages are plain afterwards, until StartEncryption. A reconnect keeps key and version.
    void Open(TTraceEventType kind);
    void StartEncryption() { FCodec->Encrypted = FSettings.Encrypted; }
    void Close();
    bool Connected() const { return FConnected; }
    // Between requests: closes it if the server has, or has sent what nobody asked for.
    void CloseIfEnded();
    void AwaitEnd(std::uint32_t timeout) { FSocket.WaitForData(timeout); }
    void Cut() { FSocket.Shutdown(); } // for any thread

    TKarteiCodec& Codec() { return *FCodec; } // from the first Open on
    bool Quiet = false;                       // reports no progress, and doesn't ask about waiting

    // False and nothing mean that the connection is lost, and closed. They raise EAbort after
    // closing it when the wait is given up, or a progress handler raises.
    bool Send(std::uint16_t code, const TKarteiPacker& body);
    std::optional<TKarteiMessage> Receive(std::size_t maxSize);

private:
    TKarteiTransferEvent ProgressOf(const std::function<void(int, int)>& handler) const;
    void Trace(TKarteiTraceRecord record, std::uint32_t start) const;

    const TKarteiSessionManager& FSession;
    const TKarteiRemoteSettings& FSettings;
    const TKarteiRemoteEvents& FEvents;
    TKarteiSocketWrapper FSocket;
    std::optional<TKarteiCodec> FCodec;
    bool FConnected = false;
};

} // namespace kartei
