#include "engine/remote/server/config/ServerConfiguration.h"

#include "base/Text.h"
#include "engine/files/SysFiles.h"
#include "engine/remote/server/config/ConfigFormat.h"
#include "engine/session/EngineManager.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

using TNames = TKarteiServerConfiguration::TNames;
using TName = TKarteiServerConfiguration::TName;

template <class TMap>
auto* Find(TMap& map, TName name) {
    const auto found = map.find(name);
    return found == map.end() ? nullptr : &found->second;
}

bool AddAuthorizedUser(auto& owners, TName owner, TName userPattern, TKarteiRights rights) {
    auto* found = Find(owners, owner);
    return found && found->AuthorizedUsers.emplace(userPattern, rights).second;
}

bool ModifyAuthorizedUser(auto& owners, TName owner, TName userPattern, TKarteiRights rights) {
    auto* found = Find(owners, owner);
    if (!found || !found->AuthorizedUsers.contains(userPattern)) return false;
    found->AuthorizedUsers[userPattern] = rights;
    return true;
}

bool RemoveAuthorizedUser(auto& owners, TName owner, TName userPattern) {
    auto* found = Find(owners, owner);
    return found && found->AuthorizedUsers.erase(userPattern) > 0;
}

bool MatchesAny(const std::string& text, const std::vector<std::string>& patterns) {
    return std::any_of(patterns.begin(), patterns.end(),
                       [&](const std::string& pattern) { return WildcardMatch(text, pattern); });
}

// Returns ServerConfigPassword or, if it is empty, RemoteEncryptPassword. If the two passwords
// differ only in letter case, returns RemoteEncryptPassword, which existing files use.
std::string ConfigPassword(const TKarteiEngineSettings& settings) {
    const std::string& own = settings.ServerConfigPassword;
    const std::string& common = settings.RemoteEncryptPassword;
    return own.empty() || CompareTextNoCase(own, common) == 0 ? common : own;
}

std::string ConfigFileName(const TKarteiEngineSettings& settings) {
    const std::string& name = settings.ServerConfigFileName;
    return name.empty() ? TKarteiEngineSettings().ServerConfigFileName : name;
}

} // namespace

template <class TChange>
bool TKarteiServerConfiguration::ChangeAndSave(TChange change) {
    {
        const std::lock_guard lock(FSection);
        if (!change()) return false;
        FIsDirty = true;
    }
    WriteToFile();
    return true;
}

template <class TMap, class TModify>
bool TKarteiServerConfiguration::ModifyAndSave(TMap& map, TName name, TModify modify) {
    return ChangeAndSave([&] {
        auto* found = Find(map, name);
        if (found) modify(*found);
        return found != nullptr;
    });
}

template <class TMap>
auto TKarteiServerConfiguration::FindCopy(const TMap& map, TName name) const {
    const std::lock_guard lock(FSection);
    const auto* found = Find(map, name);
    return found ? std::optional(*found) : std::nullopt;
}

template <class TMap>
TNames TKarteiServerConfiguration::List(const TMap& map) const {
    const std::lock_guard lock(FSection);
    TNames names;
    for (const auto& entry : map) names.push_back(entry.first);
    return names;
}

// The file

TKarteiServerConfiguration::TKarteiServerConfiguration(const TKarteiEngineManager& engine,
                                                       TOnError onError)
    : FEngine(engine),
      FOnError(std::move(onError)),
      FPassword(ConfigPassword(engine)),
      FFile(ConfigFileName(engine)) {}

// Reports errors after unlocking, because the handler that logs them may read the configuration.
void TKarteiServerConfiguration::ReadFromFile() {
    std::unique_lock lock(FSection);
    SetDefault();
    FIsDirty = false;
    try {
        if (auto bytes = FFile.Read())
            FData = DecodeConfiguration(std::move(*bytes), FEngine, FPassword);
    } catch (const std::exception&) {
        FFile.MarkUnreadable();
        lock.unlock();
        FOnError("Configuration file corrupted or invalid, server starting using default settings");
    }
}

