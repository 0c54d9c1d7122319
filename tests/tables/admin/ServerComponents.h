// The program's engine as a server, and remote sessions of the same program that connect to it.
#pragma once

#include "../engine/EngineComponents.h"
#include "support/engine/TestServer.h"

// Port numbers are looked up at the time of the call, so a test can make several sessions that
// reach the same engine through its own server.
class ServerComponents : public EngineComponents {
protected:
    ServerComponents() {
        Engine.Handle().CreateServer = kartei::CreateServerManager;
        // This is a local copy: what MakeServer changes in it takes effect only through
        // SetSettings.
        kartei::TKarteiEngineSettings settings = Engine.Settings();
        kartei::TTestServer::MakeServer(settings, Folder / "");
        Engine.SetSettings(settings);
    }

    std::unique_ptr<TKarteiSession> Connect(kartei::TKarteiPort port,
                                            const QString& user = "Admin") {
        // The server belongs to this engine, so the engine must run before a session can connect
        // to it.
        Engine.SetActive(true);
        auto session = std::make_unique<TKarteiSession>();
        session->SetAutoSessionName(true);
        session->SetSessionType(stRemote);
        session->SetRemotePort(ServerManagerOf(Engine.Handle()).PortNumber(port));
        session->SetRemoteEncryption(true);
        session->SetRemoteUser(user);
        session->SetRemotePassword(kartei::TTestServer::Password);
        session->Open();
        return session;
    }
};
