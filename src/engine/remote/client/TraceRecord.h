// An event of a client's connection to its server, reported while tracing is on.
#pragma once

#include "engine/support/Types.h"

namespace kartei {

enum TTraceEventType : std::uint8_t { teConnect, teReconnect, teDisconnect, teRequest, teReply };

#pragma pack(push, 1)
struct TKarteiTraceRecord {
    double DateTime = 0; // local time
    TTraceEventType EventType = teConnect;
    std::uint32_t ElapsedTime = 0; // milliseconds that the event took
    TKarteiFlag RemoteEncryption = {};
    std::uint8_t RemoteCompression = 0;
    TKarteiShortText<255> RemoteHost = {};
    TKarteiShortText<255> RemoteAddress = {};
    std::int32_t RemotePort = 0;
    TKarteiShortText<255> RemoteService = {};
    TKarteiShortText<255> RemoteUser = {};
    std::uint16_t RemoteRequestID = 0;
    TKarteiShortText<255> RemoteRequestName = {};
    std::int32_t RemoteRequestSize = 0; // bytes sent
    std::uint16_t RemoteReplyResultID = 0;
    TKarteiShortText<255> RemoteReplyResultName = {};
    std::int32_t RemoteReplySize = 0; // bytes, uncompressed
};
#pragma pack(pop)

static_assert(sizeof(TKarteiTraceRecord) == 1567);

} // namespace kartei