void TKarteiServerConfiguration::WriteToFile() {
    std::unique_lock lock(FSection);
    if (!FIsDirty) return;
    try {
        FFile.Write(EncodeConfiguration(FData, FEngine, FPassword));
        FIsDirty = false;
    } catch (const std::exception& error) {
        lock.unlock();
        FOnError("Server could not save configuration file to disk - " + Utf8ToAnsi(error.what()));
    }
}

void TKarteiServerConfiguration::SetDefault() {
    FData = {{.TemporaryDirectory = Utf8ToAnsi(SysTempDir()), .AuthorizedAddresses = {"*"}}};
    if (FEngine.ServerDefaultAdminPassword.empty()) return;
    FData.Users["Admin"] = {.Password = FEngine.ServerDefaultAdminPassword,
                            .Description = "Default Administrator - For security reasons please "
                                           "remove after establishing existing users and "
                                           "administrators",
                            .Administrator = true,
                            .FullName = "Server Administrator"};
}

void TKarteiServerConfiguration::CheckTemporaryDirectory() {
    const std::lock_guard lock(FSection);
    std::string& directory = FData.Server.TemporaryDirectory;
    if (!EnsureDirectory(directory)) directory = Utf8ToAnsi(SysTempDir());
}

TKarteiServerSettings TKarteiServerConfiguration::GetServer() const {
    const std::lock_guard lock(FSection);
    return FData.Server;
}

void TKarteiServerConfiguration::ModifyServer(TKarteiServerSettings settings) {
    ChangeAndSave([&] {
        FData.Server = std::move(settings);
        return true;
    });
}

std::uint16_t TKarteiServerConfiguration::Timeout() const {
    const std::lock_guard lock(FSection);
    return FData.Server.Timeout;
}

// Connections and logins

bool TKarteiServerConfiguration::CheckIPAddress(TName address) const {
    const std::lock_guard lock(FSection);
    return MatchesAny(address, FData.Server.AuthorizedAddresses) &&
           !MatchesAny(address, FData.Server.BlockedAddresses);
}

bool TKarteiServerConfiguration::LoginUser(TName user, const std::string& password) const {
    const auto found = GetUser(user);
    return found && found->Password == password;
}

bool TKarteiServerConfiguration::CheckForAdministrator(TName user) const {
    const auto found = GetUser(user);
    return found && found->Administrator;
}

bool TKarteiServerConfiguration::CheckUserMaxConnections(TName user) {
    const std::lock_guard lock(FSection);
    const TKarteiConfigUser* found = Find(FData.Users, user);
    if (!found || FConnections[user] >= found->MaxConnections) return false;
    ++FConnections[user];
    return true;
}

void TKarteiServerConfiguration::DisconnectUser(TName user) {
    const std::lock_guard lock(FSection);
    if (--FConnections[user] <= 0) FConnections.erase(user);
}

// Rights

TKarteiRights TKarteiServerConfiguration::Authorize(TName user,
                                                    const TKarteiAuthorizedUsers& entries) const {
    if (CheckForAdministrator(user)) return AdminRights;
    for (const auto& [pattern, rights] : entries) {
        if (WildcardMatch(user, pattern)) return rights;
    }
    return 0;
}

TKarteiRights TKarteiServerConfiguration::GetDatabaseRights(TName user, TName database) const {
    const std::lock_guard lock(FSection);
    const TKarteiConfigDatabase* found = Find(FData.Databases, database);
    return found ? Authorize(user, found->AuthorizedUsers) : Authorize(user, {});
}

std::optional<std::string> TKarteiServerConfiguration::CheckForDatabase(TName user,
                                                                        TName database) const {
    const auto found = GetDatabase(database);
    if (!found || !HasRight(Authorize(user, found->AuthorizedUsers), drRead)) return std::nullopt;
    return FullDirectoryPath(found->Path);
}

