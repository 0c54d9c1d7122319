// A file on disk or in memory. All its users in this process share one object.
//
// The file registry creates, opens, closes and removes these objects, one call at a time. Any
// thread may read, write and lock.
#pragma once

#include "engine/files/SysFiles.h"
#include "engine/support/errors/ErrorCodes.h"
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
    bool Temporary = false; // deleted when its last user closes it
    bool Hidden = false;

    bool ReadOnly() const { return FReadOnly; } // the system allows no writing
    bool MarkedReadOnly() const { return FMarkedReadOnly; }
    int UseCount() const { return FUseCount; }

    // Return KARTEI_NONE or an error. Only the first Open() opens the file on disk.
    TKarteiErrorCode Open();
    TKarteiErrorCode CreateNew(); // empties an existing file
    void Close();                 // the last Close() releases all remaining locks

    // Return the number of bytes: less than `count` only at the end of the file, -1 if the system
    // fails.
    virtual int Read(std::int64_t position, void* buffer, int count) = 0;
    virtual int Write(std::int64_t position, const void* buffer, int count) = 0;
    virtual std::int64_t Size() = 0;
    virtual bool SetSize(std::int64_t size) = 0; // new bytes are zero
    virtual bool Flush() = 0;
    virtual bool IsReplaced() const { return false; } // see SysIsReplaced

    // Locks a range of bytes, up to 2^63-2 and even behind the end of the file. Never waits:
    // returns false if the range overlaps any other lock, also one of this process.
    bool Lock(std::int64_t offset, std::int64_t length);
    // Unlocks the range that begins at `offset`. Returns false if no such range is locked. If the
    // system can't unlock the range, the next Lock() tries to unlock it first, and returns false if
    // this fails again.
    bool Unlock(std::int64_t offset);
    // Returns whether the last Lock() failed for another reason than another user's lock, so that
    // waiting is useless.
    bool LocksFail() const { return FLocksFail; }

    // Lock this for several reads or writes that other threads must not interrupt.
    TKarteiCriticalSection Section;

protected:
    virtual TKarteiErrorCode OpenSystemFile() = 0;
    virtual TKarteiErrorCode CreateSystemFile() = 0;
    virtual void CloseSystemFile() = 0;
    virtual bool LockSystemRange(std::int64_t offset, std::int64_t length) { return true; }
    virtual bool UnlockSystemRange(std::int64_t offset, std::int64_t length) { return true; }

    bool FReadOnly = false;
    bool FMarkedReadOnly = false;

private:
    void FinishPendingUnlocks();

    int FUseCount = 0;
    std::mutex FLockSection;
    std::map<std::int64_t, std::int64_t> FLocks; // first byte -> last byte
    // Locks that this object has released but the system still holds: first byte -> last byte.
    std::map<std::int64_t, std::int64_t> FLeftoverLocks;
    std::atomic<bool> FLocksFail = false;
};

// A file in memory. TKarteiFileRegistry keeps its contents even while it isn't open.
class TKarteiMemoryFile final : public TKarteiFile {
public:
    using TKarteiFile::TKarteiFile;

    int Read(std::int64_t position, void* buffer, int count) override;
    int Write(std::int64_t position, const void* buffer, int count) override;
    std::int64_t Size() override;
    bool SetSize(std::int64_t size) override;
    bool Flush() override { return true; }

protected:
    TKarteiErrorCode OpenSystemFile() override { return KARTEI_NONE; }
    TKarteiErrorCode CreateSystemFile() override;
    void CloseSystemFile() override {}

private:
    std::vector<std::uint8_t> FContent;
};

// A file on disk, opened once for all its users in this process. If its folder doesn't answer,
// every call fails at once, and the file is closed when the folder answers again (FolderAnswer.h).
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

    // Away: the file can't be read now. Dead: the file was replaced or its share was disconnected,
    // so it must be opened again.
    enum TState { Fine, Away, Dead };
    TState ProbeHandle();

protected:
    TKarteiErrorCode OpenSystemFile() override;
    TKarteiErrorCode CreateSystemFile() override;
    void CloseSystemFile() override;
    bool LockSystemRange(std::int64_t offset, std::int64_t length) override;
    bool UnlockSystemRange(std::int64_t offset, std::int64_t length) override;

private:
    TFolderAnswer& FFolder = TFolderAnswer::Of(FileName);
    TSysFile FFile = InvalidSysFile;
};

} // namespace kartei
