/*
 * Implements the test requests and registers them with the server's known requests as the program
 * starts. A rule ties a request code to the right it needs, its handler and, for some, the places
 * where it is allowed. Handlers read their values from the request in the order in which the
 * client packed them, and write their results with Reply. Requests can run on several server
 * threads, so the last callback answer and the creation of the table have a lock each.
 */
#include "TestRequests.h"

#include "base/Abort.h"
#include "engine/remote/client/RepeatableRequests.h"
#include "engine/remote/server/requests/Request.h"

namespace kartei {

namespace {

std::mutex answerSection, creationSection;
std::string lastAnswer;

void EchoBytes(TKarteiRequest& request) {
    request.Reply(request.Get<TKarteiBytes>());
}

// Writes part of a reply and a log text before it throws, so the error has to be reported although
// a reply was already begun. Codes 0 and 1 are taken by the two special cases, and others go to
// RaiseError.
void RaiseAsked(TKarteiRequest& request) {
    const int code = request.Get<int>();
    request.Reply("half a reply");
    request.LogData = "SELECT";
    if (code == 0) throw EError("Größe");
    if (code == 1) Abort();
    RaiseError(code,
               {"/srv/wk/Teiln.dat", "WK", "Nr", "Name", "text", 3, 4, 0, "", "Anna", "P", "E"});
}

void ReplyParams(TKarteiRequest& request) {
    const TKarteiSessionManager& session = request.Session().SessionManager();
    request.Reply(session.Name, session.UserAddress, session.ForceBufferFlush,
                  session.StrictChangeDetection, session.LockRetries, session.LockWait,
                  session.LockProtocol, session.Progress);
}

void OpenTeiln(TKarteiRequest& request) {
    auto& database = request.Session().OpenDatabase(request.Get<std::string>(), false);
    // The lock lives until the end of the if statement, so it covers both the check and the
    // creation. Otherwise two sessions could both find the table missing and both try to create
    // it.
    if (const std::lock_guard lock(creationSection); !database.TableExists("Teiln")) {
        const TestTable table = TestTable().Field("Nr", dtInteger);
        database.CloseTable(database.CreateTable("Teiln", table.Definition, {}));
    }
    TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
    cursor.SetTableName("Teiln");
    cursor.OpenCursor();
    // The order must match the members of TRemoteTable, database first.
    request.Reply(database.Handle(), request.Session().AddCursor(cursor));
}

// Triggers one kind of callback and returns the two flags as digits. Kinds that yield no answer
// give "00".
std::string AskClient(TKarteiServerSession& session, TKarteiCallbackType type) {
    const TKarteiCallbacks& client = session.Callbacks();
    // For cbDataLost the flags start as true and false, so "10" means that both came back as they
    // were sent.
    bool first = type == cbDataLost, second = false;
    if (type == cbPassword) first = session.SessionManager().AskForPassword();
    // The filter callback sends no values, and the flag tells merely whether an answer came.
    if (type == cbFilter) first = session.SendCallback(type, [](TKarteiPacker&) {}).has_value();
    if (type == cbProgress) client.OnProgress(20);
    if (type == cbAbortProgress) client.OnAbortProgress(30, first);
    if (type == cbSteppedProgress) client.OnSteppedProgress("step", 40);
    if (type == cbLog) client.OnLog("line");
    if (type == cbDataLost) client.OnDataLost(dlFieldDeletion, "Nr", first, second);
    if (type == cbProcedureProgress)
        session.SessionManager().OnProcedureProgress("status", 70, first);
    return std::to_string(first) + std::to_string(second);
}

void SendCallback(TKarteiRequest& request) {
    // Written before the callback, so the client can check that a reply already begun survives it.
    request.Reply("before");
    const std::string answer = AskClient(request.Session(), request.Get<TKarteiCallbackType>());
    request.Reply(answer);
    const std::lock_guard lock(answerSection);
    lastAnswer = answer;
}

const TKarteiRequestRule Rules[] = {
    {Echo, NoRight, EchoBytes, OnMainPort | OnAdminPort | InCallbacks},
    {EchoInFilter, NoRight, EchoBytes, OnMainPort | InFilterCallbacks},
    {Fail, NoRight, RaiseAsked},
    {GetParams, NoRight, ReplyParams},
    {OpenTable, NoRight, OpenTeiln},
    {FreeCursor, NoRight,
     [](TKarteiRequest&, TKarteiCursor& cursor) { cursor.DatabaseManager().RemoveCursor(cursor); }},
    {Insert, drInsert,
     [](TKarteiRequest& request, TKarteiCursor& cursor) {
         // The cursor handle has already been taken from the request when the handler runs, so the
         // next value is the number.
         cursor.AppendRecord(TestRecord(cursor).Set("Nr", request.Get<int>()));
     }},
    {CountRecords, NoRight,
     [](TKarteiRequest& request, TKarteiCursor& cursor) {
         cursor.Refresh();
         request.Reply(cursor.RecordCount());
     }},
    {StartTransaction, drUpdate,
     [](TKarteiRequest&, TKarteiDatabaseManager& database) { database.StartTransaction(); }},
    {Commit, NoRight,
     [](TKarteiRequest&, TKarteiDatabaseManager& database) { database.CommitTransaction(false); }},
    {CallBack, NoRight, SendCallback},
    {WaitAtGate, NoRight,
     [](TKarteiRequest&) {
         // Tells the test that the request is now being served, and only then waits. The time
         // limit keeps a server thread from hanging forever if no one opens the gate.
         AtGate.Signal();
         Gate.WaitFor(60000);
     }},
};

// The initializer of this constant does the registration, so no test has to call it. The codes
// listed as repeatable are those whose handlers change no data.
const bool areAdded = [] {
    KnownRequests().Add(Rules);
    RepeatableRequests().insert({Echo, EchoInFilter, GetParams, CountRecords});
    return true;
}();

} // namespace

// Empties the stored answer as it returns it, so a second call gives an empty text until another
// CallBack has finished.
std::string LastAnswer() {
    const std::lock_guard lock(answerSection);
    return std::exchange(lastAnswer, {});
}

} // namespace kartei
