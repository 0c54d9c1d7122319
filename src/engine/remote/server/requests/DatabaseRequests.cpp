/*
 * Answers the requests that open and close databases, list their tables, run transactions and
 * manage passwords. OpenDatabase() replies with a handle, and the handlers with a database
 * parameter work on a database that is already open. The password handlers need just the session.
 * Optional items are read by client version, so that older clients can still be served.
 */
#include "engine/remote/server/requests/CursorReplies.h"

namespace kartei {

namespace {

void OpenDatabase(TKarteiRequest& request) {
    std::string name;
    bool keepTablesOpen = false;
    // Clients older than KeepTablesOpenVersion don't send the flag, and it stays false for them.
    request.In.Unpack(name, Since(KeepTablesOpenVersion, keepTablesOpen));
    const TKarteiDatabaseManager& database = request.Session().OpenDatabase(name, keepTablesOpen);
    request.Reply(database.Handle(), database.ReadOnly());
}

void CloseDatabase(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    request.Session().CloseDatabase(database);
}

void ListTableNames(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    request.Reply(database.ListTableNames());
}

void TableExists(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    request.Reply(database.TableExists(UnpackTableName(request)));
}

// Transactions

void StartTransaction(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    int count = 0;
    // An older client sends no count, so it stays 0 and StartTransaction() gets an empty list. A
    // newer client may send 2 and then two table names.
    request.In.Unpack(Since(RestrictedTransactionVersion, count));
    database.StartTransaction(UnpackTableNames(request, count));
}

// Ignores releaseLocks: a commit always releases the locks.
void CommitTransaction(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    // Both flags have to be read, although one is ignored: without the first, its value would end
    // up in forceFlush.
    const auto [releaseLocks, forceFlush] = request.Get<bool, bool>();
    database.CommitTransaction(forceFlush);
}

void RollbackTransaction(TKarteiRequest&, TKarteiDatabaseManager& database) {
    database.RollbackTransaction();
}

// Passwords

void AddPassword(TKarteiRequest& request) {
    request.Session().SessionManager().AddPassword(request.Get<std::string>());
}

void DeletePassword(TKarteiRequest& request) {
    request.Session().SessionManager().DeletePassword(request.Get<std::string>());
}

void DeleteAllPasswords(TKarteiRequest& request) {
    request.Session().SessionManager().DeleteAllPasswords();
}

const TKarteiRequestRule Rules[] = {
    {REQUEST_OPENDATADIR, NoRight, OpenDatabase},
    {REQUEST_CLOSEDATADIR, NoRight, CloseDatabase},
    {REQUEST_GETTABLENAMES, NoRight, ListTableNames},
    {REQUEST_TABLEEXISTS, NoRight, TableExists},
    {REQUEST_STARTTRANS, NoRight, StartTransaction},
    {REQUEST_COMMITTRANS, NoRight, CommitTransaction},
    {REQUEST_ROLLBACKTRANS, NoRight, RollbackTransaction},
    {REQUEST_ADDPASSWORD, NoRight, AddPassword, OnMainPort | InCallbacks},
    {REQUEST_DELPASSWORD, NoRight, DeletePassword, OnMainPort | InCallbacks},
    {REQUEST_DELALLPASSWORDS, NoRight, DeleteAllPasswords, OnMainPort | InCallbacks},
};

} // namespace

TKarteiRequestRules DatabaseRequests() {
    return Rules;
}

} // namespace kartei
