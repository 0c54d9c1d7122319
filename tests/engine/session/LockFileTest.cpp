/*
 * Tests how the users of a data folder number its tables and lock them against each other through
 * the lock file kartei.lck. An Opener is such a user within the test process; the folder actions
 * give a second process an Opener of its own, which keeps its locks between calls. The tests
 * compare the bytes of the file, ask for table numbers, or let one user hold a lock that another
 * one wants. A table's number also decides which bytes are locked for it, so all users must agree
 * on it.
 */
#include "TestTables.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/TempFolder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <future>

using namespace kartei;

namespace {

// A user of a data folder who waits up to a second for locks.
class Opener {
public:
    explicit Opener(const std::string& folder) {
        // The timeouts are set before the lock manager is constructed, so they already hold while
        // it opens the lock file.
        Engine.ReadLockTimeout = Engine.WriteLockTimeout = Engine.TransLockTimeout = 1;
        Locks = std::make_unique<TKarteiDatabaseLockManager>(Engine, folder, false, "WK");
    }

    // AddTable also finds a table that is already listed, so asking twice gives the same number.
    // Numbers start at 1.
    int Number(const std::string& table) { return Locks->AddTable(table).TableID(); }

    // Leaves the lock held, so that another user can run into it. An unknown kind takes nothing,
    // and the two kinds for the whole database ignore the table name.
    void Take(const std::string& kind, const std::string& table) {
        if (kind == "read") Locks->AddTable(table).ReadLock();
        if (kind == "write") Locks->AddTable(table).WriteLock(true);
        if (kind == "transaction") Locks->AddTable(table).TransLock();
        if (kind == "several") Locks->AcquireWriteLocks({&Locks->AddTable(table)});
        if (kind == "database") Locks->TransLockDatabase();
        if (kind == "all tables") Locks->TransWriteLockDatabase();
    }

