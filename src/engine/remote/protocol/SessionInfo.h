// What administrators see of a client's session on the server.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/support/DateTime.h"

#include <string>

namespace kartei {

struct TKarteiSessionInfo {
    std::int32_t SessionID = 0;
    TKarteiDateTime CreatedOn = 0;
    TKarteiDateTime LastConnectedOn = 0; // when the connection began or ended
    std::string UserName;                // empty before the login
    std::string UserAddress;             // empty without a connection
    bool IsEncrypted = false;
    std::string LastAddress;

    static auto Items(auto& self) {
        return ItemsOf(self.SessionID, self.CreatedOn, self.LastConnectedOn, self.UserName,
                       self.UserAddress, self.IsEncrypted, self.LastAddress);
    }
};

} // namespace kartei
