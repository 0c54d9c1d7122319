// The configuration of a server. Texts and paths are 8-bit. Items() lists the values for messages
// to and from administrators. ConfigFormat.cpp writes the configuration file.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/support/DateTime.h"
#include "engine/support/Rights.h"
#include "engine/support/Types.h"
#include "engine/support/text/LocaleText.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace kartei {

struct TKarteiServerSettings {
    bool DenyLogins = false;
    std::uint16_t MaxConnections = 5;         // client sessions that are connected at once
    std::uint16_t Timeout = 300;              // seconds for which a connection may be silent
    std::uint16_t DeadSessionInterval = 30;   // seconds between removals of dead sessions; 0: never
    std::uint16_t DeadSessionExpires = 43200; // seconds until a dead session is removed; 0: never
    std::uint16_t MaxDeadSessions = 64;
    std::string TemporaryDirectory = {};
    std::vector<std::string> AuthorizedAddresses = {}; // both lists have patterns with "*"
    std::vector<std::string> BlockedAddresses = {};

    bool operator==(const TKarteiServerSettings&) const = default;
    static auto Items(auto& self) {
        return ItemsOf(self.DenyLogins, self.MaxConnections, self.Timeout, self.DeadSessionInterval,
                       self.DeadSessionExpires, self.MaxDeadSessions, self.TemporaryDirectory,
                       self.AuthorizedAddresses, self.BlockedAddresses);
    }
};

struct TKarteiNameOrder {
    bool operator()(const std::string& a, const std::string& b) const {
        return CompareTextNoCase(a, b) < 0;
    }
};
template <class T>
using TKarteiByName = std::map<std::string, T, TKarteiNameOrder>;

struct TKarteiConfigUser {
    std::string Password = {};
    std::string Description = {};
    bool Administrator = false;
    std::uint16_t MaxConnections = 100;
    std::string FullName = {}; // only the default account has one

    bool operator==(const TKarteiConfigUser&) const = default;
    static auto Items(auto& self) {
        return ItemsOf(self.Password, self.Description, self.Administrator,
                       Since(UserConnectionsVersion, self.MaxConnections));
    }
};

// Rights by user name or pattern. Only the first entry that matches a user applies.
using TKarteiAuthorizedUsers = TKarteiByName<TKarteiRights>;

struct TKarteiConfigDatabase {
    std::string Description = {};
    std::string Path = {}; // as it was typed, but with "\" instead of "/"
    TKarteiAuthorizedUsers AuthorizedUsers = {};

    bool operator==(const TKarteiConfigDatabase&) const = default;
    static auto Items(auto& self) { return ItemsOf(self.Description, self.Path); }
};

struct TKarteiConfigProcedure {
    std::string Description = {};
    TKarteiAuthorizedUsers AuthorizedUsers = {};

    bool operator==(const TKarteiConfigProcedure&) const = default;
};

enum TEventRunType : std::uint8_t { rtOnce, rtHourly, rtDaily, rtWeekly, rtMonthly, rtMinute };
using TKarteiConfigDays = std::array<TKarteiFlag, 7>;    // Sunday first
using TKarteiConfigMonths = std::array<TKarteiFlag, 12>; // January first

struct TKarteiEventSettings {
    std::string Description = {};
    TEventRunType RunType = rtOnce;
    TKarteiDateTime StartDate = 0;
    TKarteiDateTime EndDate = 0;
    TKarteiDateTime StartTime = 0;
    TKarteiDateTime EndTime = 0;
    std::uint16_t Interval = 0; // in the unit of the run type
    TKarteiConfigDays Days = {};
    std::uint8_t DayOfMonth = 0; // 1 to 31; 32 to 35: first to fourth DayOfWeek; 36: the last
    std::uint8_t DayOfWeek = 0;  // 1 is Sunday
    TKarteiConfigMonths Months = {};

    bool operator==(const TKarteiEventSettings&) const = default;
    static auto Items(auto& self) {
        return ItemsOf(self.Description, self.RunType, self.StartDate, self.EndDate, self.StartTime,
                       self.EndTime, self.Interval, self.Days, self.DayOfMonth, self.DayOfWeek,
                       self.Months);
    }
};

struct TKarteiConfigEvent {
    TKarteiEventSettings Settings = {};
    TKarteiDateTime LastRun = 0; // start of the last completed run; 0 if there is none
    bool InProgress = false;     // neither this nor StartRun is stored in the file
    TKarteiDateTime StartRun = 0;

    bool operator==(const TKarteiConfigEvent&) const = default;
    static auto Items(auto& self) { return ItemsOf(self.Settings, self.LastRun); }
};

struct TKarteiConfigData {
    TKarteiServerSettings Server = {};
    TKarteiByName<TKarteiConfigUser> Users = {};
    TKarteiByName<TKarteiConfigDatabase> Databases = {};
    TKarteiByName<TKarteiConfigProcedure> Procedures = {};
    TKarteiByName<TKarteiConfigEvent> Events = {};

    bool operator==(const TKarteiConfigData&) const = default;
};

} // namespace kartei
