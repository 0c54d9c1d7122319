/*
 * Calls a request's handler in the way its signature demands. Run visits the rule's handler with
 * TRunHandler. For a handler with a second parameter, this reads a handle, finds the object in the
 * session and checks the rule's right on the object's database. The handler is called last, so a
 * failed lookup or check ends the request before any work is done.
 */
#include "engine/remote/server/requests/Request.h"

#include "engine/cursor/Cursor.h"
#include "engine/remote/server/ServerThread.h"
#include "engine/sql/StatementManager.h"

namespace kartei {

namespace {

struct TRunHandler {
    TKarteiRequest& Request;
    std::optional<TDatabaseRight> Right;

    void operator()(void (*handler)(TKarteiRequest&)) const { handler(Request); }
    void operator()(void (*handler)(TKarteiRequest&, TKarteiDatabaseManager&)) const {
        // Consumes the handle, so the handler's first Get returns the value after it.
        TKarteiDatabaseManager& database = Request.Session().FindDatabase(Request.Get<int>());
        Check(database);
        handler(Request, database);
    }
    void operator()(void (*handler)(TKarteiRequest&, TKarteiCursor&)) const {
        TKarteiCursor& cursor = Request.Session().FindCursor(Request.Get<int>());
        Check(cursor.DatabaseManager());
        handler(Request, cursor);
    }
    void operator()(void (*handler)(TKarteiRequest&, TKarteiStatementManager&)) const {
        auto& statement = Request.Session().FindStatementManager(Request.Get<int>());
        Check(statement.Database());
        handler(Request, statement);
    }

    void Check(const TKarteiDatabaseManager& database) const {
        if (Right) Request.Session().CheckRight(database, *Right);
    }
};

} // namespace

TKarteiServerSession& TKarteiRequest::Session() const {
    // The cast throws std::bad_cast if the request belongs to another kind of session.
    return dynamic_cast<TKarteiServerSession&>(FSession);
}

void TKarteiRequest::Log(const std::string& text) const {
    TKarteiLogRecord details = FSession.Thread()->BuildLogRecord();
    details.ClientUser = UserName();
    Server().LogEvent(lcInformation, leNone, text, details);
}

void TKarteiRequest::Run(const TKarteiRequestRule& rule) {
    std::visit(TRunHandler{*this, rule.Right}, rule.Handler);
}

} // namespace kartei