bool TKarteiServerConfiguration::CheckForProcedure(TName user, TName procedure) const {
    const auto found = GetProcedure(procedure);
    return found && HasRight(Authorize(user, found->AuthorizedUsers), prExecute);
}

TNames TKarteiServerConfiguration::GetDatabaseList(TName user) const {
    TNames names = GetAllDatabaseList();
    std::erase_if(names,
                  [&](TName name) { return !HasRight(GetDatabaseRights(user, name), drRead); });
    return names;
}

TNames TKarteiServerConfiguration::GetProcedureList(TName user) const {
    TNames names = GetAllProcedureList();
    std::erase_if(names, [&](TName name) { return !CheckForProcedure(user, name); });
    return names;
}

// Users

TNames TKarteiServerConfiguration::GetUserList() const {
    return List(FData.Users);
}

std::optional<TKarteiConfigUser> TKarteiServerConfiguration::GetUser(TName name) const {
    return FindCopy(FData.Users, name);
}

bool TKarteiServerConfiguration::AddUser(TName name, const TKarteiConfigUser& user) {
    return ChangeAndSave([&] { return FData.Users.emplace(name, user).second; });
}

bool TKarteiServerConfiguration::ModifyUser(TName name, const TKarteiConfigUser& user) {
    return ModifyAndSave(FData.Users, name, [&](TKarteiConfigUser& stored) {
        const std::string fullName = stored.FullName;
        stored = user;
        stored.FullName = fullName;
    });
}

bool TKarteiServerConfiguration::ModifyUserPassword(TName name, const std::string& password) {
    return ModifyAndSave(FData.Users, name, [&](auto& user) { user.Password = password; });
}

bool TKarteiServerConfiguration::DeleteUser(TName name) {
    return ChangeAndSave([&] { return FData.Users.erase(name) > 0; });
}

// Databases

TNames TKarteiServerConfiguration::GetAllDatabaseList() const {
    return List(FData.Databases);
}

std::optional<TKarteiConfigDatabase> TKarteiServerConfiguration::GetDatabase(TName name) const {
    return FindCopy(FData.Databases, name);
}

auto TKarteiServerConfiguration::AddOrChangeDatabase(TName name, bool isNew,
                                                     const std::string& description,
                                                     std::string path) -> TOutcome {
    std::replace(path.begin(), path.end(), '/', '\\');
    TOutcome outcome = TOutcome::Done;
    ChangeAndSave([&] {
        if (FData.Databases.contains(name) == isNew)
            outcome = TOutcome::NameError;
        else if (!path.empty() && !EnsureDirectory(path))
            outcome = TOutcome::DirectoryError;
        if (outcome != TOutcome::Done) return false;
        FData.Databases[name].Description = description;
        FData.Databases[name].Path = path;
        return true;
    });
    return outcome;
}

auto TKarteiServerConfiguration::AddDatabase(TName name, const std::string& description,
                                             const std::string& path) -> TOutcome {
    return AddOrChangeDatabase(name, true, description, path);
}

auto TKarteiServerConfiguration::ModifyDatabase(TName name, const std::string& description,
                                                const std::string& path) -> TOutcome {
    return AddOrChangeDatabase(name, false, description, path);
}

bool TKarteiServerConfiguration::DeleteDatabase(TName name) {
    return ChangeAndSave([&] { return FData.Databases.erase(name) > 0; });
}

std::optional<TNames> TKarteiServerConfiguration::GetDatabaseUserList(TName database) const {
    const auto found = GetDatabase(database);
    return found ? std::optional(List(found->AuthorizedUsers)) : std::nullopt;
}

std::optional<TKarteiRights> TKarteiServerConfiguration::GetDatabaseUser(TName database,
                                                                         TName entry) const {
    const auto found = GetDatabase(database);
    return found ? FindCopy(found->AuthorizedUsers, entry) : std::nullopt;
}

bool TKarteiServerConfiguration::AddDatabaseUser(TName database, TName entry,
                                                 TKarteiRights rights) {
    return ChangeAndSave(
        [&] { return AddAuthorizedUser(FData.Databases, database, entry, rights); });
}

