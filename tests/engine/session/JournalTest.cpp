// Writes that are interrupted at each of their steps, by the death of their program or a failing
// disk. The next user must find the tables exactly as they were.

#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/User.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <optional>
#include <random>
#include <set>

namespace kartei {
namespace {

using TFiles = std::map<std::string, std::string>;
const char* const JournalName = "kartei.lck.jnl";

// Changes both tables in a way that splits pages, rewrites memos and extends all files.
void ChangeBoth(TUser& user, const std::string& name = "Zell") {
    for (const char* table : {"Teiln", "Zeiten"}) {
        user.Put(table, 2, name, 1500);
        user.Delete(table, 3);
        for (const int nr : {20, 21}) user.Put(table, nr, "Neudorf", 10);
    }
}

void Transact(TUser& user, const std::vector<std::string>& tables) {
    user.Database().StartTransaction(tables);
    ChangeBoth(user);
    user.Database().CommitTransaction(false);
}

const std::map<std::string, void (*)(TUser& user)> Works = {
    {"Insert", [](TUser& user) { user.Put("Teiln", 20, "Neudorf", 1000); }},
    {"Change", [](TUser& user) { user.Put("Teiln", 2, "Zell", 1500); }},
    {"Delete", [](TUser& user) { user.Delete("Zeiten", 1); }},
    {"Transaction",
     [](TUser& user) {
         Transact(user, {"Teiln", "Zeiten"});
     }},
    {"TransactionOfAll", [](TUser& user) { Transact(user, {}); }},
    {"Create", [](TUser& user) { user.Create("Neu", 0); }},
    {"Open", [](TUser& user) { user.Open("Teiln"); }},
    {"Empty",
     [](TUser& user) {
         user.Open("Teiln", true).EmptyTable();
         user.Closed("Teiln");
     }},
    {"Exclusive",
     [](TUser& user) {
         user.Open("Teiln", true);
         for (const int nr : {2, 20, 21}) user.Put("Teiln", nr, "Zell", 1500);
         user.Closed("Teiln");
     }},
};

// The arguments are the folder, the work, and the file call at which the program dies: a number, or
// "last" for emptying the journal.
const TPeerAction dieAction("die", [](const TPeerArguments& arguments) {
    TUser user(arguments[0]);
    int calls = 0;
    int journalWrites = 0;
    const TFileCalls fate([&](const TFileCall& call) {
        if (call.Kind == TFileCall::Flush) return TFileCalls::Pass;
        // The second write to the journal empties it. Its few bytes are in one sector, so the disk
        // writes all of them or none.
        const bool isLast = call.FileName == JournalName && ++journalWrites == 2;
        const bool isEnd = arguments[2] == (isLast ? "last" : std::to_string(++calls));
        if (isEnd && isLast) std::_Exit(9);
        return isEnd ? TFileCalls::DieHalfway : TFileCalls::Pass;
    });
    Works.at(arguments[1])(user);
    return "done";
});

class Journal : public testing::Test {
protected:
    Journal() {
        TUser user(Folder);
        for (const char* table : {"Teiln", "Zeiten", "Kat"}) user.Create(table, 8);
        OldText = user.ReadBoth();
        OldFiles = Tables();
    }

    TFiles Tables() const {
        TFiles files = FilesOfFolder(Folder);
        std::erase_if(files, [](const auto& file) { return std::tolower(file.first[0]) == 'k'; });
        return files;
    }
    void Store(const TFiles& files) const {
        for (const auto& [name, bytes] : files)
            std::ofstream(Folder + name, std::ios::binary) << bytes;
    }
    // Starts a process that does the work and dies at the given file call. Returns false if the
    // work ended before this call.
    bool Dies(const std::string& work, const std::string& call) const {
        try {
            EXPECT_EQ(TSecondProcess().Call("die", {Folder, work, call}), "done");
            return false;
        } catch (const std::runtime_error&) {
            return true;
        }
    }
    // Leaves completely written tables, and a journal according to which the write must be undone.
    void LeaveUnfinished() const {
        ASSERT_TRUE(Dies("Transaction", "last"));
        ASSERT_FALSE(Tables() == OldFiles);
    }

