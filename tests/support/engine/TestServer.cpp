#include "support/engine/TestServer.h"

#include <thread>

namespace kartei {

void TTestServer::MakeServer(TKarteiEngineSettings& settings, const std::string& folder) {
    settings.EngineType = etServer;
    settings.ServerMainAddress = settings.ServerAdminAddress = "127.0.0.1";
    settings.ServerMainPort = settings.ServerAdminPort = 0;
    settings.ServerConfigFileName = folder + "server";
    settings.RemoteEncryptPassword = EncryptPassword;
    settings.ServerDefaultAdminPassword = Password;
}

TTestServer::TTestServer(const std::function<void(TKarteiEngineManager&)>& prepare) {
    Engine.CreateServer = CreateServerManager;
    MakeServer(Engine, Folder / "");
    Engine.Events.OnServerLogEvent = [this](const TKarteiLogRecord& record) {
        const std::lock_guard lock(FLogSection);
        FLog.push_back(record);
    };
    Engine.Events.OnServerLogCount = [this] { return static_cast<int>(LogRecords().size()); };
    Engine.Events.OnServerLogRecord = [this](int number) { return LogRecords().at(number - 1); };
    if (prepare) prepare(Engine);
    Start();
    Configuration().AddDatabase("WK", "Wettkampf", DatabaseFolder());
    Configuration().ModifyUser("Admin", {Password, "", true, 1000});
    Configure([this](TKarteiServerSettings& settings) {
        settings.MaxConnections = 1000;
        settings.TemporaryDirectory = Folder / "temp";
    });
    Configuration().CheckTemporaryDirectory();
}

TTestServer::~TTestServer() {
    ClientEngine.Reset();
    Engine.Reset();
}

void TTestServer::Start() {
    Engine.Initialize();
    Server().StartAdminServer();
    Server().StartMainServer();
}

void TTestServer::Restart() {
    const int mainPort = Port(MainPort), adminPort = Port(AdminPort);
    Engine.Reset();
    Engine.ServerMainPort = mainPort;
    Engine.ServerAdminPort = adminPort;
    Start();
}

void TTestServer::AddUser(const std::string& name, TKarteiRights rightsOnWK, int maxConnections) {
    Configuration().AddUser(name,
                            {Password, "", false, static_cast<std::uint16_t>(maxConnections)});
    Configuration().AddDatabaseUser("WK", name, rightsOnWK);
}

void TTestServer::Configure(const std::function<void(TKarteiServerSettings&)>& change) {
    TKarteiServerSettings settings = Configuration().GetServer();
    change(settings);
    Server().ModifyServer(settings);
}

TKarteiRemoteSettings TTestServer::Settings(const std::string& user, TKarteiPort port) const {
    return {.Port = Port(port),
            .Encrypted = port == AdminPort,
            .EncryptPassword = EncryptPassword,
            .UserName = user,
            .Password = Password,
            .TimeOut = 60};
}

TKarteiSessionManager& TTestServer::ClosedClient(const TKarteiRemoteSettings& settings) {
    TKarteiSessionManager& session = ClientEngine.StartSession();
    SwitchRemote(session, true);
    session.Remote()->SetChangeableSettings(settings);
    return session;
}

TKarteiSessionManager& TTestServer::Client(const TKarteiRemoteSettings& settings) {
    TKarteiSessionManager& session = ClosedClient(settings);
    session.Remote()->Open();
    return session;
}

std::vector<TKarteiLogRecord> TTestServer::LogRecords() const {
    const std::lock_guard lock(FLogSection);
    return FLog;
}

std::vector<std::string> TTestServer::Log() const {
    std::vector<std::string> texts;
    for (const TKarteiLogRecord& record : LogRecords()) texts.push_back(record.Text.Str());
    return texts;
}

void TTestServer::ClearLog() {
    const std::lock_guard lock(FLogSection);
    FLog.clear();
}

bool Eventually(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}

} // namespace kartei
