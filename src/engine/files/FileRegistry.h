// All files that the engine has open in this process, and the files of the in-memory database.
//
// All users of a file share one file object. Slashes and letter case make no difference in names.
// Files on disk are registered while they are open, files in memory until they are deleted or
// Clear() is called.
#pragma once

#include "engine/files/File.h"
#include "engine/support/Compression.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace kartei {

class TKarteiFileRegistry {
public:
    using TFilePtr = std::shared_ptr<TKarteiFile>;

    struct TOpenMode {
        bool InMemory = false;
        bool Exclusive = false;
        bool Temporary = false;
        bool Hidden = false;
        bool IgnoresExclusive = false;
    };

    TKarteiCompression Compression; // for copies; set it before using files

    // Throws if the disk or the server doesn't answer, so that an existing file never seems
    // missing.
    bool FileExists(const std::string& name, bool inMemory);
    // The last part of `mask` may contain "*". includePath adds the folder to the names of files in
    // memory; names of files on disk never have it.
    std::vector<std::string> GetFileNames(const std::string& mask, bool inMemory, bool includePath,
                                          bool includeExtensions);
    // Returns a name that no file in the folder has and that no other caller gets.
    std::string GetTempFileName(const std::string& folder, const std::string& extension,
                                bool inMemory);

    // These functions return 0 or the engine's error code. Several users can have the same file
    // open, but not if one of them wants it exclusively: then OpenFile() returns KARTEI_OSEACCES,
    // unless `mode.IgnoresExclusive` is set.
    int OpenFile(const std::string& name, const TOpenMode& mode, TFilePtr& file);
    // Creates the file or empties an existing one, and opens it exclusively.
    int CreateFile(const std::string& name, const TOpenMode& mode, TFilePtr& file);
    void CloseFile(const TFilePtr& file);
    int RenameFile(const std::string& name, bool inMemory, const std::string& newName);
    int DeleteFile(const std::string& name, bool inMemory);

    // Returns the worst state of the open files on disk. A Dead file stays dead, also for new
    // users, until all its users have closed it.
    TKarteiPhysicalFile::TState ProbeOpenFiles();

    // Deletes the in-memory database. Files that are still open stay usable until they are closed.
    void Clear();

private:
    struct TFileList {
        std::mutex Section;
        std::map<std::string, TFilePtr> Files; // by FileNameKey

        TFilePtr Find(const std::string& name) const;
    };

    TFileList& List(bool inMemory) { return inMemory ? FMemoryFiles : FPhysicalFiles; }

    TFileList FPhysicalFiles;
    TFileList FMemoryFiles;
};

} // namespace kartei
