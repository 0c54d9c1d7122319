/*
 * Exercises the engine's file objects together with the registry that joins all openers of one
 * name to a single file. Most tests run twice, in memory and on disk, through a fixture that owns
 * one registry, so the objects it makes compete like several users within one program. The plain
 * tests at the end cover what needs one particular kind of file: contents that stay in memory, the
 * read-only mark on the disk, and locks against a second process. That process runs the two peer
 * actions on a single file object of its own.
 */
#include "engine/files/EngineFile.h"

#include "engine/support/errors/EngineError.h"
#include "support/engine/EngineErrorOf.h"
#include "support/engine/SecondProcess.h"
#include "support/engine/TempFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <filesystem>
#include <memory>
#include <thread>

using namespace kartei;
namespace fs = std::filesystem;

namespace {

class EngineFileTest : public testing::TestWithParam<bool> {
protected:
    // Only prepares the object; the file is neither opened nor created until the test does so.
    // Names include the temporary folder even for files in memory, so both kinds see the same
    // paths.
    std::unique_ptr<TKarteiEngineFile> File(const std::string& name, bool exclusive = false) {
        auto file = std::make_unique<TKarteiEngineFile>(Registry);
        file->FileName = Folder / name;
        file->InMemory = GetParam();
        file->Exclusive = exclusive;
        return file;
    }
    // Gives 0 if the file could be opened, otherwise the engine's error code. The object is a
    // temporary and is gone again when the result is compared.
    int OpenError(const std::string& name, bool exclusive = false) {
        return EngineErrorOf([&] { File(name, exclusive)->OpenFile(); });
    }
    // There is no CloseFile here. The object's end has to release the file, since a creator holds
    // it alone and later openers would be refused.
    void Write(const std::string& name, const std::string& content) {
        const auto file = File(name);
        file->CreateFile();
        file->Write(content.data(), static_cast<int>(content.size()));
    }
    std::string Content(const std::string& name) {
        const auto file = File(name);
        file->OpenFile();
        std::string content(file->GetSize(), ' ');
        file->Read(content.data(), static_cast<int>(content.size()));
        return content;
    }

    // Declared first and therefore destroyed last, after the registry.
    TTempFolder Folder;
    TKarteiFileRegistry Registry;
};

INSTANTIATE_TEST_SUITE_P(, EngineFileTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "Memory" : "Disk"; });

// Both live in the second process. The registry comes first, so that at the end of the process
// peerFile, which was built with it, is destroyed before it.
TKarteiFileRegistry peerRegistry;
std::unique_ptr<TKarteiEngineFile> peerFile;

const TPeerAction openAction("openEngineFile", [](const TPeerArguments& a) {
    peerFile = std::make_unique<TKarteiEngineFile>(peerRegistry);
    peerFile->FileName = a[0];
    peerFile->OpenFile();
    return "yes";
});
// Needs an earlier openEngineFile call, because it works on the object that call left in peerFile.
// Offsets travel as text and can be close to INT64_MAX, hence stoll.
const TPeerAction lockAction("lockRegion", [](const TPeerArguments& a) {
    return peerFile->LockRegion(std::stoll(a[0]), std::stoll(a[1]), true) ? "yes" : "no";
});

} // namespace

TEST_P(EngineFileTest, MissingFileIsNamed) {
    try {
        File("fehlt.dat")->OpenFile();
        // Without this, an open that raises nothing would leave the try block quietly and the test
        // would pass.
        FAIL();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_OSENOENT);
        EXPECT_THAT(e.Names.TableName, testing::EndsWith("fehlt.dat"));
    }
}

