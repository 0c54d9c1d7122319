#include "tables/admin/ServerCalls.h"

#include "engine/remote/client/Administration.h"
#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/protocol/ConfigData.h"
#include "engine/remote/protocol/SessionInfo.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "tables/engine/EngineValues.h"

namespace {

// --- Values on their way to the engine ---

const QDate DayZero(1899, 12, 30);

std::uint16_t ClampToWord(int value) {
    return static_cast<std::uint16_t>(std::clamp<int>(value, 0, UINT16_MAX));
}

template <class TTo, class TFrom, std::size_t Count>
std::array<TTo, Count> FlagsAs(const std::array<TFrom, Count>& flags) {
    std::array<TTo, Count> result;
    std::copy(flags.begin(), flags.end(), result.begin());
    return result;
}

int ToEngineValue(int number) {
    return number;
}

std::string ToEngineValue(const QString& text) {
    return ToAnsi(text);
}

kartei::TKarteiDateTime ToEngineValue(QDate date) {
    return static_cast<double>(DayZero.daysTo(date));
}

kartei::TKarteiDateTime ToEngineValue(QTime time) {
    return kartei::MSecsOfDayToDateTime(time.msecsSinceStartOfDay());
}

template <class TRight>
kartei::TKarteiRights ToEngineValue(const std::set<TRight>& rights) {
    kartei::TKarteiRights mask = 0;
    for (const TRight right : rights) mask |= kartei::RightsOf(right);
    return mask;
}

kartei::TKarteiConfigUser ToEngineValue(const TServerUser& user) {
    return {ToAnsi(user.Password), ToAnsi(user.Description), user.IsAdministrator,
            ClampToWord(user.MaxConnections)};
}

kartei::TKarteiConfigDatabase ToEngineValue(const TServerDatabase& database) {
    return {ToAnsi(database.Description), ToAnsi(database.ServerPath)};
}

// Adds 1 to days of the month and of the week, which the engine counts from 1.
kartei::TKarteiEventSettings ToEngineValue(const TServerEvent& event) {
    return {.Description = ToAnsi(event.Description),
            .RunType = static_cast<kartei::TEventRunType>(event.RunType),
            .StartDate = ToEngineValue(event.StartDate),
            .EndDate = ToEngineValue(event.EndDate),
            .StartTime = ToEngineValue(event.StartTime),
            .EndTime = ToEngineValue(event.EndTime),
            .Interval = ClampToWord(event.Interval),
            .Days = FlagsAs<kartei::TKarteiFlag>(event.Days),
            .DayOfMonth = static_cast<std::uint8_t>(event.DayOfMonth + 1),
            .DayOfWeek = static_cast<std::uint8_t>(event.DayOfWeek + 1),
            .Months = FlagsAs<kartei::TKarteiFlag>(event.Months)};
}

kartei::TKarteiServerSettings ToEngineValue(const TServerConfig& config) {
    return {.DenyLogins = config.DenyLogins,
            .MaxConnections = ClampToWord(config.MaxConnections),
            .Timeout = ClampToWord(config.ConnectTimeout),
            .DeadSessionInterval = ClampToWord(config.DeadSessionInterval),
            .DeadSessionExpires = ClampToWord(config.DeadSessionExpires),
            .MaxDeadSessions = ClampToWord(config.MaxDeadSessions),
            .TemporaryDirectory = ToAnsi(config.TempDirectory),
            .AuthorizedAddresses = ToAnsiList(config.AuthorizedAddresses),
            .BlockedAddresses = ToAnsiList(config.BlockedAddresses)};
}

// --- Results: each is converted from the engine's type ---

template <class TResult>
struct TFromEngine {
    static TResult Convert(TResult value) { return value; }
};

template <>
struct TFromEngine<QString> {
    static QString Convert(std::string text) { return FromAnsi(text); }
};

template <>
struct TFromEngine<QStringList> {
    static QStringList Convert(std::vector<std::string> texts) { return FromAnsiList(texts); }
};

template <>
struct TFromEngine<QDateTime> {
    static QDateTime Convert(kartei::TKarteiDateTime time) { return FromEngineTime(time); }
};

template <class TRight>
struct TFromEngine<std::set<TRight>> {
    static std::set<TRight> Convert(kartei::TKarteiRights mask) {
        const int last = std::is_same_v<TRight, kartei::TDatabaseRight> ? +kartei::drRestore
                                                                        : +kartei::prExecute;
        std::set<TRight> rights;
        for (int right = 0; right <= last; ++right) {
            if (kartei::HasRight(mask, right)) rights.insert(static_cast<TRight>(right));
        }
        return rights;
    }
};

template <>
struct TFromEngine<TServerUser> {
    static TServerUser Convert(kartei::TKarteiConfigUser user) {
        return {FromAnsi(user.Password), FromAnsi(user.Description), user.Administrator,
                user.MaxConnections};
    }
};

template <>
struct TFromEngine<TServerDatabase> {
    static TServerDatabase Convert(kartei::TKarteiConfigDatabase database) {
        return {FromAnsi(database.Description), FromAnsi(database.Path)};
    }
};

template <>
struct TFromEngine<TServerEvent> {
    static TServerEvent Convert(kartei::TKarteiConfigEvent event) {
        const kartei::TKarteiEventSettings& settings = event.Settings;
        return {.Description = FromAnsi(settings.Description),
                .RunType = static_cast<TEventRunType>(settings.RunType),
                .StartDate = FromEngineTime(settings.StartDate).date(),
                .EndDate = FromEngineTime(settings.EndDate).date(),
                .StartTime = FromEngineTime(settings.StartTime).time(),
                .EndTime = FromEngineTime(settings.EndTime).time(),
                .Interval = settings.Interval,
                .Days = FlagsAs<bool>(settings.Days),
                .DayOfMonth = static_cast<TEventDayOfMonth>(settings.DayOfMonth - 1),
                .DayOfWeek = static_cast<TEventDayOfWeek>(settings.DayOfWeek - 1),
                .Months = FlagsAs<bool>(settings.Months),
                .LastRun = event.LastRun == 0 ? QDateTime() : FromEngineTime(event.LastRun)};
    }
};

template <>
struct TFromEngine<TServerConfig> {
    static TServerConfig Convert(kartei::TKarteiServerSettings settings) {
        return {.DenyLogins = settings.DenyLogins,
                .MaxConnections = settings.MaxConnections,
                .ConnectTimeout = settings.Timeout,
                .DeadSessionInterval = settings.DeadSessionInterval,
                .DeadSessionExpires = settings.DeadSessionExpires,
                .MaxDeadSessions = settings.MaxDeadSessions,
                .TempDirectory = FromAnsi(settings.TemporaryDirectory),
                .AuthorizedAddresses = FromAnsiList(settings.AuthorizedAddresses),
                .BlockedAddresses = FromAnsiList(settings.BlockedAddresses)};
    }
};

template <>
struct TFromEngine<std::optional<TServerSessionInfo>> {
    static std::optional<TServerSessionInfo>
    Convert(std::optional<kartei::TKarteiSessionInfo> info) {
        if (!info) return std::nullopt;
        return TServerSessionInfo{.SessionID = info->SessionID,
                                  .CreatedOn = FromEngineTime(info->CreatedOn),
                                  .LastConnectedOn = FromEngineTime(info->LastConnectedOn),
                                  .UserName = FromAnsi(info->UserName),
                                  .UserAddress = FromAnsi(info->UserAddress),
                                  .Encrypted = info->IsEncrypted,
                                  .LastUserAddress = FromAnsi(info->LastAddress)};
    }
};

template <class TResult, class TEngineValue>
TEngineValue ParameterOf(TResult (*)(TEngineValue));

template <class TResult>
TResult Call(const auto& engineOrSession, kartei::TKarteiRequestCode code, const auto&... values) {
    const kartei::TKarteiAdministration administration(engineOrSession);
    if constexpr (std::is_void_v<TResult>) {
        administration.Call(code, ToEngineValue(values)...);
    } else {
        if (!administration.HasServer()) return TResult();
        const auto convert = TFromEngine<TResult>::Convert;
        return convert(
            administration.Ask<decltype(ParameterOf(convert))>(code, ToEngineValue(values)...));
    }
}

} // namespace

