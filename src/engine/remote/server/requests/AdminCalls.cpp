// The functions that manage a server, listed in the table Calls. Each function gets the request's
// values as parameters after `server`, and returns the reply.

#include "engine/files/PathNames.h"
#include "engine/remote/server/requests/Request.h"
#include "engine/session/EngineManager.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

using TServer = TKarteiServerManager;
using TConfiguration = TKarteiServerConfiguration;
using TName = TConfiguration::TName;
using TNames = TConfiguration::TNames;
using TText = const std::string&;

// Turns administrative request codes into calls on the server or its configuration. An entry of
// Calls pairs a code with Do<function>; RunWithRequestValues unpacks that function's parameters,
// calls it and packs the result, if there is one. The functions turn a false, std::nullopt or
// TOutcome from the configuration into a raised error that names the server. Two routes lead here:
// AdminRequests() hands out the table as request rules, after OwnRules, and RunAdminCall() finds a
// code in Calls and runs it without a TKarteiRequest.
const std::uint16_t MinTimeout = 60; // seconds

// `names` is a copy, so the server's name can be added here and callers give only the user,
// database, procedure or event. `holds` is often a configuration call itself, which has then
// already made its change when Check starts.
void Check(const TServer& server, bool holds, TKarteiErrorCode code, TKarteiErrorNames names) {
    names.RemoteName = server.Engine().ServerName;
    if (!holds) RaiseError(code, std::move(names));
}

template <class T>
T ValueOrRaise(const TServer& server, std::optional<T> value, TKarteiErrorCode code,
               const TKarteiErrorNames& names) {
    // Must stay before the dereference, because an empty optional has no value to move out.
    Check(server, value.has_value(), code, names);
    return std::move(*value);
}

// `List` is a template parameter and not a function parameter, so each list gets a function of its
// own that takes no request values and can stand in Calls.
template <auto List>
TNames GetConfiguredNames(TServer& server) {
    return (server.Configuration().*List)();
}

// Users

TKarteiConfigUser GetUser(TServer& server, TName name) {
    return ValueOrRaise(server, server.Configuration().GetUser(name), KARTEI_REMOTENOUSER,
                        {.UserName = name});
}

void AddUser(TServer& server, TName name, const TKarteiConfigUser& user) {
    // An empty name is refused first, with an error of its own. The configuration reports only
    // true or false, and false is taken to mean a duplicate below.
    Check(server, !name.empty(), KARTEI_REMOTEINVUSER, {});
    Check(server, server.Configuration().AddUser(name, user), KARTEI_REMOTEDUPUSER,
          {.UserName = name});
}

void ModifyUser(TServer& server, TName name, const TKarteiConfigUser& user) {
    Check(server, server.Configuration().ModifyUser(name, user), KARTEI_REMOTENOUSER,
          {.UserName = name});
}

// Also called by ModifyOwnPassword, after it has compared the name with the request's user.
void ModifyUserPassword(TServer& server, TName name, TText password) {
    Check(server, server.Configuration().ModifyUserPassword(name, password), KARTEI_REMOTENOUSER,
          {.UserName = name});
}

void DeleteUser(TServer& server, TName name) {
    Check(server, server.Configuration().DeleteUser(name), KARTEI_REMOTENOUSER, {.UserName = name});
}

// Databases

TKarteiConfigDatabase GetDatabase(TServer& server, TName name) {
    return ValueOrRaise(server, server.Configuration().GetDatabase(name), KARTEI_REMOTENODB,
                        {.DatabaseName = name});
}

// Turns an outcome into an error. NameError means a duplicate when adding but a missing name when
// modifying, so the caller passes the code for it. For example, NameError from AddDatabase raises
// KARTEI_REMOTEDUPDB and from ModifyDatabase KARTEI_REMOTENODB, while DirectoryError raises
// KARTEI_REMOTEINVDB from both.
void CheckOutcome(TServer& server, TConfiguration::TOutcome outcome, TKarteiErrorCode nameError,
                  TName name) {
    using enum TConfiguration::TOutcome;
    Check(server, outcome == Done, outcome == NameError ? nameError : KARTEI_REMOTEINVDB,
          {.DatabaseName = name});
}