TEST_P(EngineFileTest, OpenersShareOneFile) {
    Write("a.dat", "0123");
    const auto first = File("a.dat"), second = File("A.DAT");
    first->OpenFile();
    second->OpenFile();
    char c = 0;
    // Each object has its own position in the shared file: first moves to 2, yet second still
    // reads the '0' at the start.
    first->Seek(2);
    second->Read(&c, 1);
    EXPECT_EQ(c, '0');
    first->Read(&c, 1);
    EXPECT_EQ(c, '2');

    // While two objects use the file, a third can neither have it alone nor create, delete or
    // rename it.
    EXPECT_EQ(OpenError("a.dat", true), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { File("a.dat")->CreateFile(); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { File("a.dat")->DeleteFile(); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { File("a.dat")->RenameFile(Folder / "b.dat"); }), KARTEI_OSEACCES);

    // Locks bytes 100 to 109. Byte 105 is then refused to second, although both objects share one
    // registry and one file.
    EXPECT_TRUE(first->LockRegion(100, 10, true));
    EXPECT_FALSE(second->LockRegion(105, 1, true));
    first->CloseFile();
    second->Write("x", 1); // the file stays open for the second user
    second->CloseFile();
    // Succeeds only if both closes were counted, since any remaining user would keep an exclusive
    // opener out.
    EXPECT_EQ(OpenError("a.dat", true), 0);
}

TEST_P(EngineFileTest, ExclusiveOpenerIsAlone) {
    const auto file = File("a.dat");
    // Creating holds the file exclusively even though Exclusive is false, so others are refused
    // until CloseFile.
    file->CreateFile();
    EXPECT_EQ(OpenError("a.dat"), KARTEI_OSEACCES);
    file->CloseFile();
    const auto exclusive = File("a.dat", true);
    exclusive->OpenFile();
    EXPECT_EQ(OpenError("a.dat"), KARTEI_OSEACCES);
}

TEST_P(EngineFileTest, RenamesAndDeletes) {
    Write("a.dat", "a");
    Write("b.dat", "b");
    // The target differs from b.dat only in letter case, so it counts as existing and isn't
    // replaced.
    EXPECT_EQ(EngineErrorOf([&] { File("a.dat")->RenameFile(Folder / "B.dat"); }), KARTEI_OSEACCES);
    File("a.dat")->RenameFile(Folder / "c.dat");
    EXPECT_FALSE(File("a.dat")->Exists());
    EXPECT_EQ(Content("c.dat"), "a");
    EXPECT_EQ(Content("b.dat"), "b");
    File("b.dat")->DeleteFile();
    EXPECT_EQ(EngineErrorOf([&] { File("b.dat")->DeleteFile(); }), KARTEI_OSENOENT);
    EXPECT_EQ(EngineErrorOf([&] { File("b.dat")->RenameFile(Folder / "d.dat"); }), KARTEI_OSENOENT);
    // Only c is left: a was renamed to it, b was deleted, and the failed renaming must not have
    // made a d.
    EXPECT_THAT(Registry.GetFileNames(Folder / "*.DAT", GetParam(), false, false),
                testing::ElementsAre("c"));
}

TEST_P(EngineFileTest, TemporaryFilesGoWithTheirLastClose) {
    const auto file = File("t.dat");
    file->Temporary = true;
    file->CreateFile();
    EXPECT_TRUE(file->Exists());
    // The creator is the only user here, so this is the last close, and it removes the file.
    file->CloseFile();
    EXPECT_FALSE(file->Exists());
}

TEST_P(EngineFileTest, ReadsAndWritesAtItsPosition) {
    const auto file = File("a.dat");
    file->CreateFile();
    file->WriteString("Länge");
    file->WriteString(std::string(300, 'x'));
    file->WriteString("");
    // A string takes one length byte plus at most 255 bytes of text. "Länge" has 6 bytes because
    // of its umlaut, the 300 x are cut to 255, and the empty string is just its length byte: 264
    // in all.
    EXPECT_EQ(file->GetPos(), 1 + 6 + 1 + 255 + 1);
    file->Seek(0);
    EXPECT_EQ(file->ReadString(), "Länge");
    EXPECT_EQ(file->ReadString(), std::string(255, 'x'));
    EXPECT_EQ(file->ReadString(), "");

    char buffer[10];
    // Mode 2 counts from the end: 264 - 4 gives position 260, which Seek returns.
    EXPECT_EQ(file->Seek(-4, 2), file->GetSize() - 4);
    EXPECT_EQ(EngineErrorOf([&] { file->Read(buffer, 5); }), KARTEI_READERR);
    // Only 4 bytes are left, so reading 5 is an error unless the third argument permits a short
    // read. The failed attempt must not move the position, or fewer than 4 bytes would come now.
    EXPECT_EQ(file->Read(buffer, 5, true), 4);
    file->Seek(3);
    // Cuts the file at the current position, here after 3 bytes.
    file->Truncate();
    EXPECT_EQ(file->GetSize(), 3);

    file->CloseFile();
    EXPECT_EQ(EngineErrorOf([&] { file->Read(buffer, 1); }), KARTEI_READERR);
    EXPECT_EQ(EngineErrorOf([&] { file->Write(buffer, 1); }), KARTEI_WRITEERR);
    EXPECT_FALSE(file->LockRegion(1, 1, true));
}

TEST_P(EngineFileTest, TemporaryNameIsGivenOutOnlyOnce) {
    const std::string first = Registry.GetTempFileName(Folder / "", ".dat", GetParam());
    EXPECT_TRUE(first.starts_with(Folder / "") && first.ends_with(".dat")) << first;
    // The test creates no file under the first name, so merely having been given out must be
    // enough to rule it out.
    EXPECT_NE(Registry.GetTempFileName(Folder / "", ".dat", GetParam()), first);
}

TEST(EngineFile, MemoryFilesKeepTheirContentsUntilCleared) {
    TKarteiFileRegistry registry;
    TKarteiEngineFile file(registry);
    file.FileName = "Teiln.dat";
    file.InMemory = true;
    file.CreateFile();
    file.Write("abc", 3);
    file.CloseFile();
    file.OpenFile();
    EXPECT_EQ(file.GetSize(), 3);
    // Removes the file from the registry at once, but the open object keeps its contents until it
    // closes. After that, nothing is left to open.
    registry.Clear();
    EXPECT_FALSE(file.Exists());
    EXPECT_EQ(file.GetSize(), 3); // the file is still open
    file.CloseFile();
    EXPECT_EQ(EngineErrorOf([&] { file.OpenFile(); }), KARTEI_OSENOENT);
}

TEST(EngineFile, ReadOnlyFiles) {
    const TTempFolder folder;
    TKarteiFileRegistry registry;
    TKarteiEngineFile file(registry);
    file.FileName = folder / "a.dat";
    file.CreateFile();
    file.CloseFile();

    // A reader must not prevent the next user from writing.
    TKarteiEngineFile reader(registry);
    reader.FileName = file.FileName;
    reader.ReadOnly = true;
    reader.OpenFile();
    file.OpenFile();
    file.Write("x", 1);
    // The shared file is open for writing by now, but the reader's own ReadOnly still applies to
    // it.
    EXPECT_EQ(EngineErrorOf([&] { reader.Write("x", 1); }), KARTEI_WRITEERR);
    // Tells whether the file itself is marked, not how this object opened it.
    EXPECT_FALSE(reader.MarkedReadOnly());
    file.CloseFile();
    reader.CloseFile();

    fs::permissions(file.FileName, fs::perms::owner_read);
    // Opening a marked file succeeds and sets ReadOnly by itself, so the refusal comes only with
    // Write.
    file.OpenFile();
    EXPECT_TRUE(file.MarkedReadOnly());
    EXPECT_TRUE(file.ReadOnly);
    EXPECT_EQ(EngineErrorOf([&] { file.Write("x", 1); }), KARTEI_WRITEERR);
}

// Another PC repeatedly opens the file exclusively for a moment.
TEST(EngineFile, FileInUseIsNotTakenForReadOnly) {
    const TTempFolder folder;
    const std::string name = folder / "a.dat";
    SysCloseFile(SysCreateFile(name));
    std::atomic<bool> stop = false;
    std::thread other([&] {
        while (!stop) {
            // Bypasses the registry, so to the engine this looks like a foreign program.
            const TSysFile file = SysOpenFile(name, false, true);
            if (file != InvalidSysFile) SysCloseFile(file);
        }
    });
    TKarteiFileRegistry registry;
    int refused = 0;
    for (int i = 0; i < 3000; ++i) {
        TKarteiEngineFile file(registry);
        file.FileName = name;
        if (EngineErrorOf([&] { file.OpenFile(); }))
            ++refused;
        else
            EXPECT_FALSE(file.ReadOnly);
    }
    stop = true;
    // The thread uses stop and name by reference and must have ended before they are destroyed.
    other.join();
    // Without any refusal the two never met, and the checks in the loop would prove nothing.
    EXPECT_GT(refused, 0);
}

TEST(EngineFile, OtherProcessesMeetTheSameLocks) {
    const TTempFolder folder;
    TKarteiFileRegistry registry;
    TKarteiEngineFile file(registry);
    file.FileName = folder / "tessari.znlc";
    file.CreateFile();
    TSecondProcess peer;
    // The creator still holds the file alone. The action throws, and the peer answers with the
    // engine's error code.
    EXPECT_EQ(peer.Call("openEngineFile", {file.FileName}), "error 11013");
    file.CloseFile();
    ASSERT_EQ(peer.Call("openEngineFile", {file.FileName}), "yes");
    file.OpenFile();

    // Locks the bytes from INT64_MAX - 65535 to INT64_MAX - 1. The peer is therefore refused the
    // last of them, but gets the byte just below the region.
    EXPECT_TRUE(file.LockRegion(INT64_MAX - 65535, 65535, true));
    EXPECT_EQ(peer.Call("lockRegion", {std::to_string(INT64_MAX - 1), "1"}), "no");
    EXPECT_EQ(peer.Call("lockRegion", {std::to_string(INT64_MAX - 65536), "1"}), "yes");
    EXPECT_TRUE(file.LockRegion(INT64_MAX - 65535, 65535, false));
    // The third argument false unlocks. A region that is no longer locked can't be unlocked again.
    EXPECT_FALSE(file.LockRegion(INT64_MAX - 65535, 65535, false));
    // The peer holds this byte since its last call. Killing it must free the byte without any
    // unlocking.
    EXPECT_FALSE(file.LockRegion(INT64_MAX - 65536, 1, true));
    peer.Kill();
    EXPECT_TRUE(file.LockRegion(INT64_MAX - 65536, 1, true));
}
