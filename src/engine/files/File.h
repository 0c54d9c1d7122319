// A file as this process has it: one object for everybody who opens it, on disk or in memory.
//
// The file registry makes, finds and drops these objects, and opens and closes them one call at a
// time; reading, writing and locking may happen on any thread.
#pragma once

#include "engine/files/SysFiles.h"
#include "engine/support/threads/CriticalSection.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace kartei {

class TKarteiFile {
public:
    explicit TKarteiFile(std::string fileName) : FileName(std::move(fileName)) {}
    virtual ~TKarteiFile() = default;
    TKarteiFile(const TKarteiFile&) = delete;
    TKarteiFile& operator=(const TKarteiFile&) = delete;

    std::string FileName;
    bool Exclusive = false;
    bool Temporary = false; // deleted with its last close
    bool Hidden = false;

    bool ReadOnly() const { return FReadOnly; } // the system lets nobody here write
    bool MarkedReadOnly() const { return FMarkedReadOnly; }
    int UseCount() const { return FUseCount; }

    // 0, or the engine error that says why it failed. Only the first opening reaches the disk.
    int Open();
    int CreateNew(); // empties it
    void Close();    // the last one gives back the locks that were left

    // The bytes moved, fewer only where the file ends; -1 when the system fails.
    virtual int Read(std::int64_t position, void* buffer, int count) = 0;
    virtual int Write(std::int64_t position, const void* buffer, int count) = 0;
    virtual std::int64_t Size() = 0;
    virtual bool SetSize(std::int64_t size) = 0; // new bytes are zero
    virtual bool Flush() = 0;
    virtual bool IsReplaced() const { return false; } // see SysIsReplaced

    // A range of bytes, against every other lock on the file, in this process too. Never waits.
    // Ranges may lie far behind the end of the file, up to 2^63 - 2.
    bool Lock(std::int64_t offset, std::int64_t length);
    // False when no range begins there. When the system fails, the range counts as given back all
    // the same: what was done under it is done. The next lock tries it again first, or fails.
    bool Unlock(std::int64_t offset);
    // The last lock wasn't refused for another one's sake: waiting would be in vain.
    bool LocksFail() const { return FLocksFail; }

    // Held across several reads or writes that must stay together.
    TKarteiCriticalSection Section;

protected:
    virtual int OpenSystem() = 0;
    virtual int CreateSystem() = 0;
    virtual void CloseSystem() = 0;
    virtual bool LockSystem(std::int64_t offset, std::int64_t length) { return true; }
    virtual bool UnlockSystem(std::int64_t offset, std::int64_t length) { return true; }

    bool FReadOnly = false;
    bool FMarkedReadOnly = false;

private:
    void ReleaseLeftLocks();

    int FUseCount = 0;
    std::mutex FLockSection;
    std::map<std::int64_t, std::int64_t> FLocks;     // first byte -> last byte
    std::map<std::int64_t, std::int64_t> FLeftLocks; // the system may still hold them
    std::atomic<bool> FLocksFail = false;
};

// Lives in the registry, with its contents, also while nobody has it open.
class TKarteiMemoryFile final : public TKarteiFile {
public:
    using TKarteiFile::TKarteiFile;

    int Read(std::int64_t position, void* buffer, int count) override;
    int Write(std::int64_t position, const void* buffer, int count) override;
    std::int64_t Size() override;
    bool SetSize(std::int64_t size) override;
    bool Flush() override { return true; }

protected:
    int OpenSystem() override { return 0; }
    int CreateSystem() override;
    void CloseSystem() override {}

private:
    std::vector<std::uint8_t> FContent;
};

// One file of the system for all openers of the process. While its folder is silent every call
// fails at once, and what is closed then is left to the folder's thread.
class TKarteiPhysicalFile final : public TKarteiFile {
public:
    using TKarteiFile::TKarteiFile;
    ~TKarteiPhysicalFile() override;

    int Read(std::int64_t position, void* buffer, int count) override;
    int Write(std::int64_t position, const void* buffer, int count) override;
    std::int64_t Size() override;
    bool SetSize(std::int64_t size) override;
    bool Flush() override;
    bool IsReplaced() const override { return SysIsReplaced(FFile, FileName); }

    // A share that was away for some time has closed its open files: they fail for good, though new
    // ones can be opened and read. Replaced files are dead too.
    enum TState { Fine, Away, Dead };
    TState State();

protected:
    int OpenSystem() override;
    int CreateSystem() override;
    void CloseSystem() override;
    bool LockSystem(std::int64_t offset, std::int64_t length) override;
    bool UnlockSystem(std::int64_t offset, std::int64_t length) override;

private:
    TFolderAnswer& FFolder = TFolderAnswer::Of(FileName);
    TSysFile FFile = InvalidSysFile;
};

} // namespace kartei