void AddDatabase(TServer& server, TName name, const TKarteiConfigDatabase& database) {
    // Names that have a meaning of their own in the engine can't be used for a configured
    // database. ModifyDatabase needs no such test, because it changes only names that exist
    // already.
    const bool isReserved = IsMemoryDatabase(name) || SameName(name, RemoteQueryDatabase);
    Check(server, !name.empty() && !isReserved, KARTEI_REMOTEINVDB, {.DatabaseName = name});
    CheckOutcome(server,
                 server.Configuration().AddDatabase(name, database.Description, database.Path),
                 KARTEI_REMOTEDUPDB, name);
}

void ModifyDatabase(TServer& server, TName name, const TKarteiConfigDatabase& database) {
    CheckOutcome(server,
                 server.Configuration().ModifyDatabase(name, database.Description, database.Path),
                 KARTEI_REMOTENODB, name);
}

void DeleteDatabase(TServer& server, TName name) {
    Check(server, server.Configuration().DeleteDatabase(name), KARTEI_REMOTENODB,
          {.DatabaseName = name});
}

// Procedures

std::string GetProcedure(TServer& server, TName name) {
    // Replies with the description alone, while GetUser, GetDatabase and GetEvent reply with the
    // whole structure.
    return ValueOrRaise(server, server.Configuration().GetProcedure(name), KARTEI_REMOTENOPROC,
                        {.ProcedureName = name})
        .Description;
}

void AddProcedure(TServer& server, TName name, TText description) {
    Check(server, !name.empty(), KARTEI_REMOTEINVPROC, {});
    Check(server, server.Configuration().AddProcedure(name, description), KARTEI_REMOTEDUPPROC,
          {.ProcedureName = name});
}

void ModifyProcedure(TServer& server, TName name, TText description) {
    Check(server, server.Configuration().ModifyProcedure(name, description), KARTEI_REMOTENOPROC,
          {.ProcedureName = name});
}

void DeleteProcedure(TServer& server, TName name) {
    Check(server, server.Configuration().DeleteProcedure(name), KARTEI_REMOTENOPROC,
          {.ProcedureName = name});
}

// The rights of a user or user pattern on a database or procedure, here called the target.

struct TTargetKind {
    // Selects the field of the error names that receives the target's name.
    std::string TKarteiErrorNames::*Name;
    TKarteiErrorCode NoTarget, InvalidUser, NoUser, DuplicateUser;
    // The types come from the database functions. The procedure functions fit too, because their
    // parameters and results are the same. If one signature changes, its counterpart must change
    // with it.
    decltype(&TConfiguration::GetDatabaseUserList) List;
    decltype(&TConfiguration::GetDatabaseUser) Get;
    decltype(&TConfiguration::AddDatabaseUser) Add, Modify;
    decltype(&TConfiguration::DeleteDatabaseUser) Delete;

    // Without `user`, the error names only the target. Database.Names("Sales", "ann") sets
    // DatabaseName to "Sales" and UserName to "ann"; Procedure.Names() sets ProcedureName instead.
    TKarteiErrorNames Names(TName target, TName user = {}) const {
        TKarteiErrorNames names = {.UserName = user};
        names.*Name = target;
        return names;
    }
};

// The values follow the order of the members. The compiler can't notice if two of the error codes,
// or Add and Modify, are swapped, because their types are equal.
constexpr TTargetKind Database = {&TKarteiErrorNames::DatabaseName,
                                  KARTEI_REMOTENODB,
                                  KARTEI_REMOTEINVDBUSER,
                                  KARTEI_REMOTENODBUSER,
                                  KARTEI_REMOTEDUPDBUSER,
                                  &TConfiguration::GetDatabaseUserList,
                                  &TConfiguration::GetDatabaseUser,
                                  &TConfiguration::AddDatabaseUser,
                                  &TConfiguration::ModifyDatabaseUser,
                                  &TConfiguration::DeleteDatabaseUser};