    // Members are destroyed in reverse order, so the lock manager goes before the engine it was
    // constructed with.
    TKarteiEngineManager Engine;
    std::unique_ptr<TKarteiDatabaseLockManager> Locks;
};

// Lives in the second process from one action to the next. The action folder.open must come before
// folder.number, folder.add and folder.take, which dereference the pointer.
std::unique_ptr<Opener> peer;
const TPeerAction openAction("folder.open", [](const TPeerArguments& arguments) {
    peer = std::make_unique<Opener>(arguments[0]);
    return std::string(peer->Locks->ReadOnly() ? "read-only" : "open");
});
const TPeerAction numberAction("folder.number", [](const TPeerArguments& arguments) {
    return std::to_string(peer->Number(arguments[0]));
});
// Adds numbered names: "Dort" and "20" give Dort0 to Dort19.
const TPeerAction addAction("folder.add", [](const TPeerArguments& arguments) {
    for (int i = 0; i < std::stoi(arguments[1]); i++)
        peer->Number(arguments[0] + std::to_string(i));
    return std::string();
});
const TPeerAction takeAction("folder.take", [](const TPeerArguments& arguments) {
    peer->Take(arguments[0], arguments[1]);
    return std::string();
});
// Leaves a lock file half created: two of the header's eight bytes are written, and the static
// file stays open until the process ends.
const TPeerAction createAction("folder.create", [](const TPeerArguments& arguments) {
    static TKarteiEngineManager engine;
    static TKarteiEngineFile file(engine.Files);
    file.FileName = arguments[0] + engine.LockFileName;
    file.CreateFile();
    file.Write("\1\0", 2);
    return std::string();
});

// A file that can't be opened gives an empty string.
std::string Load(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The temporary stream is closed at the end of the statement, so the contents are in the file
// before the caller goes on.
void Store(const std::string& name, const std::string& contents = {}) {
    std::ofstream(name, std::ios::binary) << contents;
}

using std::string_literals::operator""s;
// A counter and a length of four bytes each come before the names, and each name follows its own
// length byte. The length includes its own four bytes: 4 + 4 + 4 + 5 = 17 = 0x11. The suffix s
// keeps the null bytes, at which a plain literal would end.
const std::string ThreeTables = "\5\0\0\0\x11\0\0\0\3Kat\3Uhr\4Lauf"s;

class LockFile : public testing::Test {
protected:
    // Declared first because the initialisers of Path and FileName use it.
    const TTempFolder Folder;
    const std::string Path = Folder / "";
    const std::string FileName = Folder / "kartei.lck";
};

} // namespace

TEST_F(LockFile, ListsTheTablesThatAreThere) {
    // Kat has three files but gets one entry, and it comes before Uhr although its files are
    // created later.
    for (const char* name : {"Uhr.dat", "Kat.dat", "Kat.idx", "Kat.txt"}) Store(Folder / name);
    Opener opener(Path);
    EXPECT_EQ(Load(FileName), "\1\0\0\0\x0c\0\0\0\3Kat\3Uhr"s);
    // Case and a trailing space don't matter. The new table goes to the end, so the others keep
    // their numbers; the counter rises from 1 to 2 and the length from 12 to 17.
    EXPECT_EQ(opener.Number("uhr "), 2);
    EXPECT_EQ(opener.Number("Lauf"), 3);
    EXPECT_EQ(Load(FileName), "\2\0\0\0\x11\0\0\0\3Kat\3Uhr\4Lauf"s);
    EXPECT_EQ(Opener(Path).Number("Lauf"), 3);
}

TEST_F(LockFile, RemainingTablesKeepTheirNumbersAfterACrash) {
    const struct {
        std::size_t length;
        int kat, uhr, lauf; // their numbers, if requested in the order Lauf, Uhr, Kat
    } cases[] = {{21, 1, 2, 3}, {20, 1, 2, 3}, {17, 1, 2, 3}, {15, 1, 3, 2},
                 {12, 1, 3, 2}, {11, 3, 2, 1}, {3, 3, 2, 1},  {0, 3, 2, 1}};
    // Cuts the 21 bytes of ThreeTables short. 20 or 17 bytes damage only the entry of Lauf, which
    // gets 3 again as the next free number. With 15 bytes, Uhr is cut as well; Lauf is asked for
    // first and takes 2, which leaves 3 for Uhr. With 11 bytes or fewer no entry is whole, so the
    // order of the requests decides.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.length);
        Store(FileName, ThreeTables.substr(0, c.length));
        Opener opener(Path);
        EXPECT_EQ(opener.Number("Lauf"), c.lauf);
        EXPECT_EQ(opener.Number("Uhr"), c.uhr);
        EXPECT_EQ(opener.Number("Kat"), c.kat);
        // This user asks in another order, so it gets the same numbers only if the first one has
        // written them to the file.
        Opener next(Path);
        EXPECT_EQ(next.Number("Kat"), c.kat);
        EXPECT_EQ(next.Number("Lauf"), c.lauf);
    }
}

TEST_F(LockFile, HasRoomFor4096Tables) {
    std::string list;
    // The names 1001 to 5095, each four characters long, fill all places but one.
    for (int i = 1; i <= 4095; i++) list += "\4" + std::to_string(1000 + i).substr(0, 4);
    // The counter starts at its highest value, so adding Kat must restart it at 1 instead of
    // letting it overflow.
    const std::int32_t header[] = {INT32_MAX, std::int32_t(list.size() + 4)};
    Store(FileName, std::string(reinterpret_cast<const char*>(header), 8) + list);
    Opener opener(Path);
    EXPECT_EQ(opener.Number("Kat"), 4096);
    EXPECT_EQ(Load(FileName).substr(0, 4), "\1\0\0\0"s); // the numbering starts again
    EXPECT_EQ(EngineErrorOf([&] { opener.Number("Uhr"); }), KARTEI_DATABASEFULL);

    TKarteiEngineManager engine;
    TKarteiEngineFile file(engine.Files);
    file.InMemory = true;
    // Creates 4097 tables in memory, one more than there is room for.
    for (int i = 0; i <= 4096; i++) {
        file.FileName = std::to_string(i) + ".dat";
        file.CreateFile();
        file.CloseFile();
    }
    EXPECT_EQ(EngineErrorOf([&] { TKarteiDatabaseLockManager(engine, "", true, "Memory"); }),
              KARTEI_DATABASEFULL);
}