#define KARTEI_DEFINE(Server, Remote, Code, Result, Parameters, ...)                               \
    Result TKarteiServerCalls::Server Parameters {                                                 \
        return Call<Result>(ActiveEngine(), kartei::Code __VA_OPT__(, ) __VA_ARGS__);              \
    }                                                                                              \
    Result TKarteiRemoteCalls::Remote Parameters {                                                 \
        return Call<Result>(ActiveSession(), kartei::Code __VA_OPT__(, ) __VA_ARGS__);             \
    }
KARTEI_ADMIN_CALLS(KARTEI_DEFINE)

// --- Of the engine alone ---

void TKarteiServerCalls::StartAdminServer() {
    if (auto* server = ActiveEngine().Server()) server->StartAdminServer();
}

void TKarteiServerCalls::StopAdminServer() {
    if (auto* server = ActiveEngine().Server()) server->StopAdminServer();
}

// --- Of the session alone ---

QString TKarteiRemoteCalls::GetRemoteEngineVersion() {
    return FromAnsi(kartei::TKarteiAdministration(ActiveSession()).GetEngineVersion());
}

QString TKarteiRemoteCalls::GetRemoteServerName() {
    return Call<QString>(ActiveSession(), kartei::REQUEST_GETSERVERNAME);
}

QString TKarteiRemoteCalls::GetRemoteServerDescription() {
    return Call<QString>(ActiveSession(), kartei::REQUEST_GETSERVERDESC);
}

QDateTime TKarteiRemoteCalls::GetRemoteDateTime() {
    return Call<QDateTime>(ActiveSession(), kartei::REQUEST_GETDATETIME);
}

QString TKarteiRemoteCalls::GetRemoteMainAddress() {
    return Call<QString>(ActiveSession(), kartei::REQUEST_GETMAINADDRESS);
}

QString TKarteiRemoteCalls::GetRemoteAdminAddress() {
    return Call<QString>(ActiveSession(), kartei::REQUEST_GETADMINADDRESS);
}

int TKarteiRemoteCalls::GetRemoteMainPort() {
    return Call<int>(ActiveSession(), kartei::REQUEST_GETMAINPORT);
}

int TKarteiRemoteCalls::GetRemoteAdminPort() {
    return Call<int>(ActiveSession(), kartei::REQUEST_GETADMINPORT);
}

int TKarteiRemoteCalls::GetRemoteMainThreadCacheSize() {
    return Call<int>(ActiveSession(), kartei::REQUEST_GETMAINTHREADCACHESIZE);
}

int TKarteiRemoteCalls::GetRemoteAdminThreadCacheSize() {
    return Call<int>(ActiveSession(), kartei::REQUEST_GETADMINTHREADCACHESIZE);
}

void TKarteiRemoteCalls::RemoveAllRemoteMemoryTables() {
    if (auto* remote = ActiveSession().Remote()) remote->RemoveAllRemoteMemoryTables();
}