bool TKarteiServerConfiguration::ModifyDatabaseUser(TName database, TName entry,
                                                    TKarteiRights rights) {
    return ChangeAndSave(
        [&] { return ModifyAuthorizedUser(FData.Databases, database, entry, rights); });
}

bool TKarteiServerConfiguration::DeleteDatabaseUser(TName database, TName entry) {
    return ChangeAndSave([&] { return RemoveAuthorizedUser(FData.Databases, database, entry); });
}

// Procedures

TNames TKarteiServerConfiguration::GetAllProcedureList() const {
    return List(FData.Procedures);
}

std::optional<TKarteiConfigProcedure> TKarteiServerConfiguration::GetProcedure(TName name) const {
    return FindCopy(FData.Procedures, name);
}

bool TKarteiServerConfiguration::AddProcedure(TName name, const std::string& description) {
    return ChangeAndSave([&] { return FData.Procedures.insert({name, {description}}).second; });
}

bool TKarteiServerConfiguration::ModifyProcedure(TName name, const std::string& description) {
    return ModifyAndSave(FData.Procedures, name, [&](auto& one) { one.Description = description; });
}

bool TKarteiServerConfiguration::DeleteProcedure(TName name) {
    return ChangeAndSave([&] { return FData.Procedures.erase(name) > 0; });
}

std::optional<TNames> TKarteiServerConfiguration::GetProcedureUserList(TName procedure) const {
    const auto found = GetProcedure(procedure);
    return found ? std::optional(List(found->AuthorizedUsers)) : std::nullopt;
}

std::optional<TKarteiRights> TKarteiServerConfiguration::GetProcedureUser(TName procedure,
                                                                          TName entry) const {
    const auto found = GetProcedure(procedure);
    return found ? FindCopy(found->AuthorizedUsers, entry) : std::nullopt;
}

bool TKarteiServerConfiguration::AddProcedureUser(TName procedure, TName entry,
                                                  TKarteiRights rights) {
    return ChangeAndSave(
        [&] { return AddAuthorizedUser(FData.Procedures, procedure, entry, rights); });
}

bool TKarteiServerConfiguration::ModifyProcedureUser(TName procedure, TName entry,
                                                     TKarteiRights rights) {
    return ChangeAndSave(
        [&] { return ModifyAuthorizedUser(FData.Procedures, procedure, entry, rights); });
}

bool TKarteiServerConfiguration::DeleteProcedureUser(TName procedure, TName entry) {
    return ChangeAndSave([&] { return RemoveAuthorizedUser(FData.Procedures, procedure, entry); });
}

// Scheduled events

TNames TKarteiServerConfiguration::GetEventList() const {
    return List(FData.Events);
}

std::optional<TKarteiConfigEvent> TKarteiServerConfiguration::GetEvent(TName name) const {
    return FindCopy(FData.Events, name);
}

bool TKarteiServerConfiguration::AddEvent(TName name, const TKarteiEventSettings& settings) {
    return ChangeAndSave([&] { return FData.Events.insert({name, {settings}}).second; });
}

bool TKarteiServerConfiguration::ModifyEvent(TName name, const TKarteiEventSettings& settings) {
    return ModifyAndSave(FData.Events, name, [&](auto& event) { event.Settings = settings; });
}

bool TKarteiServerConfiguration::DeleteEvent(TName name) {
    return ChangeAndSave([&] { return FData.Events.erase(name) > 0; });
}

bool TKarteiServerConfiguration::ModifyEventInProgress(TName name, bool inProgress) {
    const std::lock_guard lock(FSection);
    TKarteiConfigEvent* event = Find(FData.Events, name);
    if (!event) return false;
    event->InProgress = inProgress;
    if (inProgress) event->StartRun = Now();
    return true;
}

bool TKarteiServerConfiguration::ModifyEventLastRun(TName name) {
    return ModifyAndSave(FData.Events, name, [](auto& event) { event.LastRun = event.StartRun; });
}

} // namespace kartei
