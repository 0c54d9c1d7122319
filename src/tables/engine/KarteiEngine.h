// The program's table engine with its sessions.
//
//     TKarteiEngine engine; // in main, before the first window
//     kartei::TKarteiEngineSettings settings = engine.Settings();
//     settings.LockFileName = "tessari.znlc";
//     engine.SetSettings(settings);
//     engine.DefaultSession().Open(); // starts the engine too
//
// With it comes the session "Default", which everything uses that names no other. Stopping the
// engine closes all sessions with their tables; they open again at their next use. All sessions,
// databases and tables end before the engine itself does.
#pragma once

#include "engine/remote/protocol/LogRecord.h"
#include "engine/session/EngineInstance.h"
#include "engine/support/EngineError.h"

#include <QString>
#include <QStringList>

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

class TKarteiSession;

// What fails inside the engine. What its components refuse is a plain EDatabaseError.
using kartei::EKarteiEngineError;

using TLogRecord = kartei::TKarteiLogRecord;

class TKarteiEngine : public kartei::TKarteiEngineInstance {
public:
    static constexpr const char* EngineVersion = "4.51 Build 1";

    TKarteiEngine();
    ~TKarteiEngine();

    // --- Sessions. Letter case doesn't count in their names. Any thread may have its own ---

    TKarteiSession& DefaultSession() const { return Sessions(0); }
    int SessionCount() const;
    TKarteiSession& Sessions(int index) const;
    TKarteiSession* FindSession(const QString& name) const;      // nullptr when there is none
    TKarteiSession& GetSessionByName(const QString& name) const; // raises then
    QStringList GetSessionNames() const;
    // Opens it; a new one belongs to the engine.
    TKarteiSession& OpenSession(const QString& name);

    // --- Locales: the orders that the texts of a table can have. Only while the engine runs ---

    bool IsValidLocale(int localeID) const;
    bool IsValidLocaleConstant(const QString& name) const;
    int ConvertLocaleConstantToID(const QString& name) const; // 0 for an unknown one
    QString ConvertIDToLocaleConstant(int localeID) const;
    QStringList GetLocaleNames() const;

    // --- As a server (EngineType among the settings) ---

    // Set them before the engine starts. They run on the server's own threads and several at once,
    // so they must not touch windows, or tables of other threads; only the three of the log come
    // one at a time. For the rest see engine/session/EngineEvents.h.
    using TUserData = kartei::TKarteiEngineEvents::TUserData;
    std::function<void()> OnServerStart;
    std::function<void()> OnServerStop;
    std::function<void(const TLogRecord& record)> OnServerLogEvent;
    std::function<int()> OnServerLogCount;
    std::function<TLogRecord(int number)> OnServerLogRecord;
    std::function<void(bool isEncrypted, const QString& address, TUserData& userData)>
        OnServerConnect;
    std::function<void(bool isEncrypted, const QString& address, const TUserData& userData)>
        OnServerReconnect;
    std::function<void(const QString& userName, const TUserData& userData)> OnServerLogin;
    std::function<void(TUserData& userData)> OnServerLogout;
    std::function<void(const TUserData& userData, const QString& lastAddress)> OnServerDisconnect;

private:
    friend class TKarteiSession;
    void AddSession(TKarteiSession& session);
    void RemoveSession(TKarteiSession& session);
    int FreeSessionNumber() const; // the lowest one, from 0
    void CloseSessions();
    void ForwardServerEvents();

    std::atomic<bool> stopping_ = false;
    // Of the two lists, the names and numbers in them, and of opening the default session.
    mutable kartei::TKarteiCriticalSection sessionsSection_;
    std::vector<TKarteiSession*> sessions_; // the default session is the first
    std::vector<std::unique_ptr<TKarteiSession>> ownSessions_;
};

// Raise EDatabaseError while there is no engine.
TKarteiEngine& GetDefaultEngine();
TKarteiSession& GetDefaultSession();
