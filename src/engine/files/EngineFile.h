// One opener's view of a file: what it asks for, where it reads next, and failures as exceptions.
//
// Tables, the lock file and backups are such files. An engine file belongs to one thread at a time;
// any number of them may have the same file open.
#pragma once

#include "engine/files/FileRegistry.h"

#include <cstdint>
#include <functional>
#include <mutex>
#include <string>

namespace kartei {

// Receives the copied file's name and the percentage done.
using TKarteiCopyFileEvent = std::function<void(const std::string& fileName, int percentDone)>;

class TKarteiEngineFile {
public:
    explicit TKarteiEngineFile(TKarteiFileRegistry& registry) : FRegistry(registry) {}
    virtual ~TKarteiEngineFile(); // closes the file, but calls nothing of a derived class
    TKarteiEngineFile(const TKarteiEngineFile&) = delete;
    TKarteiEngineFile& operator=(const TKarteiEngineFile&) = delete;

    // Set before the file is opened or created.
    std::string FileName; // the path
    bool InMemory = false;
    bool Exclusive = false;
    bool ReadOnly = false; // afterwards also true when the system allows no writing
    bool Temporary = false;
    bool Hidden = false;
    bool Joins = false; // opens it also where somebody in this process has it exclusively

    bool IsOpen() const { return FFile != nullptr; }
    bool MarkedReadOnly() const { return FMarkedReadOnly; } // by the file's own attribute
    bool Exists() const;
    virtual std::string ProperFileName() const; // for messages, 8-bit text

    // All of these raise the engine error that fits, with the file's proper name.
    virtual void OpenFile();
    virtual void CreateFile(); // empties an existing file, and has the new one exclusively
    virtual void CloseFile();
    void DeleteFile();
    void RenameFile(const std::string& newName);

    // Fewer bytes than asked for raise KARTEI_READERR unless they are allowed.
    int Read(void* buffer, int count, bool ignoreLessBytes = false);
    void Write(const void* buffer, int count); // no bytes change nothing
    void Truncate();                           // the file ends at the current position
    void Flush();                              // to the disk itself

    // One length byte and the text; longer texts are cut at 255.
    std::string ReadString();
    void WriteString(std::string_view text);

    // From the start (0), the current position (1) or the end (2); returns the new position.
    std::int64_t Seek(std::int64_t position, int from = 0);
    std::int64_t GetPos() const { return FPosition; }
    std::int64_t GetSize() const;
    void CheckReplaced() const; // raises KARTEI_READERR; see SysIsReplaced

    // Locks or unlocks a range of bytes. Never waits, never raises; see TKarteiFile.
    bool LockRegion(std::int64_t offset, std::int64_t length, bool lockIt);
    bool LocksFail() const { return FFile && FFile->LocksFail(); }
    // Keeps the other threads of this process that ask for it out as long as the result lives.
    [[nodiscard]] std::unique_lock<TKarteiCriticalSection> LockFile();

    // Copies of whole files: plain bytes at compression 0, else a stream of compressed pieces at
    // zlib's level 1 to 9. Reading one recognises either. Percentages are reported in steps.
    void CopyToFile(const std::string& newName, int compression,
                    const TKarteiCopyFileEvent& onCopyFile = {}, int progressPercent = 1);
    void CopyFromFile(const std::string& fromName, const TKarteiCopyFileEvent& onCopyFile = {},
                      int progressPercent = 1);

    // Copies that stand one behind the other in another open file, at its current position. Reading
    // needs the length of the original.
    void CopyTo(TKarteiEngineFile& target, int compression,
                const TKarteiCopyFileEvent& onCopyFile = {}, int progressPercent = 1);
    void CopyFrom(TKarteiEngineFile& source, std::int64_t totalBytes,
                  const TKarteiCopyFileEvent& onCopyFile = {}, int progressPercent = 1);
    static void SkipFrom(TKarteiEngineFile& source, std::int64_t totalBytes);

private:
    void Check(int errorCode) const; // raises it unless it is 0
    TKarteiFileRegistry::TOpenMode OpenMode() const;

    TKarteiFileRegistry& FRegistry;
    TKarteiFileRegistry::TFilePtr FFile; // null while closed
    std::int64_t FPosition = 0;
    bool FMarkedReadOnly = false;
};

} // namespace kartei
