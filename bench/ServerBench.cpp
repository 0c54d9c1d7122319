// Accesses tables through a server on the same PC. Each benchmark creates its own engine component,
// so they must run before TableBench.cpp creates a permanent one.
#include "engine/remote/server/ServerManager.h"
#include "engine/session/EngineManager.h"
#include "tables/engine/KarteiDatabase.h"
#include "tables/engine/KarteiTable.h"

#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include <sys/resource.h>

#include <atomic>
#include <deque>
#include <thread>

namespace {

using namespace kartei;

const char* const Password = "bench";

// Runs a server with the database "WK" and its empty table "Teiln". The default session is a
// client.
class Server {
public:
    Server() {
        const std::string folder = folder_.path().toStdString() + "/";
        server_.CreateServer = CreateServerManager;
        server_.EngineType = etServer;
        server_.ServerMainAddress = "127.0.0.1";
        server_.ServerMainPort = 0;
        server_.ServerConfigFileName = folder + "server";
        server_.RemoteEncryptPassword = server_.ServerDefaultAdminPassword = Password;
        server_.Initialize();
        TKarteiServerConfiguration& configuration = ServerManagerOf(server_).Configuration();
        TKarteiServerSettings settings = configuration.GetServer();
        settings.MaxConnections = 1000;
        configuration.ModifyServer(settings);
        configuration.ModifyUser("Admin", {Password, "", true, 1000});
        configuration.AddDatabase("WK", "", folder + "WK");
        ServerManagerOf(server_).StartMainServer();
        MakeClient(engine_.DefaultSession());

        TKarteiTable table("WK", "Teiln");
        table.FieldDefs().Add("IdNr", ftInteger, 0, true);
        table.FieldDefs().Add("Name", ftString, 50);
        table.FieldDefs().Add("Zeit", ftInteger);
        table.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
        table.IndexDefs().Add("Name", "Name", ixCaseInsensitive);
        table.CreateTable({.LocaleID = 1031});
    }

    void MakeClient(TKarteiSession& session) const {
        session.SetSessionType(stRemote);
        session.SetRemotePort(ServerManagerOf(server_).PortNumber(MainPort));
        session.SetRemoteEncryptionPassword(Password);
        session.SetRemoteUser("Admin");
        session.SetRemotePassword(Password);
    }

private:
    QTemporaryDir folder_;
    TKarteiEngineManager server_;
    TKarteiEngine engine_;
};

void AddTeam(TKarteiTable& table, int number) {
    table.Append();
    table.Fields(0).SetValue(number);
    table.Fields(1).SetValue("OLG Läufer " + QString::number(number * 7919LL % 10007));
    table.Fields(2).SetValue(360000 + number);
    table.Post();
}

// The argument is the number of records per request.
void ServerRead100000(benchmark::State& state) {
    const Server server;
    TKarteiTable table("WK", "Teiln");
    table.SetExclusive(true);
    table.Open();
    for (int i = 1; i <= 100000; ++i) AddTeam(table, i);
    table.Close();
    table.SetExclusive(false);
    table.SetRemoteReadSize(static_cast<int>(state.range(0)));
    table.Open();
    for (auto _ : state) {
        for (table.First(); !table.Eof(); table.Next()) {
            for (int i = 0; i < 3; ++i) benchmark::DoNotOptimize(table.Fields(i).Value());
        }
    }
}

void Server200ClientsWrite(benchmark::State& state) {
    const int clients = 200, records = 25;
    rlimit files;
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max; // this process has both ends of all connections
    setrlimit(RLIMIT_NOFILE, &files);

    const Server server;
    std::deque<TKarteiSession> sessions;
    std::deque<TKarteiTable> tables;
    for (int i = 0; i < clients; ++i) {
        sessions.emplace_back().SetAutoSessionName(true);
        server.MakeClient(sessions.back());
        tables.emplace_back("WK", "Teiln").SetSessionName(sessions.back().SessionName());
        tables.back().Open();
    }
    std::atomic<int> number = 0, failures = 0;
    for (auto _ : state) {
        std::vector<std::jthread> threads;
        for (TKarteiTable& table : tables) {
            threads.emplace_back([&] {
                try {
                    for (int i = 0; i < records; ++i) AddTeam(table, ++number);
                } catch (const EDatabaseError&) {
                    ++failures;
                }
            });
        }
    }
    tables.front().Refresh();
    if (failures > 0 || tables.front().RecordCount() != number)
        state.SkipWithError("Not all records were stored");
    state.SetItemsProcessed(number);
}

BENCHMARK(ServerRead100000)
    ->Arg(1)
    ->Arg(100)
    ->Iterations(2)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Server200ClientsWrite)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
