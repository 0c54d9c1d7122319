// Runs an engine for one test, with a session and a temporary folder for tables. Locks time out
// after a second.
#pragma once

#include "engine/session/EngineInstance.h"
#include "engine/session/SessionManager.h"
#include "support/engine/TempFolder.h"

#include <gtest/gtest.h>

class EngineFixture : public testing::Test {
protected:
    EngineFixture() {
        kartei::TKarteiEngineSettings settings;
        settings.ReadLockTimeout = settings.WriteLockTimeout = settings.TransLockTimeout = 1;
        Instance.SetSettings(settings);
        Instance.SetActive(true);
        Session = StartSession();
    }

    // Starts the session of another user.
    kartei::TKarteiSessionManager* StartSession() {
        kartei::TKarteiSessionManager& session = Engine.StartSession();
        session.SetPrivateDirectory(Folder / "");
        session.LockRetries = 10;
        return &session;
    }

    TTempFolder Folder;
    kartei::TKarteiEngineInstance Instance;
    kartei::TKarteiEngineManager& Engine = Instance.Handle();
    kartei::TKarteiSessionManager* Session = nullptr; // dangling once a test stops the engine
};
