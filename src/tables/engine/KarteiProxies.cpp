// The session and database objects that handlers of engine events get. They are created when first
// needed, and deleted with the engine's session or database.
#include "engine/files/PathNames.h"
#include "engine/session/SessionManager.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Dataset.h"
#include "tables/engine/DatabaseNames.h"
#include "tables/engine/KarteiDatabase.h"

using namespace kartei;

namespace {

// The session object that event handlers get. Its destructor closes what handlers have left open.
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
    std::shared_ptr<TKarteiSession> Session; // must outlive Database
    TKarteiDatabase Database;

    explicit TDatabaseProxy(const TSessionProxy& owner)
        : Session(owner.Session), Database(*Session) {}
};

TSessionProxy& SessionProxyOf(TKarteiSessionManager& session) {
    if (!session.CallbackObject) session.CallbackObject = std::make_shared<TSessionProxy>();
    return *static_cast<TSessionProxy*>(session.CallbackObject.get());
}

} // namespace

TKarteiSession& TKarteiSession::EnsureProxyOf(TKarteiSessionManager& session) {
    TKarteiSession& proxy = *SessionProxyOf(session).Session;
    if (proxy.handle_ != &session) {
        proxy.Close();
        proxy.BindHandle(session);
    }
    // While an event handler runs, the engine asks the proxy's OnPassword for passwords, if set.
    if (session.InsideEngine()) {
        session.OnPassword = [&proxy, former = session.OnPassword] {
            return proxy.OnPassword ? proxy.OnPassword(proxy) : former && former();
        };
    }
    return proxy;
}

// Makes this object a proxy of the engine's session, with a unique name by which tables find it.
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
    KeepConnections = false; // the owner of the session doesn't know of these connections
    handle_ = &session;
    isBound_ = true;
}

TKarteiDatabase& TKarteiDatabase::EnsureProxyOf(TKarteiDatabaseManager& database) {
    TKarteiSession::EnsureProxyOf(database.Session());
    if (!database.CallbackObject) {
        database.CallbackObject =
            std::make_shared<TDatabaseProxy>(SessionProxyOf(database.Session()));
    }
    TKarteiDatabase& proxy = static_cast<TDatabaseProxy*>(database.CallbackObject.get())->Database;
    if (proxy.handle_ != &database) {
        proxy.Close();
        proxy.BindHandle(database);
    }
    return proxy;
}

// Names a folder's proxy after the full path, since the engine truncates a long database.Name().
void TKarteiDatabase::BindHandle(TKarteiDatabaseManager& database) {
    CheckClosed();
    directory_ = NormalizeFolder(QString::fromStdString(database.Directory()));
    const bool isFolder = IsPathName(database.Name()) || database.Name().empty();
    databaseName_ = isFolder ? directory_ : QString::fromStdString(database.Name());
    handle_ = &database;
    isBound_ = true;
}
