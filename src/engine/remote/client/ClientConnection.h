// A client's connection to its server: sends and receives whole messages, and reports progress and
// traces. Only one thread at a time may use it.
#pragma once

#include "engine/remote/client/RemoteSettings.h"
#include "engine/remote/protocol/Transport.h"

namespace kartei {

class TKarteiSessionManager;

class TKarteiClientConnection {
public:
    // Keeps references to all three arguments, so that changes take effect at once.
    TKarteiClientConnection(const TKarteiSessionManager& session,
                            const TKarteiRemoteSettings& settings,
                            const TKarteiRemoteEvents& events)
        : FSession(session), FSettings(settings), FEvents(events) {}

    // Messages aren't encrypted until StartEncryption(). If `kind` is teReconnect, keeps the
    // encryption key and the server's version.
    void Open(TTraceEventType kind);
    void StartEncryption() { FCodec->Encrypted = FSettings.Encrypted; }
    void Close();
    bool Connected() const { return FConnected; }
    // Call this between requests. Closes the connection if the server has closed it or sent
    // unexpected data.
    void CloseIfEnded();
    void AwaitEnd(std::uint32_t timeout) { FSocket.WaitForData(timeout); }
    void Cut() { FSocket.Shutdown(); } // may be called by any thread

    TKarteiCodec& Codec() { return *FCodec; } // valid after the first Open()
    bool Quiet = false; // no progress events; a timeout ends the wait without asking

    // Return false or std::nullopt if the connection is lost. Throw EAbort if a timeout ends the
    // wait or a progress handler throws. The connection is then closed.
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