    TTempFolder TempFolder;
    const std::string Folder = TempFolder / "";
    std::string OldText;
    TFiles OldFiles;
};

// Programs that die

class JournalOfWork : public Journal, public testing::WithParamInterface<const char*> {};

TEST_P(JournalOfWork, DeathAtAnyStepChangesNothing) {
    const bool isExclusive = GetParam() == std::string("Exclusive");
    TUser other(Folder);
    int call = 1;
    for (;; call++) {
        SCOPED_TRACE(call);
        if (isExclusive)
            other.Closed("Teiln");
        else
            other.ReadBoth();
        if (!Dies(GetParam(), std::to_string(call))) break;
        ASSERT_EQ(other.ReadBoth(), OldText);
        ASSERT_TRUE(Tables() == OldFiles);
    }
    EXPECT_GT(call, 6);
    EXPECT_NE(other.ReadBoth(), OldText);
    EXPECT_TRUE(other.IsSound("Teiln") && other.IsSound("Zeiten"));
}

INSTANTIATE_TEST_SUITE_P(, JournalOfWork,
                         testing::Values("Insert", "Change", "Delete", "Transaction",
                                         "TransactionOfAll", "Exclusive"),
                         [](const auto& info) { return info.param; });

TEST_F(Journal, TheNextUserUndoesTheWrite) {
    // Both users have opened the folder before, but only the first one has the tables open.
    const std::map<std::string, void (*)(TUser & reader, TUser & idle)> nextSteps = {
        {"reads", [](TUser& reader, TUser&) { reader.Open("Zeiten").Refresh(); }},
        {"starts a transaction",
         [](TUser& reader, TUser&) {
             reader.Database().StartTransaction({"Teiln"});
             reader.Database().RollbackTransaction();
         }},
        {"writes another table", [](TUser& reader, TUser&) { reader.Put("Kat", 1, "H21", 5); }},
        {"opens exclusively",
         [](TUser& reader, TUser& idle) {
             reader.Closed("Teiln");
             idle.Open("Teiln", true).CloseCursor(); // otherwise Windows lets nobody read the table
         }},
        {"renames",
         [](TUser& reader, TUser& idle) {
             reader.Closed("Teiln");
             idle.Closed("Teiln").RenameTable("Neu");
             idle.Open("Neu").CloseCursor();
             idle.Closed("Neu").RenameTable("Teiln");
         }},
    };
    for (const auto& [name, step] : nextSteps) {
        SCOPED_TRACE(name);
        TUser reader(Folder), idle(Folder);
        reader.ReadBoth();
        reader.Open("Kat");
        LeaveUnfinished();
        step(reader, idle);
        ASSERT_TRUE(Tables() == OldFiles);
    }
}

TEST_F(Journal, UndoingCanBeInterruptedToo) {
    TUser other(Folder);
    int call = 1;
    for (bool dies = true; dies; call++) {
        SCOPED_TRACE(call);
        LeaveUnfinished();
        dies = Dies("Open", std::to_string(call));
        ASSERT_EQ(other.ReadBoth(), OldText);
        ASSERT_TRUE(Tables() == OldFiles);
        TUser(Folder).Open("Kat"); // only the journal may still be unchanged
    }
    EXPECT_GT(call, 10);
}

// Undoing a write restores the old bytes. If the flush of these bytes fails, the disk may still
// hold the new ones, although reading the files returns the old ones.
TEST_F(Journal, UndoingWritesEverythingAgainIfItsFlushHasFailed) {
    LeaveUnfinished();
    std::set<std::string> written;
    for (const bool fails : {true, false}) {
        written.clear();
        const TFileCalls disk([&](const TFileCall& call) {
            if (call.Kind == TFileCall::Write) written.insert(call.FileName);
            return fails && call.Kind == TFileCall::Flush ? TFileCalls::Fail : TFileCalls::Pass;
        });
        EngineErrorOf([&] { TUser(Folder).Open("Kat"); });
    }
    EXPECT_THAT(written, testing::IsSupersetOf({"Teiln.dat", "Teiln.idx", "Teiln.blb", "Zeiten.dat",
                                                "Zeiten.idx", "Zeiten.blb"}));
    EXPECT_TRUE(Tables() == OldFiles);
}

TEST_F(Journal, TableIsEmptyOrUnchangedIfEmptyingIsInterrupted) {
    const std::string oldTeiln = TUser(Folder).Read("Teiln");
    int call = 1, emptied = 0;
    for (bool dies = true; dies; call++) {
        SCOPED_TRACE(call);
        Store(OldFiles);
        dies = Dies("Empty", std::to_string(call));
        // The next user either only reads, or writes at once.
        TUser user(Folder);
        const std::string text = call % 2 ? "" : user.Read("Teiln");
        if (text != oldTeiln) {
            const bool isEmpty = user.Open("Teiln").TotalRecordCount() == 0;
            ASSERT_EQ(user.Read("Teiln"), isEmpty ? "" : oldTeiln);
            emptied += isEmpty;
        }
        user.Put("Teiln", 30, "Neu", 700);
        const std::string all = user.Read("Teiln");
        ASSERT_THAT(all, testing::HasSubstr("30Neu"));
        ASSERT_TRUE(user.IsSound("Teiln"));
        ASSERT_EQ(TUser(Folder).Read("Teiln"), all);
    }
    EXPECT_GT(emptied, 2);
    EXPECT_GT(call, emptied + 3);
}

TEST_F(Journal, NewTableIsThereWholeOrNotAtAll) {
    TUser other(Folder);
    int call = 1;
    while (Dies("Create", std::to_string(call)) && !other.Database().TableExists("Neu")) call++;
    EXPECT_GT(call, 5);
    EXPECT_EQ(other.Open("Neu").IndexCount(), 2);
}

// After a power cut, the disk may have any part of the data that weren't flushed.
TEST_F(Journal, ARecordMissingInHeaderAndIndexesIsAdded) {
    TUser(Folder).Put("Teiln", 20, "Neudorf", 0);
    const std::string newText = TUser(Folder).ReadBoth();
    TFiles files = OldFiles;
    files["Teiln.dat"] += Tables()["Teiln.dat"].substr(files["Teiln.dat"].size());
    Store(files);
    TUser user(Folder);
    EXPECT_EQ(user.ReadBoth(), newText);
    EXPECT_TRUE(user.IsSound("Teiln"));
}

TEST_F(Journal, StaysOnlyWhileItIsNeeded) {
    EXPECT_FALSE(std::filesystem::exists(Folder + JournalName));
    LeaveUnfinished();
    TUser{Folder}; // opens the folder without using a table
    // The program does this when nobody uses the folder.
    std::filesystem::remove(Folder + "kartei.lck");
    EXPECT_EQ(TUser(Folder).ReadBoth(), OldText);
    EXPECT_FALSE(std::filesystem::exists(Folder + JournalName));
}

TEST_F(Journal, TableFromABackupIsLeftAlone) {
    TUser(Folder).Put("Teiln", 5, "Sicherung", 3000);
    TFiles backup = Tables();
    std::erase_if(backup, [](const auto& file) { return !file.first.starts_with("Teiln"); });
    Store(OldFiles);
    LeaveUnfinished();
    Store(backup);
    TUser(Folder).Open("Kat");
    backup.merge(OldFiles);
    EXPECT_TRUE(Tables() == backup);
}

// Each write gives its tables a new stamp. Here, the power failed while a second write began: one
// table already has its new stamp, but the journal still has the undo record of the first write.
TEST_F(Journal, NoWriteIsUndoneAfterItsTablesWereWrittenAgain) {
    LeaveUnfinished();
    const std::string journal = ContentOfFile(Folder + JournalName);
    const TFiles written = Tables();
    for (const char* table : {"Teiln.dat", "Zeiten.dat"}) {
        SCOPED_TRACE(table);
        TFiles cut = written;
        ++cut[table][0];
        Store(cut);
        Store({{JournalName, journal}});
        TUser(Folder).Open("Kat");
        EXPECT_TRUE(Tables() == cut);
    }
}

TEST_F(Journal, HoldsNothingReadableOfAnEncipheredTable) {
    TUser user(Folder);
    user.Delete("Zeiten", 1);
    user.Put("Zeiten", 2, "Zell", 10);
    EXPECT_THAT(ContentOfFile(Folder + JournalName), Not(testing::HasSubstr("Altdorf")));
    user.Put("Teiln", 2, "Zell", 10);
    EXPECT_THAT(ContentOfFile(Folder + JournalName), testing::HasSubstr("Altdorf"));
}

// Journals from other sources: a folder may come from anybody

void StoreJournal(const std::string& folder, const TKarteiBytes& record) {
    const std::uint32_t head[] = {std::uint32_t(record.size()),
                                  std::uint32_t(crc32_z(0, record.data(), record.size()))};
    std::ofstream(folder + JournalName, std::ios::binary)
        << std::string(reinterpret_cast<const char*>(head), sizeof head)
        << std::string(record.begin(), record.end());
}

TEST_F(Journal, ReachesNoFileOutsideOfItsFolder) {
    const TTempFolder elsewhere;
    std::ofstream(elsewhere / "Brief") << "unchanged";
    const std::string way = "../" + std::filesystem::path(elsewhere / "Brief")
                                        .lexically_relative(std::filesystem::temp_directory_path())
                                        .string();
    TKarteiUndoRecord record;
    TKarteiUndoRecord::TTable& table = record.Tables.emplace_back();
    std::copy_n(OldFiles["Teiln.dat"].begin(), FileHeaderSize, table.OldHeader.begin());
    table.Files = {{.Name = "Teiln.dat"}, {.Name = way, .Size = 0}};
    TKarteiBytes bytes;
    record.AppendTo(bytes);
    StoreJournal(Folder, bytes);
    EXPECT_EQ(TUser(Folder).ReadBoth(), OldText);
    EXPECT_EQ(ContentOfFile(elsewhere / "Brief"), "unchanged");
}

TEST_F(Journal, ADamagedRecordNeitherBlocksTheFolderNorEnlargesFiles) {
    LeaveUnfinished();
    const TFiles unfinished = Tables();
    const std::string journal = ContentOfFile(Folder + JournalName);
    const TKarteiBytes sound(journal.begin() + 8, journal.end());
    std::mt19937 random(1);
    for (int round = 0; round < 150; round++) {
        SCOPED_TRACE(round);
        TKarteiBytes record = sound;
        // The first numbers and names are behind the two headers.
        const std::size_t place = 4 + 2 * FileHeaderSize + random() % 200;
        record[round % 10 == 0 ? random() % 4 : place] = static_cast<std::uint8_t>(random());
        if (round % 7 == 0) record.resize(random() % record.size());
        Store(unfinished);
        StoreJournal(Folder, record);
        ASSERT_EQ(EngineErrorOf([&] { TUser(Folder).Open("Kat"); }), 0);
        for (const auto& [name, bytes] : Tables())
            ASSERT_LE(bytes.size(), unfinished.at(name).size());
    }
}

// Disks that fail

// Fails at this file call only, or from this call on.
class TFailingDisk {
public:
    TFailingDisk(int call, bool goesOn)
        : FCalls([=, this](const TFileCall&) {
              if (++FCount == call) return TFileCalls::FailHalfway;
              return FCount > call && goesOn ? TFileCalls::Fail : TFileCalls::Pass;
          }) {}
    int CallCount() const { return FCount; }

private:
    int FCount = 0;
    TFileCalls FCalls;
};

class JournalOfUse : public Journal, public testing::WithParamInterface<bool> {
protected:
    static bool IsExclusive() { return GetParam(); }
    void StartChanges(TUser& user) {
        for (const char* table : {"Teiln", "Zeiten"}) user.Open(table, IsExclusive());
        user.Database().StartTransaction();
        ChangeBoth(user);
    }
    void ExpectStored(TUser& user, const std::string& text) {
        EXPECT_TRUE(user.ReadBoth() == text);
        EXPECT_TRUE(user.IsSound("Teiln") && user.IsSound("Zeiten"));
        EXPECT_TRUE(TUser(Folder).ReadBoth() == text);
    }
};

// If the disk continues to fail, the write can't even be undone. The next user has to do that.
TEST_P(JournalOfUse, FailedCommitHasWrittenNothing) {
    int call = 1;
    for (bool isReached = true; isReached && !HasFailure(); call++) {
        SCOPED_TRACE(call);
        Store(OldFiles);
        TUser user(Folder);
        StartChanges(user);
        const std::string newText = user.ReadBoth();
        std::optional<TFailingDisk> disk(std::in_place, call, call % 3 != 0);
        const int error = EngineErrorOf([&] { user.Database().CommitTransaction(true); });
        isReached = disk->CallCount() >= call;
        disk.reset();
        if (error == 0) {
            ExpectStored(user, newText);
            continue;
        }
        EXPECT_EQ(error, KARTEI_WRITEERR);
        EXPECT_TRUE(user.Database().InTransaction());
        const bool otherComesFirst = !IsExclusive() && call % 5 < 3;
        EXPECT_TRUE(!otherComesFirst || TUser(Folder).ReadBoth() == OldText);
        EXPECT_TRUE(user.ReadBoth() == newText);

        const bool triesAgain = call % 2 == 0;
        triesAgain ? user.Database().CommitTransaction(false)
                   : user.Database().RollbackTransaction();
        ExpectStored(user, triesAgain ? newText : OldText);
    }
    EXPECT_GT(call, 20);
}

TEST_P(JournalOfUse, RollbackThatFailsTooLeavesTheOldTables) {
    TUser user(Folder);
    StartChanges(user);
    {
        const TFailingDisk disk(6, true);
        EXPECT_NE(EngineErrorOf([&] { user.Database().CommitTransaction(false); }), 0);
        EXPECT_NE(EngineErrorOf([&] { user.Database().RollbackTransaction(); }), 0);
    }
    for (const char* table : {"Teiln", "Zeiten"})
        EXPECT_EQ(EngineErrorOf([&] { user.Closed(table); }), IsExclusive() ? KARTEI_WRITEERR : 0);
    ExpectStored(user, OldText);
}

INSTANTIATE_TEST_SUITE_P(, JournalOfUse, testing::Bool(),
                         [](const auto& info) { return info.param ? "Exclusive" : "Shared"; });

// If a write fails, it is undone. Changes that a full cache writes later must not be undone with
// it.
TEST_F(Journal, ExclusiveWorkGoesOnAfterAFailure) {
    TUser user(Folder);
    user.Open("Teiln", true);
    user.Put("Teiln", 2, "Zell", 1500);
    {
        const TFailingDisk disk(5, true);
        EXPECT_EQ(EngineErrorOf([&] { user.Closed("Teiln"); }), KARTEI_WRITEERR);
    }
    for (int nr = 20; nr < 400; nr++) user.Put("Teiln", nr, "Neudorf", 600);
    const std::string text = user.Read("Teiln");
    EXPECT_TRUE(user.IsSound("Teiln"));
    EXPECT_EQ(TUser(Folder).Read("Teiln"), text);
}

// After a power cut, any write that wasn't flushed may be missing.
TEST_F(Journal, IsOnTheDiskBeforeTheTablesAndEmptyOnlyAfterThem) {
    TUser user(Folder);
    std::vector<std::string> steps;
    std::set<std::string> flushed; // the files that are flushed in parallel
    const TFileCalls disk([&](const TFileCall& call) {
        if (call.FileName.find('.') == std::string::npos) return TFileCalls::Pass; // a folder
        std::string step = call.FileName.substr(call.FileName.size() - 3);
        if (call.Kind != TFileCall::Flush) {
            flushed.clear();
        } else {
            if (!flushed.empty()) steps.pop_back();
            flushed.insert(step);
            step = "flush";
            for (const std::string& file : flushed) step += ' ' + file;
        }
        if (steps.empty() || steps.back() != step) steps.push_back(step);
        return TFileCalls::Pass;
    });
    user.Database().StartTransaction();
    user.Put("Teiln", 2, "Zell", 1500);
    user.Database().CommitTransaction(true);
    EXPECT_THAT(std::exchange(steps, {}),
                testing::ElementsAre("jnl", "dat", "flush dat jnl", "dat", "idx", "blb",
                                     "flush blb dat idx", "jnl", "flush jnl"));
    flushed.clear();
    user.Open("Teiln").FlushOSBuffers();
    EXPECT_THAT(steps, testing::Contains(testing::HasSubstr("jnl")));
}

// After a write, the journal is emptied and flushed. Other users needn't wait for this flush, which
// takes long on a slow disk.
TEST_F(Journal, OthersCanWriteWhileItsEndIsBeingFlushed) {
    TUser user(Folder), other(Folder);
    other.Open("Kat");
    int flushes = 0;
    const TFileCalls disk([&](const TFileCall& call) {
        if (call.FileName == JournalName && call.Kind == TFileCall::Flush && ++flushes == 2)
            other.Put("Kat", 1, "H21", 5);
        return TFileCalls::Pass;
    });
    user.Database().StartTransaction({"Teiln", "Zeiten"});
    ChangeBoth(user);
    user.Database().CommitTransaction(true);
    EXPECT_GE(flushes, 2);
    EXPECT_NE(TUser(Folder).ReadBoth(), OldText);
    EXPECT_THAT(TUser(Folder).Read("Kat"), testing::HasSubstr("1H21"));
}

// A commit has emptied the journal, but the disk still has the journal's old content.
class JournalWithoutEnd : public Journal {
protected:
    // Commits, but flushing the emptied journal fails. Another flush then writes nothing, unless
    // the journal has been written again.
    void CommitWithoutEnd(TUser& user) {
        int flushes = 0;
        bool isChanged = false;
        FDisk.emplace([=, this](const TFileCall& call) mutable {
            if (call.FileName != JournalName) return TFileCalls::Pass;
            const bool isFlush = call.Kind == TFileCall::Flush;
            const bool fails = isFlush && ++flushes == 2;
            if (isFlush && isChanged && !fails) OnDisk = ContentOfFile(Folder + JournalName);
            isChanged = !isFlush;
            return fails ? TFileCalls::Fail : TFileCalls::Pass;
        });
        user.Database().StartTransaction({"Teiln", "Zeiten"});
        ChangeBoth(user);
        user.Database().CommitTransaction(true);
        NewText = user.ReadBoth();
    }
    void CutPower() {
        FDisk.reset();
        Store({{JournalName, OnDisk}});
    }

