// A folder, an engine with its default session, and simple clients that use databases as tables do.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/TestServer.h"
#include "tables/engine/KarteiDatabase.h"

#include <gmock/gmock.h>

#include <string>

// Returns the text of the exception that the call throws, or an empty text.
template <class TCall>
std::string ErrorOf(TCall call) {
    try {
        call();
        return "";
    } catch (const EDatabaseError& error) {
        return error.what();
    }
}

class TTestClient : public TKarteiDatabaseClient {
public:
    explicit TTestClient(const QString& databaseName) { Open(databaseName); }
    ~TTestClient() { Disconnect(); }

    void Open(const QString& databaseName) {
        Database = &GetDefaultSession().OpenDatabase(databaseName);
        Database->AddClient(*this);
    }
    void Disconnect() override {
        if (!Database) return;
        Database->RemoveClient(*this);
        GetDefaultSession().CloseDatabase(*std::exchange(Database, nullptr));
        if (OnClose) OnClose();
    }

    TKarteiDatabase* Database = nullptr;
    std::function<void()> OnClose;
};

// With TestDatabase::ThroughServer, returns a server and makes the session its client. Otherwise
// returns nullptr.
inline std::unique_ptr<kartei::TTestServer> ServerFor(TKarteiSession& session) {
    if (!kartei::TestDatabase::ThroughServer) return nullptr;
    auto server = std::make_unique<kartei::TTestServer>();
    session.SetSessionType(stRemote);
    session.SetRemotePort(server->Port());
    session.SetRemoteEncryptionPassword(kartei::TTestServer::EncryptPassword);
    session.SetRemoteUser("Admin");
    session.SetRemotePassword(kartei::TTestServer::Password);
    return server;
}

class EngineComponents : public testing::Test {
protected:
    EngineComponents() {
        Session.SetPrivateDir(QString::fromStdString(PrivateFolder / ""));
        Server = ServerFor(Session);
        if (Server) Server->Configuration().ModifyDatabase("WK", "", Folder / "");
    }

    // The name of the database that a table uses.
    QString Path(const std::string& name = "") const {
        return Server && name.empty() ? "WK" : QString::fromStdString(Folder / name);
    }
    void CreateTable(TKarteiDatabase& database, const std::string& name) {
        kartei::TKarteiDatabaseManager& manager = *database.Handle();
        manager.CloseTable(manager.CreateTable(
            name, kartei::TestTable().Field("Nr", kartei::dtInteger).Definition, {}));
    }

    TTempFolder Folder;
    TTempFolder PrivateFolder; // for temporary tables
    std::unique_ptr<kartei::TTestServer> Server;
    TKarteiEngine Engine;
    TKarteiSession& Session = Engine.DefaultSession();
};
