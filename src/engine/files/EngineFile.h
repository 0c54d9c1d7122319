// A file that one user has open, with a position for reading and writing. Several objects may have
// the same file open. Only one thread at a time may use an object.
#pragma once

#include "engine/files/FileRegistry.h"

#include <cstdint>
#include <functional>
#include <mutex>
#include <string>

namespace kartei {

using TKarteiCopyFileEvent = std::function<void(const std::string& fileName, int percentDone)>;

class TKarteiEngineFile {
public:
    explicit TKarteiEngineFile(TKarteiFileRegistry& registry) : FRegistry(registry) {}
    virtual ~TKarteiEngineFile(); // closes the file without calling overrides
    TKarteiEngineFile(const TKarteiEngineFile&) = delete;
    TKarteiEngineFile& operator=(const TKarteiEngineFile&) = delete;

    // Set these members before opening or creating the file.
    std::string FileName; // the path
    bool InMemory = false;
    bool Exclusive = false;
    bool ReadOnly = false; // also true after opening if the system allows no writing
    bool Temporary = false;
    bool Hidden = false;
    bool IgnoresExclusive = false; // opens the file even if this process has it open exclusively

    bool IsOpen() const { return FFile != nullptr; }
    bool MarkedReadOnly() const { return FMarkedReadOnly; } // by the file's read-only attribute
    bool Exists() const;
    virtual std::string ProperFileName() const; // for messages, 8-bit text

    // Throw an engine error with ProperFileName() if they fail.
    virtual void OpenFile();
    virtual void CreateFile(); // empties an existing file; opens it exclusively
    virtual void CloseFile();
    void DeleteFile();
    void RenameFile(const std::string& newName);

    // Throws KARTEI_READERR if fewer than `count` bytes are left, unless ignoreLessBytes is true.
    int Read(void* buffer, int count, bool ignoreLessBytes = false);
    void Write(const void* buffer, int count); // does nothing if count is 0
    void Truncate();                           // the file ends at the current position
    void Flush();                              // writes through to the disk

    // Texts are stored behind one byte with their length, and cut to 255 bytes.
    std::string ReadString();
    void WriteString(std::string_view text);

    // `from` is 0 for the start of the file, 1 for the current position, 2 for the end. Returns the
    // new position.
    std::int64_t Seek(std::int64_t position, int from = 0);
    std::int64_t GetPos() const { return FPosition; }
    std::int64_t GetSize() const;
    void CheckNotReplaced() const; // throws KARTEI_READERR if SysIsReplaced()

    // Locks or unlocks a range of bytes. Never waits or throws; see TKarteiFile.
    bool LockRegion(std::int64_t offset, std::int64_t length, bool lockIt);
    bool LocksFail() const { return FFile && FFile->LocksFail(); }
    // Keeps other threads of this process out of LockFile() until the result is destroyed.
    [[nodiscard]] std::unique_lock<TKarteiCriticalSection> LockFile();

    // Copy whole files. `compression` is 0 for plain bytes, or zlib's level 1 to 9; CopyFromFile()
    // recognises compressed copies. The progress is reported in steps of progressPercent.
    void CopyToFile(const std::string& newName, int compression,
                    const TKarteiCopyFileEvent& onCopyFile = {}, int progressPercent = 1);
    void CopyFromFile(const std::string& fromName, const TKarteiCopyFileEvent& onCopyFile = {},
                      int progressPercent = 1);

    // CopyTo writes this file at the current position of `target`, which may hold several copies.
    // CopyFrom restores it from the current position of `source`. totalBytes is the uncompressed
    // length.
    void CopyTo(TKarteiEngineFile& target, int compression,
                const TKarteiCopyFileEvent& onCopyFile = {}, int progressPercent = 1);
    void CopyFrom(TKarteiEngineFile& source, std::int64_t totalBytes,
                  const TKarteiCopyFileEvent& onCopyFile = {}, int progressPercent = 1);
    static void SkipFrom(TKarteiEngineFile& source, std::int64_t totalBytes);

private:
    void Check(int errorCode) const; // throws the error unless it is 0
    TKarteiFileRegistry::TOpenMode OpenMode() const;

    TKarteiFileRegistry& FRegistry;
    TKarteiFileRegistry::TFilePtr FFile; // null while closed
    std::int64_t FPosition = 0;
    bool FMarkedReadOnly = false;
};

} // namespace kartei