// A constant at namespace scope, like Database, so that the templates below can take it by
// reference as a template argument.
constexpr TTargetKind Procedure = {&TKarteiErrorNames::ProcedureName,
                                   KARTEI_REMOTENOPROC,
                                   KARTEI_REMOTEINVPROCUSER,
                                   KARTEI_REMOTENOPROCUSER,
                                   KARTEI_REMOTEDUPPROCUSER,
                                   &TConfiguration::GetProcedureUserList,
                                   &TConfiguration::GetProcedureUser,
                                   &TConfiguration::AddProcedureUser,
                                   &TConfiguration::ModifyProcedureUser,
                                   &TConfiguration::DeleteProcedureUser};

// Besides answering its own request, this is the test for an existing target in
// CheckUserRightsResult, which uses only the error and drops the list.
template <const TTargetKind& Kind>
TNames GetUsersWithRights(TServer& server, TName target) {
    return ValueOrRaise(server, (server.Configuration().*Kind.List)(target), Kind.NoTarget,
                        Kind.Names(target));
}

// Throws if a configuration call has failed. The error is Kind.NoTarget if `target` doesn't exist,
// and `code` in all other cases.
template <const TTargetKind& Kind>
void CheckUserRightsResult(TServer& server, bool succeeded, TKarteiErrorCode code, TName target,
                           TName user) {
    // A plain false doesn't tell whether the target or the entry was the problem. Asking for the
    // target's users raises Kind.NoTarget in the first case and returns in the second, so that the
    // next line raises `code`. For example, a failed Add raises KARTEI_REMOTENODB for an unknown
    // database, but KARTEI_REMOTEDUPDBUSER if the entry exists.
    if (!succeeded) GetUsersWithRights<Kind>(server, target);
    Check(server, succeeded, code, Kind.Names(target, user));
}

template <const TTargetKind& Kind>
TKarteiRights GetUserRights(TServer& server, TName target, TName user) {
    const auto rights = (server.Configuration().*Kind.Get)(target, user);
    // Raises an error if there are no rights, so the dereference below has a value.
    CheckUserRightsResult<Kind>(server, rights.has_value(), Kind.NoUser, target, user);
    return *rights;
}

template <const TTargetKind& Kind>
void AddUserRights(TServer& server, TName target, TName user, TKarteiRights rights) {
    // Comes before the configuration call, so an empty user gives Kind.InvalidUser even if the
    // target doesn't exist. The error has no user to name.
    Check(server, !user.empty(), Kind.InvalidUser, Kind.Names(target));
    CheckUserRightsResult<Kind>(server, (server.Configuration().*Kind.Add)(target, user, rights),
                                Kind.DuplicateUser, target, user);
}

template <const TTargetKind& Kind>
void ModifyUserRights(TServer& server, TName target, TName user, TKarteiRights rights) {
    // The configuration call is an argument, so the change is made before the result is checked.
    // False for an existing target means that it has no such entry.
    CheckUserRightsResult<Kind>(server, (server.Configuration().*Kind.Modify)(target, user, rights),
                                Kind.NoUser, target, user);
}

template <const TTargetKind& Kind>
void DeleteUserRights(TServer& server, TName target, TName user) {
    CheckUserRightsResult<Kind>(server, (server.Configuration().*Kind.Delete)(target, user),
                                Kind.NoUser, target, user);
}

// Scheduled events

TKarteiConfigEvent GetEvent(TServer& server, TName name) {
    return ValueOrRaise(server, server.Configuration().GetEvent(name), KARTEI_REMOTENOEVENT,
                        {.EventName = name});
}

void AddEvent(TServer& server, TName name, const TKarteiEventSettings& settings) {
    // As for users and procedures, an empty name must be caught before a false from AddEvent() is
    // reported as a duplicate.
    Check(server, !name.empty(), KARTEI_REMOTEINVEVENT, {});
    Check(server, server.Configuration().AddEvent(name, settings), KARTEI_REMOTEDUPEVENT,
          {.EventName = name});
}

