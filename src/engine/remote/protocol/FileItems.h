// Values that client and server exchange about files on the server. File names are 8-bit text.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/remote/protocol/Items.h"
#include "engine/session/DatabaseManager.h"

namespace kartei {

struct TKarteiTextFormatItems : TKarteiTextFormat {
    static auto Items(auto& self) {
        return ItemsOf(self.DateFormat, self.TimeFormat, self.DecSeparator, self.Headers);
    }
};

struct TKarteiBackupInfoItems : TKarteiBackupInfo {
    static auto Items(auto& self) { return ItemsOf(self.Description, self.DateTime, self.Tables); }
};

} // namespace kartei