TEST_F(LockFile, GrantsEveryLockIfItIsReadOnly) {
    Store(FileName, ThreeTables);
    std::filesystem::permissions(FileName, std::filesystem::perms::owner_read);
    Opener one(Path), other(Path);
    EXPECT_TRUE(one.Locks->ReadOnly());
    // The numbers in the file aren't used here: Neu gets 1, which belongs to Kat in the file.
    // Nothing is written, and both users get the same write lock.
    EXPECT_EQ(one.Number("Neu"), 1);
    one.Take("write", "Neu");
    other.Take("write", "Neu");
    EXPECT_EQ(Load(FileName), ThreeTables);
}

TEST_F(LockFile, ProcessesGiveANewTableTheSameNumber) {
    TSecondProcess second;
    for (int run = 0; run < 10; run++) {
        const TTempFolder folder;
        for (int i = 0; i < 5; i++) Store(folder / (std::to_string(i) + ".dat"));
        // Start doesn't wait, so both processes open the new folder at the same time and compete
        // for creating its lock file.
        second.Start("folder.open", {folder / ""});
        Opener opener(folder / "");
        ASSERT_EQ(second.Result(), "open");

        // Both processes add 20 tables at once. A number given twice would leave fewer than 40
        // different ones below.
        second.Start("folder.add", {"Dort", "20"});
        for (int i = 0; i < 20; i++) opener.Number("Hier" + std::to_string(i));
        second.Result();
        std::set<int> numbers;
        for (const std::string start : {"Dort", "Hier"}) {
            for (int i = 0; i < 20; i++) {
                const int number = opener.Number(start + std::to_string(i));
                numbers.insert(number);
                EXPECT_EQ(second.Call("folder.number", {start + std::to_string(i)}),
                          std::to_string(number));
            }
        }
        EXPECT_EQ(numbers.size(), 40u);
    }
}

TEST_F(LockFile, WaitsWhileAnotherProcessCreatesIt) {
    TSecondProcess second;
    second.Call("folder.create", {Path});
    // Killing the creator closes its file, well within the second that Opener waits. The future is
    // destroyed before the second process object, and its destructor waits for the thread.
    const auto killer = std::async(std::launch::async, [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        second.Kill();
    });
    Opener opener(Path);
    EXPECT_FALSE(opener.Locks->ReadOnly());
    EXPECT_EQ(opener.Number("Kat"), 1);
}

TEST_F(LockFile, ConflictingLocksOfTwoProcessesAreRefused) {
    // The error depends on the lock that is wanted, not on the one that is held. Reading goes
    // together with another user's transaction lock, but not with a write lock.
    const struct {
        const char *held, *wanted;
        int error;
    } cases[] = {{"read", "read", 0},
                 {"read", "write", KARTEI_WRITELOCK},
                 {"read", "several", KARTEI_WRITELOCK},
                 {"write", "read", KARTEI_READLOCK},
                 {"write", "write", KARTEI_WRITELOCK},
                 {"write", "transaction", KARTEI_TRANSLOCK},
                 {"transaction", "read", 0},
                 {"transaction", "write", KARTEI_WRITELOCK},
                 {"transaction", "transaction", KARTEI_TRANSLOCK},
                 {"several", "read", KARTEI_READLOCK},
                 {"database", "read", 0},
                 {"database", "write", KARTEI_WRITELOCK},
                 {"database", "transaction", KARTEI_TRANSLOCK},
                 {"transaction", "database", KARTEI_TRANSLOCK},
                 {"all tables", "read", KARTEI_READLOCK},
                 {"read", "all tables", KARTEI_TRANSLOCK}};
    // Each case has its own folder, so that all cases can wait at the same time.
    std::vector<std::future<void>> runs;
    for (const auto& c : cases) {
        runs.push_back(std::async(std::launch::async, [c] {
            const TTempFolder folder;
            TSecondProcess second;
            second.Call("folder.open", {folder / ""});
            second.Call("folder.take", {c.held, "Kat"});
            Opener opener(folder / "");
            EXPECT_EQ(EngineErrorOf([&] { opener.Take(c.wanted, "Kat"); }), c.error)
                << c.held << ", " << c.wanted;
            // The death of a process frees its locks, so the same request must now succeed.
            second.Kill();
            EXPECT_EQ(EngineErrorOf([&] { opener.Take(c.wanted, "Kat"); }), 0)
                << c.held << ", " << c.wanted;
        }));
    }
    // This waits for the run and throws again what was thrown in its thread.
    for (std::future<void>& run : runs) run.get();
}

