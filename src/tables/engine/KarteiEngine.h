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

#include "engine/session/EngineInstance.h"
#include "engine/support/EngineError.h"

#include <QString>
#include <QStringList>

#include <memory>
#include <vector>

class TKarteiSession;

// What fails inside the engine. What its components refuse is a plain EDatabaseError.
using kartei::EKarteiEngineError;

class TKarteiEngine : public kartei::TKarteiEngineInstance {
public:
    static constexpr const char* EngineVersion = "4.51 Build 1";

    TKarteiEngine();
    ~TKarteiEngine();

    // --- Sessions. Letter case doesn't count in their names ---

    TKarteiSession& DefaultSession() const { return *sessions_.front(); }
    int SessionCount() const { return static_cast<int>(sessions_.size()); }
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

private:
    friend class TKarteiSession;
    void AddSession(TKarteiSession& session) { sessions_.push_back(&session); }
    void RemoveSession(TKarteiSession& session) { std::erase(sessions_, &session); }
    int FreeSessionNumber() const; // the lowest one, from 0
    void CloseSessions();

    bool stopping_ = false;
    std::vector<TKarteiSession*> sessions_; // the default session is the first
    std::vector<std::unique_ptr<TKarteiSession>> ownSessions_;
};

// Raise EDatabaseError while there is no engine.
TKarteiEngine& GetDefaultEngine();
TKarteiSession& GetDefaultSession();
