#include "tables/engine/KarteiEngine.h"

#include "engine/expression/ParamRecord.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/Locales.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Dataset.h"
#include "tables/dataset/FirstFailure.h"
#include "tables/engine/KarteiSession.h"

#include <QScopeGuard>

namespace {

TKarteiEngine* theEngine = nullptr;

// Returns a function that converts the texts among its arguments and calls the current handler.
template <class TResult, class... TArguments>
auto Forwarder(const std::function<TResult(TArguments...)>& handler) {
    return [&handler](auto&&... values) {
        return handler ? handler(FromAnsiIfText(values)...) : TResult();
    };
}

} // namespace

TKarteiEngine& GetDefaultEngine() {
    if (!theEngine) throw EDatabaseError("The program has no table engine");
    return *theEngine;
}

TKarteiSession& GetDefaultSession() {
    return GetDefaultEngine().DefaultSession();
}

TKarteiEngine::TKarteiEngine() {
    theEngine = this;
    OnCloseSessions = [this] { CloseSessions(); };
    ForwardRecordEvents();
    ForwardDatabaseEvents();
    ForwardFunctionAndTextIndexEvents();
    InstallCipherAndCompression();
    ForwardServerEvents();
    ownSessions_.push_back(std::make_unique<TKarteiSession>(*this));
    DefaultSession().SetSessionName("Default");
}

TKarteiEngine::~TKarteiEngine() {
    try {
        SetActive(false);
    } catch (...) {
        TDataSet::HandleException();
    }
    OnCloseSessions = nullptr;
    while (!ownSessions_.empty()) ownSessions_.pop_back();
    theEngine = nullptr;
}

void TKarteiEngine::ForwardServerEvents() {
    kartei::TKarteiEngineEvents& events = Handle().Events;
    events.OnServerStart = Forwarder(OnServerStart);
    events.OnServerStop = Forwarder(OnServerStop);
    events.OnServerLogEvent = Forwarder(OnServerLogEvent);
    events.OnServerLogCount = Forwarder(OnServerLogCount);
    events.OnServerLogRecord = Forwarder(OnServerLogRecord);
    events.OnServerConnect = Forwarder(OnServerConnect);
    events.OnServerReconnect = Forwarder(OnServerReconnect);
    events.OnServerLogin = Forwarder(OnServerLogin);
    events.OnServerLogout = Forwarder(OnServerLogout);
    events.OnServerDisconnect = Forwarder(OnServerDisconnect);
    events.OnServerScheduledEvent = Forwarder(OnServerScheduledEvent);
    events.OnServerProcedure = [this](kartei::TKarteiSessionManager& client,
                                      const std::string& name,
                                      const kartei::TKarteiParamRecord& params) {
        if (!OnServerProcedure) return kartei::TKarteiParamRecord();
        TKarteiSession& session = TKarteiSession::EnsureProxyOf(client);
        session.RemoteParams.Unpack(params);
        OnServerProcedure(session, FromAnsi(name));
        return session.RemoteParams.Pack();
    };
}

kartei::TKarteiEngineManager& TKarteiEngine::ActiveEngine() {
    CheckActive();
    return Handle();
}

// --- Sessions ---

void TKarteiEngine::AddSession(TKarteiSession& session) {
    const std::lock_guard lock(sessionsSection_);
    sessions_.push_back(&session);
}

void TKarteiEngine::RemoveSession(TKarteiSession& session) {
    const std::lock_guard lock(sessionsSection_);
    std::erase(sessions_, &session);
}

int TKarteiEngine::SessionCount() const {
    const std::lock_guard lock(sessionsSection_);
    return static_cast<int>(sessions_.size());
}

TKarteiSession& TKarteiEngine::Sessions(int index) const {
    const std::lock_guard lock(sessionsSection_);
    return *sessions_.at(static_cast<std::size_t>(index));
}

TKarteiSession* TKarteiEngine::FindSession(const QString& name) const {
    if (name.isEmpty()) return &DefaultSession();
    const std::lock_guard lock(sessionsSection_);
    for (TKarteiSession* session : sessions_) {
        if (session->SessionName().compare(name, Qt::CaseInsensitive) == 0) return session;
    }
    return nullptr;
}

TKarteiSession& TKarteiEngine::GetSessionByName(const QString& name) const {
    if (TKarteiSession* session = FindSession(name)) return *session;
    throw EDatabaseError(QString("Session name '%1' is not valid").arg(name).toStdString());
}

QStringList TKarteiEngine::GetSessionNames() const {
    const std::lock_guard lock(sessionsSection_);
    QStringList names;
    for (const TKarteiSession* session : sessions_) names.append(session->SessionName());
    return names;
}

TKarteiSession& TKarteiEngine::OpenSession(const QString& name) {
    std::unique_lock lock(sessionsSection_);
    TKarteiSession* session = FindSession(name);
    if (!session) {
        session = ownSessions_.emplace_back(std::make_unique<TKarteiSession>(*this)).get();
        session->SetSessionName(name);
    }
    lock.unlock();
    session->Open();
    return *session;
}

// No session can be opened meanwhile, since the engine is about to delete all of them.
void TKarteiEngine::CloseSessions() {
    const std::lock_guard lock(sessionsSection_);
    stopping_ = true;
    const auto done = qScopeGuard([this] { stopping_ = false; });
    TFirstFailure failure;
    for (std::size_t i = sessions_.size(); i-- > 0;) {
        if (i < sessions_.size()) failure.Try([&] { sessions_[i]->Close(); });
    }
    failure.Raise();
}

int TKarteiEngine::FindUnusedSessionNumber() const {
    const auto isTaken = [this](int number) {
        return std::any_of(sessions_.begin(), sessions_.end(), [=](const TKarteiSession* session) {
            return session->sessionNumber_ == number;
        });
    };
    int number = 0;
    while (isTaken(number)) ++number;
    return number;
}

// --- Locales ---

bool TKarteiEngine::IsValidLocale(int localeID) const {
    CheckActive();
    return kartei::IsValidLocaleID(localeID);
}

bool TKarteiEngine::IsValidLocaleConstant(const QString& name) const {
    CheckActive();
    return kartei::IsValidLocaleConstant(ToAnsi(name));
}

int TKarteiEngine::ConvertLocaleConstantToID(const QString& name) const {
    CheckActive();
    return kartei::ConvertLocaleConstantToID(ToAnsi(name));
}

QString TKarteiEngine::ConvertIDToLocaleConstant(int localeID) const {
    CheckActive();
    return FromAnsi(kartei::ConvertIDToLocaleConstant(localeID));
}

QStringList TKarteiEngine::GetLocaleNames() const {
    CheckActive();
    QStringList names;
    for (const kartei::TKarteiLocale& locale : kartei::GetLocales()) {
        names.append(FromAnsi(locale.Name));
    }
    return names;
}
