// Administers a database server: the engine's own one, or the one of a remote session. Most
// functions need a connection to the administration port.
//
//     engine.AddServerUser("Anna", {.Password = password});
//     session.AddRemoteDatabaseUser("WK", "Anna", {kartei::drRead, kartei::drInsert});
//
// Engine and session must be active. If the engine isn't a server, or the session is local, the
// functions do nothing and return empty results. If the server refuses a call, they throw an
// EKarteiEngineError.
#pragma once

#include "engine/remote/protocol/LogRecord.h"
#include "tables/admin/ServerValues.h"

#include <optional>

namespace kartei {
class TKarteiEngineManager;
class TKarteiSessionManager;
} // namespace kartei

using TLogRecord = kartei::TKarteiLogRecord;

// Each CALL has the function's names in engine and session, the request, the result type, the
// parameters and their names. Log records and sessions are numbered from 1. The parameter `entry`
// is a user's name, or a pattern for names.
// clang-format off
#define KARTEI_ADMIN_CALLS(CALL)                                                                   \
    CALL(GetServerUserNames, GetRemoteUserNames, REQUEST_GETUSERNAMES, QStringList, ())            \
    CALL(GetServerUser, GetRemoteUser, REQUEST_GETUSER, TServerUser, (TName name), name)           \
    CALL(AddServerUser, AddRemoteUser, REQUEST_ADDUSER,                                            \
         void, (TName name, const TServerUser& user), name, user)                                  \
    CALL(ModifyServerUser, ModifyRemoteUser, REQUEST_MODIFYUSER,                                   \
         void, (TName name, const TServerUser& user), name, user)                                  \
    CALL(ModifyServerUserPassword, ModifyRemoteUserPassword, REQUEST_MODIFYUSERPASSWORD,           \
         void, (TName name, const QString& password), name, password)                              \
    CALL(DeleteServerUser, DeleteRemoteUser, REQUEST_DELETEUSER, void, (TName name), name)         \
                                                                                                   \
    CALL(GetServerDatabaseNames, GetRemoteDatabaseNames, REQUEST_GETDBNAMES, QStringList, ())      \
    CALL(GetServerDatabase, GetRemoteDatabase, REQUEST_GETDB, TServerDatabase, (TName name), name) \
    CALL(AddServerDatabase, AddRemoteDatabase, REQUEST_ADDDB,                                      \
         void, (TName name, const TServerDatabase& database), name, database)                      \
    CALL(ModifyServerDatabase, ModifyRemoteDatabase, REQUEST_MODIFYDB,                             \
         void, (TName name, const TServerDatabase& database), name, database)                      \
    CALL(DeleteServerDatabase, DeleteRemoteDatabase, REQUEST_DELETEDB, void, (TName name), name)   \
    CALL(GetServerDatabaseUserNames, GetRemoteDatabaseUserNames, REQUEST_GETDBUSERNAMES,           \
         QStringList, (TName name), name)                                                          \
    CALL(GetServerDatabaseUser, GetRemoteDatabaseUser, REQUEST_GETDBUSER,                          \
         TDatabaseRights, (TName name, TName entry), name, entry)                                  \
    CALL(AddServerDatabaseUser, AddRemoteDatabaseUser, REQUEST_ADDDBUSER,                          \
         void, (TName name, TName entry, const TDatabaseRights& rights), name, entry, rights)      \
    CALL(ModifyServerDatabaseUser, ModifyRemoteDatabaseUser, REQUEST_MODIFYDBUSER,                 \
         void, (TName name, TName entry, const TDatabaseRights& rights), name, entry, rights)      \
    CALL(DeleteServerDatabaseUser, DeleteRemoteDatabaseUser, REQUEST_DELETEDBUSER,                 \
         void, (TName name, TName entry), name, entry)                                             \
                                                                                                   \
    CALL(GetServerProcedureNames, GetRemoteProcedureNames, REQUEST_GETPROCNAMES, QStringList, ())  \
    CALL(GetServerProcedure, GetRemoteProcedure, REQUEST_GETPROC, QString, (TName name), name)     \
    CALL(AddServerProcedure, AddRemoteProcedure, REQUEST_ADDPROC,                                  \
         void, (TName name, const QString& description), name, description)                        \
    CALL(ModifyServerProcedure, ModifyRemoteProcedure, REQUEST_MODIFYPROC,                         \
         void, (TName name, const QString& description), name, description)                        \
    CALL(DeleteServerProcedure, DeleteRemoteProcedure, REQUEST_DELETEPROC,                         \
         void, (TName name), name)                                                                 \
    CALL(GetServerProcedureUserNames, GetRemoteProcedureUserNames, REQUEST_GETPROCUSERNAMES,       \
         QStringList, (TName name), name)                                                          \
    CALL(GetServerProcedureUser, GetRemoteProcedureUser, REQUEST_GETPROCUSER,                      \
         TProcedureRights, (TName name, TName entry), name, entry)                                 \
    CALL(AddServerProcedureUser, AddRemoteProcedureUser, REQUEST_ADDPROCUSER,                      \
         void, (TName name, TName entry, const TProcedureRights& rights), name, entry, rights)     \
    CALL(ModifyServerProcedureUser, ModifyRemoteProcedureUser, REQUEST_MODIFYPROCUSER,             \
         void, (TName name, TName entry, const TProcedureRights& rights), name, entry, rights)     \
    CALL(DeleteServerProcedureUser, DeleteRemoteProcedureUser, REQUEST_DELETEPROCUSER,             \
         void, (TName name, TName entry), name, entry)                                             \
                                                                                                   \
    CALL(GetServerEventNames, GetRemoteEventNames, REQUEST_GETEVENTNAMES, QStringList, ())         \
    CALL(GetServerEvent, GetRemoteEvent, REQUEST_GETEVENT, TServerEvent, (TName name), name)       \
    CALL(AddServerEvent, AddRemoteEvent, REQUEST_ADDEVENT,                                         \
         void, (TName name, const TServerEvent& event), name, event)                               \
    CALL(ModifyServerEvent, ModifyRemoteEvent, REQUEST_MODIFYEVENT,                                \
         void, (TName name, const TServerEvent& event), name, event)                               \
    CALL(DeleteServerEvent, DeleteRemoteEvent, REQUEST_DELETEEVENT, void, (TName name), name)      \
                                                                                                   \
    CALL(GetServerConfig, GetRemoteConfig, REQUEST_GETCONFIG, TServerConfig, ())                   \
    CALL(ModifyServerConfig, ModifyRemoteConfig, REQUEST_MODIFYCONFIG,                             \
         void, (const TServerConfig& config), config)                                              \
    CALL(GetServerLogCount, GetRemoteLogCount, REQUEST_GETLOGCOUNT, int, ())                       \
    CALL(GetServerLogRecord, GetRemoteLogRecord, REQUEST_GETLOGRECORD,                             \
         TLogRecord, (int number), number)                                                         \
    CALL(StartMainServer, StartRemoteServer, REQUEST_STARTSERVER, void, ())                        \
    CALL(StopMainServer, StopRemoteServer, REQUEST_STOPSERVER, void, ())                           \
    CALL(GetServerUTCDateTime, GetRemoteUTCDateTime, REQUEST_GETUTCDATETIME, QDateTime, ())        \
    CALL(GetServerUpTime, GetRemoteUpTime, REQUEST_GETUPTIME, std::int64_t, ())                    \
    CALL(GetServerMemoryUsage, GetRemoteMemoryUsage, REQUEST_GETMEMORYUSAGE, double, ())           \
                                                                                                   \
    CALL(GetServerSessionCount, GetRemoteSessionCount, REQUEST_GETSESSIONS, int, ())               \
    CALL(GetServerConnectedSessionCount, GetRemoteConnectedSessionCount,                           \
         REQUEST_GETCONNECTEDSESSIONS, int, ())                                                    \
    CALL(GetServerSessionInfo, GetRemoteSessionInfo, REQUEST_GETSESSIONINFO,                       \
         std::optional<TServerSessionInfo>, (int sessionNum), sessionNum)                          \
    CALL(DisconnectServerSession, DisconnectRemoteSession, REQUEST_DISCONNECTSESSION,              \
         bool, (int sessionID), sessionID)                                                         \
    CALL(RemoveServerSession, RemoveRemoteSession, REQUEST_REMOVESESSION,                          \
         bool, (int sessionID), sessionID)
