// The values that an administrator reads from and writes to a database server.
#pragma once

#include "engine/support/Rights.h"

#include <QDateTime>
#include <QStringList>

#include <array>
#include <set>

struct TServerUser {
    QString Password = {};
    QString Description = {};
    bool IsAdministrator = false;
    int MaxConnections = 100;

    bool operator==(const TServerUser&) const = default;
};

struct TServerDatabase {
    QString Description = {};
    QString ServerPath = {}; // the server returns it with "\" instead of "/"

    bool operator==(const TServerDatabase&) const = default;
};

using TDatabaseRights = std::set<kartei::TDatabaseRight>;
using TProcedureRights = std::set<kartei::TProcedureRight>;

enum TEventRunType : int { rtOnce, rtHourly, rtDaily, rtWeekly, rtMonthly, rtMinute };
using TEventDays = std::array<bool, 7>;    // Sunday first
using TEventMonths = std::array<bool, 12>; // January first

// clang-format off
enum TEventDayOfMonth : int {
    md1st, md2nd, md3rd, md4th, md5th, md6th, md7th, md8th, md9th, md10th,
    md11th, md12th, md13th, md14th, md15th, md16th, md17th, md18th, md19th, md20th,
    md21st, md22nd, md23rd, md24th, md25th, md26th, md27th, md28th, md29th, md30th, md31st,
    mdFirstDayOfWeek, mdSecondDayOfWeek, mdThirdDayOfWeek, mdFourthDayOfWeek, mdLastDayOfWeek
};
enum TEventDayOfWeek : int {
    wdSunday, wdMonday, wdTuesday, wdWednesday, wdThursday, wdFriday, wdSaturday
};
// clang-format on

struct TServerEvent {
    QString Description = {};
    TEventRunType RunType = rtOnce;
    QDate StartDate = {}; // the event runs between these days, on each day between these times
    QDate EndDate = {};
    QTime StartTime = {};
    QTime EndTime = {};
    int Interval = 0;                    // minutes, hours, days or weeks, depending on RunType
    TEventDays Days = {};                // only for rtWeekly
    TEventDayOfMonth DayOfMonth = md1st; // this and the next two only for rtMonthly
    TEventDayOfWeek DayOfWeek = wdSunday;
    TEventMonths Months = {};
    QDateTime LastRun = {}; // read-only; invalid until the event has completed

    bool operator==(const TServerEvent&) const = default;
};

// Times are in seconds.
struct TServerConfig {
    bool DenyLogins = false;
    int MaxConnections = 0;
    int ConnectTimeout = 0; // the server uses at least 60
    int DeadSessionInterval = 0;
    int DeadSessionExpires = 0;
    int MaxDeadSessions = 0;
    QString TempDirectory = {};
    QStringList AuthorizedAddresses = {};
    QStringList BlockedAddresses = {};

    bool operator==(const TServerConfig&) const = default;
};

struct TServerSessionInfo {
    int SessionID = 0;
    QDateTime CreatedOn = {};
    QDateTime LastConnectedOn = {};
    QString UserName = {};
    QString UserAddress = {}; // empty while the session is disconnected
    bool Encrypted = false;
    QString LastUserAddress = {};
};
