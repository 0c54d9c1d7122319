// A server's settings, users, databases, procedures and events, and what follows from them.
//
// Any thread may call it at any time. Each change is written at once; where that fails the log says
// so, the change holds all the same, and the next one tries again. A name that is missing, or there
// already, gives false or nothing and never raises.
#pragma once

#include "engine/remote/protocol/ConfigData.h"
#include "engine/remote/server/config/ConfigFile.h"
#include "engine/support/threads/CriticalSection.h"

#include <functional>
#include <optional>

namespace kartei {

class TKarteiEngineManager;

class TKarteiServerConfiguration {
public:
    using TNames = std::vector<std::string>; // sorted
    using TName = const std::string&;
    using TOnError = std::function<void(const std::string& text)>;

    // The engine's settings name file and password. It is empty until it has read.
    TKarteiServerConfiguration(const TKarteiEngineManager& engine, TOnError onError);

    void ReadFromFile(); // the defaults where there is no file, or none that can be read
    void WriteToFile();  // what couldn't be written before
    void CheckTemporaryDirectory();

    TKarteiServerSettings GetServer() const;
    void ModifyServer(TKarteiServerSettings settings);
    std::uint16_t Timeout() const;

    // Connections and logins

    bool CheckIPAddress(TName address) const; // allowed, and not blocked
    bool LoginUser(TName user, const std::string& password) const;
    bool CheckForAdministrator(TName user) const;
    bool CheckUserMaxConnections(TName user); // true has counted one more, until DisconnectUser
    void DisconnectUser(TName user);

    // Rights

    TKarteiRights GetDatabaseRights(TName user, TName database) const;
    // Its folder, as the engine takes it, for a user who may read there.
    std::optional<std::string> CheckForDatabase(TName user, TName database) const;
    bool CheckForProcedure(TName user, TName procedure) const;
    TNames GetDatabaseList(TName user) const; // those that the two checks let him use
    TNames GetProcedureList(TName user) const;

    // Users. The rights of a deleted one stay

    TNames GetUserList() const;
    std::optional<TKarteiConfigUser> GetUser(TName name) const;
    bool AddUser(TName name, const TKarteiConfigUser& user);
    bool ModifyUser(TName name, const TKarteiConfigUser& user); // the full name stays
    bool ModifyUserPassword(TName name, const std::string& password);
    bool DeleteUser(TName name);

    // Databases. A missing folder is made, and stays when its database is deleted

    enum class TOutcome { Done, NameError, DirectoryError };
    TNames GetAllDatabaseList() const;
    std::optional<TKarteiConfigDatabase> GetDatabase(TName name) const;
    TOutcome AddDatabase(TName name, const std::string& description, const std::string& path);
    TOutcome ModifyDatabase(TName name, const std::string& description, const std::string& path);
    bool DeleteDatabase(TName name);

    // An entry is named as it stands, and not found through a pattern.
    std::optional<TNames> GetDatabaseUserList(TName database) const;
    std::optional<TKarteiRights> GetDatabaseUser(TName database, TName entry) const;
    bool AddDatabaseUser(TName database, TName entry, TKarteiRights rights);
    bool ModifyDatabaseUser(TName database, TName entry, TKarteiRights rights);
    bool DeleteDatabaseUser(TName database, TName entry);

    // Procedures

    TNames GetAllProcedureList() const;
    std::optional<TKarteiConfigProcedure> GetProcedure(TName name) const;
    bool AddProcedure(TName name, const std::string& description);
    bool ModifyProcedure(TName name, const std::string& description);
    bool DeleteProcedure(TName name);

    std::optional<TNames> GetProcedureUserList(TName procedure) const;
    std::optional<TKarteiRights> GetProcedureUser(TName procedure, TName entry) const;
    bool AddProcedureUser(TName procedure, TName entry, TKarteiRights rights);
    bool ModifyProcedureUser(TName procedure, TName entry, TKarteiRights rights);
    bool DeleteProcedureUser(TName procedure, TName entry);

    // Scheduled events

    TNames GetEventList() const;
    std::optional<TKarteiConfigEvent> GetEvent(TName name) const;
    bool AddEvent(TName name, const TKarteiEventSettings& settings);
    bool ModifyEvent(TName name, const TKarteiEventSettings& settings);
    bool DeleteEvent(TName name);
    bool ModifyEventInProgress(TName name, bool inProgress); // true notes the start; writes nothing
    bool ModifyEventLastRun(TName name);                     // to that start

private:
    void SetDefault();
    template <class TChange>
    bool Change(TChange change); // which says whether it has changed anything
    template <class TMap, class TModify>
    bool Modify(TMap& map, TName name, TModify modify);
    template <class TMap>
    auto Get(const TMap& map, TName name) const;
    template <class TMap>
    TNames List(const TMap& map) const;
    TOutcome SetDatabase(TName name, bool isNew, const std::string& description, std::string path);
    TKarteiRights Authorize(TName user, const TKarteiAuthorizedUsers& entries) const;

    const TKarteiEngineManager& FEngine;
    const TOnError FOnError;
    const std::string FPassword;

    mutable TKarteiCriticalSection FSection;
    TKarteiConfigData FData;
    TKarteiByName<int> FConnections; // that users hold now
    bool FIsDirty = false;
    TKarteiConfigFile FFile;
};

} // namespace kartei