TEST_F(LockFile, LocksAreTakenOnceAndGivenBackWhole) {
    Opener one(Path), other(Path);
    TKarteiTableLockManager& kat = one.Locks->AddTable("Kat");
    TKarteiLockFile file(other.Engine, Path, false, "WK");
    file.Open();
    // Tries the lock through a third handle. Kat is table 1, so its transaction lock is the single
    // byte just below TransLockByte(). A successful try is undone at once, so the test leaves
    // nothing locked.
    const auto transLockIsFree = [&] {
        const TKarteiLockRange range = {TKarteiEngineManager::TransLockByte() - kat.TableID(), 1};
        return file.TryLock(range) && file.Unlock(range);
    };
    // The first call takes the lock, the second one finds it already held. An unlock with nothing
    // left to release does no harm.
    EXPECT_TRUE(kat.ReadLock());
    EXPECT_FALSE(kat.ReadLock());
    kat.ReadUnlock();
    kat.ReadUnlock();
    other.Take("write", "Uhr"); // locks on other tables have no effect
    other.Locks->AddTable("Uhr").WriteUnlock(true);

    // A write lock within a transaction doesn't change the transaction lock.
    EXPECT_TRUE(kat.TransLock());
    // Both calls return false while the transaction lock is held, which already keeps others from
    // writing.
    EXPECT_FALSE(kat.WriteLock(true));
    EXPECT_FALSE(kat.ReadLock());
    kat.WriteUnlock(false);
    EXPECT_FALSE(transLockIsFree());
    kat.TransUnlock();
    EXPECT_TRUE(transLockIsFree());

    // Releasing a write lock must not release a part of the whole database's transaction lock.
    one.Locks->TransLockDatabase();
    EXPECT_FALSE(kat.WriteLock(true));
    kat.WriteUnlock(true);
    EXPECT_FALSE(transLockIsFree());
    one.Locks->TransUnlockDatabase();

    // After a failed write lock, all other locks are free.
    other.Take("read", "Kat");
    EXPECT_EQ(EngineErrorOf([&] { kat.WriteLock(true); }), KARTEI_WRITELOCK);
    EXPECT_FALSE(kat.IsLocked());
    EXPECT_TRUE(transLockIsFree());
    // In a debug build, asking for the write lock while holding the read lock ends in an
    // assertion. The statement then runs in a child process, so the locks of this one stay as they
    // are.
    EXPECT_DEBUG_DEATH(other.Locks->AddTable("Kat").WriteLock(true), "FReadLocked");
}

// On Windows, nobody can read or write bytes that another PC has locked.
TEST_F(LockFile, LockedBytesLieBehindTheEndOfEveryFile) {
    using TEngine = TKarteiEngineManager;
    // The values are the low ends of the lock areas. Ranges are counted downwards from their base,
    // so the write locks reach MaxTableCount ranges below WriteLockByte().
    for (const std::int64_t lowest :
         {SysOpenByte, TEngine::JournalLockByte() - 1,
          TEngine::WriteLockByte() - TKarteiLockFile::MaxTableCount * TEngine::WriteLockRange(),
          TEngine::RecordLockByte() - TEngine::RecordLockRange(),
          TEngine::SemaphoreLockByte() - TEngine::SemaphoreLockRange()}) {
        EXPECT_GT(lowest, TEngine::MaximumFileSize());
    }
}