void ModifyEvent(TServer& server, TName name, const TKarteiEventSettings& settings) {
    Check(server, server.Configuration().ModifyEvent(name, settings), KARTEI_REMOTENOEVENT,
          {.EventName = name});
}

void DeleteEvent(TServer& server, TName name) {
    Check(server, server.Configuration().DeleteEvent(name), KARTEI_REMOTENOEVENT,
          {.EventName = name});
}

// The server itself

TKarteiServerSettings GetConfig(TServer& server) {
    return server.Configuration().GetServer();
}

void ModifyConfig(TServer& server, TKarteiServerSettings settings) {
    // Raises a short timeout without reporting an error: 10 becomes 60, and 300 stays 300.
    // std::max needs two arguments of one type, so MinTimeout must have the same type as Timeout.
    settings.Timeout = std::max(settings.Timeout, MinTimeout);
    // Goes through the server, while the other changes above go straight to its configuration.
    server.ModifyServer(std::move(settings));
}

// `Setting` points to a data member of the engine. The text is returned as a copy.
template <auto Setting>
std::string GetSetting(TServer& server) {
    return server.Engine().*Setting;
}

template <TKarteiPort Port>
int GetPort(TServer& server) {
    return server.PortNumber(Port);
}

// The clock needs no server. The parameter is there because RunWithRequestValues passes one to
// every function.
template <auto Clock>
TKarteiDateTime GetTime(TServer&) {
    return Clock();
}

// Templates that make request handlers from the functions above and the server's member functions.

template <class TResult, class... T>
std::tuple<std::decay_t<T>...> ValuesOf(TResult (*)(TServer&, T...));
// For a member function the server is the object, so all its parameters are request values. The
// overloads have no bodies, because they are used only inside decltype.
template <class TResult, class... T>
std::tuple<std::decay_t<T>...> ValuesOf(TResult (TServer::*)(T...));
// A const member function has a different type, so it needs this overload.
template <class TResult, class... T>
std::tuple<std::decay_t<T>...> ValuesOf(TResult (TServer::*)(T...) const);

// Derives the request's format from the function's signature. For AddUser, ValuesOf gives a tuple
// of std::string and TKarteiConfigUser, without references or const, which is filled from `in` and
// passed on. Changing a parameter's type or position therefore changes what a client must send.
template <auto Function>
void RunWithRequestValues(TServer& server, TKarteiUnpacker& in, TKarteiPacker& out) {
    const auto run = [&](auto&&... values) {
        // The values have names here and so are lvalues: Unpack can write into them, and the call
        // below sees what was written.
        in.Unpack(values...);
        // Chosen at compile time, because a void result can't be passed to Pack. Such functions
        // put nothing into `out`.
        if constexpr (std::is_void_v<decltype(std::invoke(Function, server, values...))>)
            std::invoke(Function, server, values...);
        else
            out.Pack(std::invoke(Function, server, values...));
    };
    // The empty parentheses create the tuple with initialized values, so numbers start at zero. It
    // lives until std::apply returns.
    std::apply(run, decltype(ValuesOf(Function))());
}

// The same function in two forms: Direct for RunAdminCall(), and Handler for the request rules.
struct TWork {
    void (*Direct)(TServer&, TKarteiUnpacker&, TKarteiPacker&);
    void (*Handler)(TKarteiRequest&);
};

template <auto Function>
constexpr TWork Do = {RunWithRequestValues<Function>, [](TKarteiRequest& request) {
                          // Takes the server and both streams from the request, so that the two
                          // forms share one implementation.
                          RunWithRequestValues<Function>(request.Server(), request.In, request.Out);
                      }};

constexpr int Everywhere = OnAdminPort | OnMainPort | InCallbacks;
// Has no place flag set. RunAdminCall() still finds such an entry, because it doesn't look at
// Served.
constexpr int OnNoPort = 0;

