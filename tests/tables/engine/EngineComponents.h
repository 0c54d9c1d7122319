// A folder, an engine with its default session, and users of databases as tables are.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/TestServer.h"
#include "tables/engine/KarteiDatabase.h"

#include <gmock/gmock.h>

#include <string>

// The text of the error that the call ends with, empty when it ends well.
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

// With TestDatabase::ThroughServer: a server, and the session as its client. Else null.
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

    // As a table names it.
    QString Path(const std::string& name = "") const {
        return Server && name.empty() ? "WK" : QString::fromStdString(Folder / name);
    }
    void CreateTable(TKarteiDatabase& database, const std::string& name) {
        kartei::TKarteiDatabaseManager& manager = *database.Handle();
        manager.CloseTable(manager.CreateTable(
            name, kartei::TestTable().Field("Nr", kartei::dtInteger).Definition, {}));
    }

    TTempFolder Folder;
    TTempFolder PrivateFolder; // of temporary tables
    std::unique_ptr<kartei::TTestServer> Server;
    TKarteiEngine Engine;
    TKarteiSession& Session = Engine.DefaultSession();
};
