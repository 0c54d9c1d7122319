/*
 * Tests the system's file functions directly: listing, renaming, sharing and locking, partly
 * against a second process. That process runs the peer actions, which find their file by the name
 * under which an earlier "open" stored it. Failures show only in the returned value, so the reason
 * is taken from the system's last error and turned into an engine code. Several tests kill the
 * second process to see that its files and locks become free.
 */
#include "engine/files/SysFiles.h"

#include "engine/support/errors/ErrorCodes.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/TempFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <map>
#include <thread>

using namespace kartei;
namespace fs = std::filesystem;

namespace {

const std::int64_t Top = INT64_MAX;

std::string Yes(bool answer) {
    return answer ? "yes" : "no";
}

void Write(const std::string& name, const std::string& content) {
    std::ofstream(name, std::ios::binary) << content;
}

std::string ReadAll(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void MarkReadOnly(const std::string& name) {
    const auto write = fs::perms::owner_write | fs::perms::group_write | fs::perms::others_write;
    fs::permissions(name, write, fs::perm_options::remove);
}

// The files that the second process has open, by the names in its calls.
std::map<std::string, TSysFile> peerFiles;

// Has to follow the opening directly, because another system call could replace the last error. A
// name keeps only its latest handle.
std::string Opened(const std::string& name, TSysFile file) {
    if (file == InvalidSysFile) return std::to_string(SysErrorToEngineError(SysLastError()));
    peerFiles[name] = file;
    return "yes";
}

// The mode is searched for words, so "exclusive readonly" sets both and an empty text sets
// neither.
const TPeerAction openAction("open", [](const TPeerArguments& a) {
    const bool readOnly = a[1].find("readonly") != std::string::npos;
    const bool exclusive = a[1].find("exclusive") != std::string::npos;
    return Opened(a[0], SysOpenFile(a[0], readOnly, exclusive));
});
const TPeerAction closeAction("close", [](const TPeerArguments& a) {
    return Yes(SysCloseFile(peerFiles[a[0]]));
});
const TPeerAction lockAction("lock", [](const TPeerArguments& a) {
    return Yes(SysLockFile(peerFiles[a[0]], std::stoll(a[1]), std::stoll(a[2])));
});
const TPeerAction unlockAction("unlock", [](const TPeerArguments& a) {
    return Yes(SysUnlockFile(peerFiles[a[0]], std::stoll(a[1]), std::stoll(a[2])));
});

// The argument is evaluated first, so the last error is that of the call inside it.
int ErrorOf(bool done) {
    return done ? 0 : SysErrorToEngineError(SysLastError());
}

} // namespace

TEST(SysFiles, ListsMatchingFiles) {
    const TTempFolder folder;
    for (const char* name : {"Teiln.dat", "KLASSEN.DAT", "Teiln.idx", ".Versteckt.dat"}) {
        Write(folder / name, "");
    }
    fs::create_directory(folder / "Ordner.dat");
    // The name with a leading dot, the folder and the .idx file are left out, and the pattern
    // matches in any letter case. With false instead of true, names come without their extension.
    EXPECT_THAT(ListFileNames(folder / "*.dat", true),
                testing::ElementsAre("KLASSEN.DAT", "Teiln.dat"));
    EXPECT_THAT(ListFileNames(folder / "t*.dat", false), testing::ElementsAre("Teiln"));
    // A missing folder gives an empty list, not an error.
    EXPECT_THAT(ListFileNames(folder / "fehlt/*.dat", true), testing::IsEmpty());
}

TEST(SysFiles, RenamingNeverReplaces) {
    const TTempFolder folder;
    Write(folder / "a.dat", "a");
    Write(folder / "b.dat", "b");
    // b.dat already exists in another letter case, so the renaming is refused and b.dat keeps its
    // content.
    EXPECT_EQ(ErrorOf(SysRenameFile(folder / "a.dat", folder / "B.DAT")), KARTEI_OSEACCES);
    EXPECT_EQ(ReadAll(folder / "b.dat"), "b");
    // The new name finds the same file, which must not count as a file in the way.
    EXPECT_TRUE(SysRenameFile(folder / "a.dat", folder / "A.dat"));
    EXPECT_TRUE(fs::exists(folder / "A.dat"));
    EXPECT_TRUE(SysRenameFile(folder / "A.dat", folder / "c.dat"));
    EXPECT_EQ(ReadAll(folder / "c.dat"), "a");
    EXPECT_EQ(ErrorOf(SysRenameFile(folder / "fehlt", folder / "d")), KARTEI_OSENOENT);
}

TEST(SysFiles, MarkedReadOnlyFilesStay) {
    const TTempFolder folder;
    Write(folder / "a.dat", "a");
    // There are three answers: 0 for writable, 1 for marked read-only and -1 for a missing file.
    EXPECT_EQ(SysFileReadOnly(folder / "a.dat"), 0);
    MarkReadOnly(folder / "a.dat");
    EXPECT_EQ(SysFileReadOnly(folder / "A.DAT"), 1);
    EXPECT_EQ(SysFileReadOnly(folder / "b.dat"), -1);
    EXPECT_EQ(ErrorOf(SysDeleteFile(folder / "a.dat")), KARTEI_OSEACCES);
    // Creating must not empty the marked file either, as its content shows.
    EXPECT_EQ(SysCreateFile(folder / "a.dat"), InvalidSysFile);
    EXPECT_EQ(ReadAll(folder / "a.dat"), "a");
}

// What the second process can do while this one has the file open.
TEST(SysFiles, SharingModes) {
    struct TCase {
        bool exclusiveHere;
        const char* modeThere;
        const char* answer;
    };
    const TTempFolder folder;
    const std::string name = folder / "a.dat";
    Write(name, "a");
    TSecondProcess peer;
    // Shared users get along whether they write or only read. As soon as one side wants the file
    // exclusively, the other is refused, even if it only reads.
    for (const TCase& c : {TCase{false, "", "yes"}, TCase{false, "readonly", "yes"},
                           TCase{false, "exclusive", "11013"},
                           TCase{false, "exclusive readonly", "11013"}, TCase{true, "", "11013"},
                           TCase{true, "readonly", "11013"}, TCase{true, "exclusive", "11013"}}) {
        const TSysFile file = SysOpenFile(name, false, c.exclusiveHere);
        ASSERT_NE(file, InvalidSysFile);
        EXPECT_EQ(peer.Call("open", {name, c.modeThere}), c.answer) << c.modeThere;
        // Otherwise the peer would still have the file when a later round opens it exclusively
        // here.
        if (c.answer == std::string("yes")) peer.Call("close", {name});
        SysCloseFile(file);
    }
}

TEST(SysFiles, OpenFilesOfOthersStay) {
    const TTempFolder folder;
    const std::string name = folder / "a.dat";
    Write(name, "a");
    TSecondProcess peer;
    ASSERT_EQ(peer.Call("open", {name, ""}), "yes");
    EXPECT_EQ(ErrorOf(SysDeleteFile(name)), KARTEI_OSEACCES);
    EXPECT_EQ(ErrorOf(SysRenameFile(name, folder / "b.dat")), KARTEI_OSEACCES);
    // Creating would empty an existing file, so it must fail before it changes anything.
    EXPECT_EQ(ErrorOf(SysCreateFile(name) != InvalidSysFile), KARTEI_OSEACCES);
    EXPECT_EQ(ReadAll(name), "a");

    // The system closes the files of a process that ends, so no lasting mark may keep the file in
    // use.
    peer.Kill();
    EXPECT_TRUE(SysRenameFile(name, folder / "b.dat"));
    EXPECT_TRUE(SysDeleteFile(folder / "b.dat"));
}

TEST(SysFiles, NobodyOpensAFileThatIsBeingCreated) {
    const TTempFolder folder;
    const std::string name = folder / "neu.dat";
    const TSysFile file = SysCreateFile(name);
    ASSERT_NE(file, InvalidSysFile);
    TSecondProcess peer;
    // The creator has the file to itself until it closes it.
    EXPECT_EQ(peer.Call("open", {name, ""}), "11013");
    SysCloseFile(file);
    EXPECT_EQ(peer.Call("open", {name, ""}), "yes");
    // Creating must leave nothing else behind in the folder.
    EXPECT_THAT(ListFileNames(folder / "*", true), testing::ElementsAre("neu.dat"));
}

// Two PCs find a file missing and create it at the same time. The second one must never see the
// file before the first one has filled it.
TEST(SysFiles, FileCreatedByTwoPCsIsNeverSeenEmpty) {
    const TTempFolder folder;
    std::atomic<int> created = 0, empty = 0;
    // Runs in two threads over the same 300 names, so both often meet at one file.
    const auto createOrOpen = [&] {
        for (int i = 0; i < 300; ++i) {
            const std::string name = folder / std::to_string(i);
            TSysFile file = InvalidSysFile;
            // Creating and opening both fail while the other thread holds the file, so this tries
            // again and looks anew whether the file exists.
            while (file == InvalidSysFile) {
                if (!SysFileExists(name)) {
                    file = SysCreateFile(name);
                    if (file == InvalidSysFile) continue;
                    // The sum can exceed 300: if the other thread creates and closes the file
                    // between the check and this creation, the same name can be created twice.
                    if (SysFileSize(file) == 0) ++created;
                    SysWriteFile(file, 0, "full", 4);
                } else {
                    file = SysOpenFile(name, false, false);
                    // The creator writes its 4 bytes before it closes, so whoever gets in must
                    // find exactly this size.
                    if (file != InvalidSysFile && SysFileSize(file) != 4) ++empty;
                }
            }
            SysCloseFile(file);
        }
    };
    std::thread other(createOrOpen);
    createOrOpen();
    other.join();
    EXPECT_EQ(empty, 0);
    EXPECT_GE(created, 300);
}

TEST(SysFiles, RegionsExcludeOtherProcesses) {
    const TTempFolder folder;
    const std::string name = folder / "a.lck";
    const TSysFile file = SysCreateFile(name);
    // The creator's exclusive hold would keep the peer out, so the file is closed and opened again
    // as shared.
    SysCloseFile(file);
    // A handle that can only read must be able to lock regions as well.
    for (const bool readOnly : {false, true}) {
        TSecondProcess peer;
        ASSERT_EQ(peer.Call("open", {name, ""}), "yes");
        const TSysFile here = SysOpenFile(name, readOnly, false);
        // Locks the bytes from Top - 100 to Top - 91.
        ASSERT_TRUE(SysLockFile(here, Top - 100, 10));

        const auto lockThere = [&](std::int64_t offset, std::int64_t length) {
            return peer.Call("lock", {name, std::to_string(offset), std::to_string(length)});
        };
        EXPECT_EQ(lockThere(Top - 100, 10), "no");
        // This is the last locked byte. The next region begins below and reaches the first one,
        // Top - 110 + 11 being one past Top - 100, while a length of 10 ends just before it.
        EXPECT_EQ(lockThere(Top - 91, 1), "no");
        EXPECT_EQ(lockThere(Top - 110, 11), "no");
        EXPECT_EQ(lockThere(Top - 110, 10), "yes");
        EXPECT_EQ(lockThere(Top - 90, 90), "yes"); // all bytes before the last one
        // The peer got this byte with the call before.
        EXPECT_FALSE(SysLockFile(here, Top - 1, 1));

        // If another user of the file closes it, the locks must stay.
        SysCloseFile(SysOpenFile(name, false, false));
        // Ordinary POSIX record locks would fail here, because a process loses them as soon as it
        // closes any handle to the file.
        EXPECT_EQ(lockThere(Top - 100, 10), "no");
        ASSERT_TRUE(SysUnlockFile(here, Top - 100, 10));
        EXPECT_EQ(lockThere(Top - 100, 10), "yes");

        peer.Kill();
        // Reaches from Top - 110 to Top - 1 and so covers everything the peer had locked. It
        // succeeds only if all of that is free.
        EXPECT_TRUE(SysLockFile(here, Top - 110, 110));
        SysCloseFile(here);
    }
}

// Both handles belong to one process, so a lock must belong to its handle and not to the process.
TEST(SysFiles, ReadersWithoutTheRightToWriteExcludeEachOther) {
    const TTempFolder folder;
    Write(folder / "a.lck", "");
    const TSysFile first = SysOpenFile(folder / "a.lck", true, false);
    const TSysFile second = SysOpenFile(folder / "a.lck", true, false);
    EXPECT_TRUE(SysLockFile(first, 10, 5));
    // Bytes 10 to 14 and 12 to 16 overlap. After unlocking, the roles are exchanged and first is
    // refused.
    EXPECT_FALSE(SysLockFile(second, 12, 5));
    EXPECT_TRUE(SysUnlockFile(first, 10, 5));
    EXPECT_TRUE(SysLockFile(second, 12, 5));
    EXPECT_FALSE(SysLockFile(first, 10, 5));
    SysCloseFile(first);
    SysCloseFile(second);
}