struct TAdminCall {
    TKarteiRequestCode Code;
    TWork Work;
    // Copied into the request rule by AdminRequests(). Entries that give no value are for the
    // admin port alone.
    int Served = OnAdminPort;
};

using TSettings = TKarteiEngineSettings;

// A new call needs only a function and a line here. Each code should appear once, because
// RunAdminCall() takes the first match.
constexpr TAdminCall Calls[] = {
    {REQUEST_GETUSERNAMES, Do<GetConfiguredNames<&TConfiguration::GetUserList>>},
    {REQUEST_GETUSER, Do<GetUser>},
    {REQUEST_ADDUSER, Do<AddUser>},
    {REQUEST_MODIFYUSER, Do<ModifyUser>},
    {REQUEST_MODIFYUSERPASSWORD, Do<ModifyUserPassword>, OnNoPort},
    {REQUEST_DELETEUSER, Do<DeleteUser>},

    {REQUEST_GETDBNAMES, Do<GetConfiguredNames<&TConfiguration::GetAllDatabaseList>>},
    {REQUEST_GETDB, Do<GetDatabase>},
    {REQUEST_ADDDB, Do<AddDatabase>},
    {REQUEST_MODIFYDB, Do<ModifyDatabase>},
    {REQUEST_DELETEDB, Do<DeleteDatabase>},
    {REQUEST_GETDBUSERNAMES, Do<GetUsersWithRights<Database>>},
    {REQUEST_GETDBUSER, Do<GetUserRights<Database>>},
    {REQUEST_ADDDBUSER, Do<AddUserRights<Database>>},
    {REQUEST_MODIFYDBUSER, Do<ModifyUserRights<Database>>},
    {REQUEST_DELETEDBUSER, Do<DeleteUserRights<Database>>},

    {REQUEST_GETPROCNAMES, Do<GetConfiguredNames<&TConfiguration::GetAllProcedureList>>},
    {REQUEST_GETPROC, Do<GetProcedure>},
    {REQUEST_ADDPROC, Do<AddProcedure>},
    {REQUEST_MODIFYPROC, Do<ModifyProcedure>},
    {REQUEST_DELETEPROC, Do<DeleteProcedure>},
    {REQUEST_GETPROCUSERNAMES, Do<GetUsersWithRights<Procedure>>},
    {REQUEST_GETPROCUSER, Do<GetUserRights<Procedure>>},
    {REQUEST_ADDPROCUSER, Do<AddUserRights<Procedure>>},
    {REQUEST_MODIFYPROCUSER, Do<ModifyUserRights<Procedure>>},
    {REQUEST_DELETEPROCUSER, Do<DeleteUserRights<Procedure>>},

    {REQUEST_GETEVENTNAMES, Do<GetConfiguredNames<&TConfiguration::GetEventList>>},
    {REQUEST_GETEVENT, Do<GetEvent>},
    {REQUEST_ADDEVENT, Do<AddEvent>},
    {REQUEST_MODIFYEVENT, Do<ModifyEvent>},
    {REQUEST_DELETEEVENT, Do<DeleteEvent>},

    {REQUEST_GETCONFIG, Do<GetConfig>},
    {REQUEST_MODIFYCONFIG, Do<ModifyConfig>},
    {REQUEST_GETLOGCOUNT, Do<&TServer::GetLogCount>},
    {REQUEST_GETLOGRECORD, Do<&TServer::GetLogRecord>},
    {REQUEST_STARTSERVER, Do<&TServer::StartMainServer>},
    {REQUEST_STOPSERVER, Do<&TServer::StopMainServer>},
    {REQUEST_GETUPTIME, Do<&TServer::GetUpTime>},
    {REQUEST_GETMEMORYUSAGE, Do<&TServer::GetMemoryUsage>},
    {REQUEST_GETMAINPORT, Do<GetPort<MainPort>>},
    {REQUEST_GETADMINPORT, Do<GetPort<AdminPort>>},
    {REQUEST_GETMAINADDRESS, Do<GetSetting<&TSettings::ServerMainAddress>>},
    {REQUEST_GETADMINADDRESS, Do<GetSetting<&TSettings::ServerAdminAddress>>},
    {REQUEST_GETSERVERNAME, Do<GetSetting<&TSettings::ServerName>>, Everywhere},
    {REQUEST_GETSERVERDESC, Do<GetSetting<&TSettings::ServerDescription>>, Everywhere},
    {REQUEST_GETDATETIME, Do<GetTime<Now>>, Everywhere},
    {REQUEST_GETUTCDATETIME, Do<GetTime<NowUTC>>, Everywhere},

    {REQUEST_GETSESSIONS, Do<&TServer::GetServerSessionCount>},
    {REQUEST_GETCONNECTEDSESSIONS, Do<&TServer::GetConnectedServerSessionCount>},
    {REQUEST_GETSESSIONINFO, Do<&TServer::GetServerSessionInfo>},
    {REQUEST_DISCONNECTSESSION, Do<&TServer::DisconnectServerSession>},
    {REQUEST_REMOVESESSION, Do<&TServer::RemoveServerSession>},
};

