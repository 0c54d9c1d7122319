// The actions of a second process on the tables of a folder.

#include "TestTables.h"
#include "support/engine/SecondProcess.h"

#include <iterator>
#include <sstream>

using namespace kartei;

namespace {

// Set by the action "database", which must come first, since the other actions reach their tables
// through it.
TKarteiDatabaseManager* database = nullptr;

TKarteiTableManager& Table(const std::string& name) {
    static std::map<std::string, TKarteiTableManager*> tables;
    TKarteiTableManager*& table = tables[name];
    // Each table is opened once and stays open, so its locks last from one action to the next. If
    // OpenTable throws, the entry stays null and the next action tries again.
    if (!table) table = &database->OpenTable(name, {});
    return *table;
}

// Splits at white space, so "2 3" gives two words and an empty text gives an empty list.
std::vector<std::string> Words(const std::string& text) {
    std::istringstream words(text);
    return {std::istream_iterator<std::string>(words), {}};
}

// Functions that return a bool tell whether the table was changed.
template <class TRun>
void Register(const std::string& name, TRun run) {
    // The constructor registers the action, so the object itself can be temporary. The function is
    // copied because it is called long after Register has returned.
    TPeerAction(name, [run](const TPeerArguments& a) -> std::string {
        using TResult = decltype(run(a));
        if constexpr (std::is_void_v<TResult>) {
            run(a);
            return "done";
        } else if constexpr (std::is_same_v<TResult, bool>) {
            return run(a) ? "changed" : "done";
        } else {
            return run(a);
        }
    });
}

using TArgs = const TPeerArguments&;

// Initialising this constant runs the lambda, which registers the actions.
const bool isRegistered = [] {
    Register("database", [](TArgs a) {
        // Static, because the session and its database must outlive this action.
        static TKarteiEngineManager engine;
        engine.ReadLockTimeout = engine.WriteLockTimeout = engine.TransLockTimeout = 1;
        engine.Initialize();
        TKarteiSessionManager& session = engine.StartSession();
        session.LockWait = 10;
        database = &session.OpenDatabase("WK", a[0], false, false);
    });
    Register("open", [](TArgs a) {
        return std::string(Table(a[0]).MissingIndex() ? "missing index" : "open");
    });
    Register("write", [](TArgs a) {
        for (const std::string& number : Words(a[1])) WriteNumber(Table(a[0]), stoi(number));
    });
    Register("read", [](TArgs a) { return ReadNumbers(Table(a[0])); });
    Register("lock record", [](TArgs a) {
        const bool changed = Table(a[0]).LockRecord(stoi(a[1]));
        // Gives back the read lock that LockRecord leaves behind, so that only the record stays
        // locked and others can write.
        Table(a[0]).ReadUnlockTable();
        return changed;
    });
    Register("unlock record", [](TArgs a) { Table(a[0]).UnlockRecord(stoi(a[1])); });
    Register("lock table", [](TArgs a) { return Table(a[0]).LockTable(); });
    Register("unlock table", [](TArgs a) { Table(a[0]).UnlockTable(); });
    // The result isn't passed on, so the answer is "done" even if the semaphore was taken.
    Register("lock semaphore", [](TArgs a) { Table(a[0]).LockSemaphore(stoi(a[1])); });
    Register("start", [](TArgs a) { database->StartTransaction(Words(a[0])); });
    Register("commit", [](TArgs) { database->CommitTransaction(false); });
    Register("rollback", [](TArgs) { database->RollbackTransaction(); });
    // Runs transactions that lock the given tables. Each of them adds a number to two tables.
    Register("write pairs", [](TArgs a) {
        for (int i = 0; i < stoi(a[1]); i++) {
            database->StartTransaction(Words(a[0]));
            // Both numbers belong to one transaction, so others should find them in both tables or
            // in neither.
            WriteNumber(Table("Kat"), i);
            WriteNumber(Table("Uhr"), i);
            database->CommitTransaction(false);
        }
    });
    return true;
}();

} // namespace
