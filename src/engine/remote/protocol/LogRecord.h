// One entry of a server's log. Administrators get it in exactly this binary layout.
#pragma once

#include "engine/support/Types.h"

#include <cstdint>

namespace kartei {

enum TLogCategory : std::uint8_t { lcInformation, lcWarning, lcError };

enum TLogEventType : std::uint8_t {
    leNone,
    leServerStart,
    leServerStop,
    leConnect,
    leReconnect,
    leDisconnect,
    leLogin,
    leLogout,
    leDeadSession,
    leNoSession,
    leAddressBlock,
    leMaxConnect,
    leInvalidLogin,
    leLoginDenied,
    leConfiguration,
    leScheduledEvent,
    leEncryptionMismatch,
    leVersionMismatch
};

#pragma pack(push, 1)
struct TKarteiLogRecord {
    double DateTime = 0; // local time
    TLogCategory Category = lcInformation;
    TLogEventType EventType = leNone;
    TKarteiShortText<255> Text = {};
    std::int64_t ServerVersion = 0;
    std::int64_t ClientVersion = 0; // this and all below are 0 or empty if no client is involved
    TKarteiShortText<60> ClientAddress = {};
    TKarteiFlag ClientEncrypted = {};
    TKarteiShortText<30> ClientUser = {};
    std::uint16_t ClientRequest = 0;
    TKarteiShortText<30> ClientRequestName = {};
    std::int32_t ClientThread = 0; // server's thread for this connection
    std::int32_t ClientSession = 0;
};
#pragma pack(pop)

static_assert(sizeof(TKarteiLogRecord) == 416);
static_assert(offsetof(TKarteiLogRecord, ServerVersion) == 266);
static_assert(offsetof(TKarteiLogRecord, ClientEncrypted) == 343);
static_assert(offsetof(TKarteiLogRecord, ClientRequest) == 375);

} // namespace kartei