// The main port serves users only their own data

bool IsOwnName(const TKarteiRequest& request, TName user) {
    // Ignores case, so "ANN" and "ann" are the same user.
    return CompareTextNoCase(user, request.UserName()) == 0;
}

void ModifyOwnPassword(TKarteiRequest& request) {
    const auto [user, password] = request.Get<std::string, std::string>();
    // Another user's name gives the error for a missing user, whether or not that user exists.
    Check(request.Server(), IsOwnName(request, user), KARTEI_REMOTENOUSER, {.UserName = user});
    ModifyUserPassword(request.Server(), user, password);
}

void GetOwnRights(TKarteiRequest& request) {
    // The database comes first, in the same order as in GetUserRights, so the request has one
    // format on both ports.
    const auto [database, user] = request.Get<std::string, std::string>();
    Check(request.Server(), IsOwnName(request, user), KARTEI_REMOTENODBUSER,
          Database.Names(database, user));
    request.Reply(GetUserRights<Database>(request.Server(), database, user));
}

// The user comes from the request object and not from the values sent, so the client can't choose
// whose list it gets.
template <auto List>
void GetAccessibleNames(TKarteiRequest& request) {
    request.Reply((request.Configuration().*List)(request.UserName()));
}

// These four codes are in Calls as well, where they are marked OnAdminPort or OnNoPort. Here they
// get handlers that are limited to the request's user.
const TKarteiRequestRule OwnRules[] = {
    {REQUEST_MODIFYUSERPASSWORD, NoRight, ModifyOwnPassword},
    {REQUEST_GETDBUSER, NoRight, GetOwnRights},
    {REQUEST_GETDBNAMES, NoRight, GetAccessibleNames<&TConfiguration::GetDatabaseList>},
    {REQUEST_GETPROCNAMES, NoRight, GetAccessibleNames<&TConfiguration::GetProcedureList>},
};

} // namespace

TKarteiRequestRules AdminRequests() {
    // Built on the first call and then kept until the program ends. The language makes sure that
    // only one thread builds it.
    static const auto rules = [] {
        std::vector<TKarteiRequestRule> all(std::begin(OwnRules), std::end(OwnRules));
        for (const TAdminCall& call : Calls)
            all.push_back({call.Code, NoRight, call.Work.Handler, call.Served});
        return all;
    }();
    return rules;
}

void TKarteiServerManager::RunAdminCall(TKarteiRequestCode code, TKarteiUnpacker& in,
                                        TKarteiPacker& out) {
    const auto* call = std::ranges::find(Calls, code, &TAdminCall::Code);
    // Must come before `call` is used, because for an unknown code it points past the end of the
    // table.
    Check(*this, call != std::end(Calls), KARTEI_REMOTEINVREQUEST, {});
    call->Work.Direct(*this, in, out);
}

} // namespace kartei
