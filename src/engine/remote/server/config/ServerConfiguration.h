// A server's settings, users, databases, procedures and events, and the users' rights.
//
// Any thread may call it. Each change is saved at once. If saving fails, the error is logged, and
// the next change saves both. Functions return false or std::nullopt if a name is missing, or if a
// new name exists already.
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

    // The configuration is empty until ReadFromFile().
    TKarteiServerConfiguration(const TKarteiEngineManager& engine, TOnError onError);

    void ReadFromFile(); // uses defaults if there is no readable file
    void WriteToFile();  // only if there are unsaved changes
    void CheckTemporaryDirectory();

    TKarteiServerSettings GetServer() const;
    void ModifyServer(TKarteiServerSettings settings);
    std::uint16_t Timeout() const;

    // Connections and logins

    bool CheckIPAddress(TName address) const; // allowed and not blocked
    bool LoginUser(TName user, const std::string& password) const;
    bool CheckForAdministrator(TName user) const;
    // If this returns true, the user counts as connected until DisconnectUser().
    bool CheckUserMaxConnections(TName user);
    void DisconnectUser(TName user);

    // Rights

    TKarteiRights GetDatabaseRights(TName user, TName database) const;
    // Returns the database's folder as a full path, or std::nullopt if the user may not read the
    // database.
    std::optional<std::string> CheckForDatabase(TName user, TName database) const;
    bool CheckForProcedure(TName user, TName procedure) const;
    TNames GetDatabaseList(TName user) const; // only names that the user may use
    TNames GetProcedureList(TName user) const;

    // Users. When a user is deleted, his rights are kept.

    TNames GetUserList() const;
    std::optional<TKarteiConfigUser> GetUser(TName name) const;
    bool AddUser(TName name, const TKarteiConfigUser& user);
    bool ModifyUser(TName name, const TKarteiConfigUser& user); // keeps FullName
    bool ModifyUserPassword(TName name, const std::string& password);
    bool DeleteUser(TName name);

    // Databases. A missing folder is created. It stays when its database is deleted.

    enum class TOutcome { Done, NameError, DirectoryError };
    TNames GetAllDatabaseList() const;
    std::optional<TKarteiConfigDatabase> GetDatabase(TName name) const;
    TOutcome AddDatabase(TName name, const std::string& description, const std::string& path);
    TOutcome ModifyDatabase(TName name, const std::string& description, const std::string& path);
    bool DeleteDatabase(TName name);

    // `entry` is a user name or pattern exactly as it was added.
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
    // If inProgress, also sets the start time. Saves nothing.
    bool ModifyEventInProgress(TName name, bool inProgress);
    bool ModifyEventLastRun(TName name); // sets it to the start time

private:
    void SetDefault();
    template <class TChange>
    bool ChangeAndSave(TChange change); // returns whether it has changed anything
    template <class TMap, class TModify>
    bool ModifyAndSave(TMap& map, TName name, TModify modify);
    template <class TMap>
    auto FindCopy(const TMap& map, TName name) const;
    template <class TMap>
    TNames List(const TMap& map) const;
    TOutcome AddOrChangeDatabase(TName name, bool isNew, const std::string& description,
                                 std::string path);
    TKarteiRights Authorize(TName user, const TKarteiAuthorizedUsers& entries) const;

    const TKarteiEngineManager& FEngine;
    const TOnError FOnError;
    const std::string FPassword;

    mutable TKarteiCriticalSection FSection;
    TKarteiConfigData FData;
    TKarteiByName<int> FConnections; // number of connections by user
    bool FIsDirty = false;
    TKarteiConfigFile FFile;
};

} // namespace kartei
