// Components that stand for sessions and databases of the engine while its events are handled. Each
// is made at its first need and ends with what it stands for.
#include "engine/files/PathNames.h"
#include "engine/session/SessionManager.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Dataset.h"
#include "tables/engine/DatabaseNames.h"
#include "tables/engine/KarteiDatabase.h"

using namespace kartei;

namespace {

// What handlers have left open is closed while the engine's session is still there.
struct TSessionProxy {
    std::shared_ptr<TKarteiSession> Session = std::make_shared<TKarteiSession>();

    ~TSessionProxy() {
        try {
            Session->Close();
        } catch (...) {
            TDataSet::HandleException();
        }
    }
};

struct TDatabaseProxy {
    std::shared_ptr<TKarteiSession> Session; // has to outlast its databases
    TKarteiDatabase Database;

    explicit TDatabaseProxy(const TSessionProxy& owner)
        : Session(owner.Session), Database(*Session) {}
};

TSessionProxy& KeptBy(TKarteiSessionManager& session) {
    if (!session.CallbackObject) session.CallbackObject = std::make_shared<TSessionProxy>();
    return *static_cast<TSessionProxy*>(session.CallbackObject.get());
}

} // namespace

// The engine takes its own request for passwords back when the handler has returned.
TKarteiSession& TKarteiSession::ProxyOf(TKarteiSessionManager& session) {
    TKarteiSession& proxy = *KeptBy(session).Session;
    if (proxy.handle_ != &session) {
        proxy.Close();
        proxy.BindHandle(session);
    }
    if (session.InsideEngine()) {
        session.OnPassword = [&proxy, former = session.OnPassword] {
            return proxy.OnPassword ? proxy.OnPassword(proxy) : former && former();
        };
    }
    return proxy;
}

// Tables find their session by its name, so no other one may have it.
void TKarteiSession::BindHandle(TKarteiSessionManager& session) {
    CheckInactive();
    {
        const std::lock_guard lock(engine_.sessionsSection_);
        sessionName_.clear();
        QString name = FromAnsi(session.Name);
        while (engine_.FindSession(name)) name += '_';
        sessionName_ = name;
    }
    privateDir_ = QString::fromStdString(session.PrivateDirectory());
    forceBufferFlush_ = session.ForceBufferFlush;
    strictChangeDetection_ = session.StrictChangeDetection;
    lockRetryCount_ = session.LockRetries;
    lockWaitTime_ = session.LockWait;
    lockProtocol_ = session.LockProtocol;
    progressSteps_ = session.Progress;
    KeepConnections = false; // the owner of the session knows nothing of them
    handle_ = &session;
    isBound_ = true;
}

TKarteiDatabase& TKarteiDatabase::ProxyOf(TKarteiDatabaseManager& database) {
    TKarteiSession::ProxyOf(database.Session());
    if (!database.CallbackObject) {
        database.CallbackObject = std::make_shared<TDatabaseProxy>(KeptBy(database.Session()));
    }
    TKarteiDatabase& proxy = static_cast<TDatabaseProxy*>(database.CallbackObject.get())->Database;
    if (proxy.handle_ != &database) {
        proxy.Close();
        proxy.BindHandle(database);
    }
    return proxy;
}

// Of a folder the engine keeps only the beginning as the name.
void TKarteiDatabase::BindHandle(TKarteiDatabaseManager& database) {
    CheckClosed();
    directory_ = FolderName(QString::fromStdString(database.Directory()));
    const bool isFolder = IsPathName(database.Name()) || database.Name().empty();
    databaseName_ = isFolder ? directory_ : QString::fromStdString(database.Name());
    handle_ = &database;
    isBound_ = true;
}