// clang-format on

class TKarteiServerCalls {
public:
    using TName = const QString&;
#define KARTEI_DECLARE(Server, Remote, Code, Result, Parameters, ...) Result Server Parameters;
    KARTEI_ADMIN_CALLS(KARTEI_DECLARE)
#undef KARTEI_DECLARE

    void StartAdminServer();
    void StopAdminServer();

    virtual ~TKarteiServerCalls() = default;

private:
    virtual kartei::TKarteiEngineManager& ActiveEngine() = 0; // throws if the engine isn't active
};

class TKarteiRemoteCalls {
public:
    using TName = const QString&;
#define KARTEI_DECLARE(Server, Remote, Code, Result, Parameters, ...) Result Remote Parameters;
    KARTEI_ADMIN_CALLS(KARTEI_DECLARE)
#undef KARTEI_DECLARE

    QString GetRemoteEngineVersion();
    QString GetRemoteServerName();
    QString GetRemoteServerDescription();
    QDateTime GetRemoteDateTime();
    QString GetRemoteMainAddress(); // empty: all addresses of its computer
    QString GetRemoteAdminAddress();
    int GetRemoteMainPort();
    int GetRemoteAdminPort();
    int GetRemoteMainThreadCacheSize(); // this engine's server doesn't support cache sizes
    int GetRemoteAdminThreadCacheSize();
    void RemoveAllRemoteMemoryTables(); // only those that this computer has created

    virtual ~TKarteiRemoteCalls() = default;

private:
    // Throws if the session isn't active.
    virtual kartei::TKarteiSessionManager& ActiveSession() = 0;
};