    std::string OnDisk; // the content of the journal
    std::string NewText;

private:
    std::optional<TFileCalls> FDisk;
};

TEST_F(JournalWithoutEnd, IsKnownToBeUnsafeUntilTheNextCommit) {
    for (const bool isSafe : {false, true}) {
        SCOPED_TRACE(isSafe);
        Store(OldFiles);
        TUser user(Folder);
        CommitWithoutEnd(user);
        EXPECT_FALSE(user.Database().IsLastCommitOnDisk());
        if (isSafe) { // nothing has changed
            user.Database().StartTransaction();
            user.Database().CommitTransaction(true);
            EXPECT_TRUE(user.Database().IsLastCommitOnDisk());
        }
        CutPower();
        EXPECT_EQ(TUser(Folder).ReadBoth(), isSafe ? NewText : OldText);
    }
}

// Another PC undoes the user's write, and then writes itself. The tables' stamps count the writes,
// so they are the same after either write.
TEST_F(JournalWithoutEnd, ItsWriterSeesTheChangesOfOthers) {
    TUser user(Folder);
    CommitWithoutEnd(user);
    EXPECT_EQ(user.NameOf("Teiln", 2), "Zell");
    CutPower();
    {
        TUser other(Folder);
        other.Database().StartTransaction({"Teiln", "Zeiten"});
        ChangeBoth(other, "Chur");
        other.Database().CommitTransaction(true);
    }
    const std::string text = TUser(Folder).ReadBoth();
    EXPECT_NE(text, NewText);
    TestRecord record(user.Open("Teiln"));
    user.Open("Teiln").Refresh();
    user.Open("Teiln").GetCurrentRecord(record, false);
    EXPECT_EQ(record.Text("Name"), "Chur");
    EXPECT_EQ(user.ReadBoth(), text);
    user.Put("Teiln", 30, "Neu", 700);
    EXPECT_TRUE(user.IsSound("Teiln") && user.IsSound("Zeiten"));
}

// After the power cut, either the PC that wrote or another one uses the folder first, and so undoes
// the write.
TEST_F(JournalWithoutEnd, AWriteThatWasUndoneCanBeRepeated) {
    for (const bool isOtherFirst : {false, true}) {
        SCOPED_TRACE(isOtherFirst);
        Store(OldFiles);
        TUser user(Folder);
        CommitWithoutEnd(user);
        user.Database().StartTransaction({"Teiln"});
        CutPower();
        if (isOtherFirst) TUser(Folder).Open("Kat");
        user.Database().CommitTransaction(true);
        EXPECT_FALSE(user.Database().IsLastCommitOnDisk());
        EXPECT_EQ(user.ReadBoth(), OldText);
        user.Database().StartTransaction({"Teiln"});
        user.Database().CommitTransaction(true);
        EXPECT_TRUE(user.Database().IsLastCommitOnDisk());
        Transact(user, {"Teiln", "Zeiten"});
        EXPECT_EQ(TUser(Folder).ReadBoth(), NewText);
    }
}

// The server loses power between two flushes. A PC that opened the tables before the power cut
// continues to work.
TEST_F(Journal, AfterAPowerCutOfTheServerNobodyReadsHalfAWrite) {
    const auto content = [&](const std::string& name) { return ContentOfFile(Folder + name); };
    std::vector<TFiles> cuts;
    {
        TUser writer(Folder);
        writer.ReadBoth();
        TFiles flushed = OldFiles;
        flushed[JournalName] = content(JournalName);
        const TFileCalls disk([&](const TFileCall& call) {
            if (call.Kind != TFileCall::Flush) return TFileCalls::Pass;
            // The data files are written last, all others first.
            TFiles cut = Tables();
            cut[JournalName] = flushed[JournalName];
            for (auto& [name, bytes] : cut)
                if (name.ends_with(".dat")) bytes = flushed[name];
            cuts.push_back(cut);
            if (flushed.contains(call.FileName)) flushed[call.FileName] = content(call.FileName);
            return TFileCalls::Pass;
        });
        writer.Database().StartTransaction({"Teiln", "Zeiten"});
        ChangeBoth(writer);
        writer.Database().CommitTransaction(true);
    }
    ASSERT_GT(cuts.size(), 8u);
    const std::string newText = TUser(Folder).ReadBoth();
    for (const TFiles& cut : cuts) {
        SCOPED_TRACE(&cut - cuts.data());
        Store(OldFiles);
        TUser survivor(Folder);
        for (const char* table : {"Teiln", "Zeiten"}) survivor.Open(table);
        Store(cut);
        const std::string text = survivor.ReadBoth();
        EXPECT_TRUE(text == OldText || text == newText);
        survivor.Put("Teiln", 30, "Neu", 700);
        EXPECT_TRUE(survivor.IsSound("Teiln") && survivor.IsSound("Zeiten"));
    }
}

} // namespace
} // namespace kartei
