// All files that the engine has open in this process, and the files of the in-memory database.
//
// There is one file object for each name, however many tables, sessions or threads open it. Slashes
// and letter case make no difference in names. Files on disk are registered while they are open.
// Files in memory stay with their contents until they are deleted or Clear() is called. The engine
// manager owns the program's only registry.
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

    // Throws if the disk or the server doesn't answer, so that an existing file never seems to be
    // missing.
    bool FileExists(const std::string& name, bool inMemory);
    // Returns the names of the files that match the mask. Its last part may contain "*".
    // includePath has an effect only for files in memory.
    std::vector<std::string> GetFileNames(const std::string& mask, bool inMemory, bool includePath,
                                          bool includeExtensions);
    // Returns a name that no file in the folder has and that no other caller gets.
    std::string GetTempFileName(const std::string& folder, const std::string& extension,
                                bool inMemory);

    // These functions return 0 or the engine's error code, which is KARTEI_OSEACCES if the file is
    // in use. But OpenFile() also opens a file that is in use if all its users share it. With
    // `mode.Joins`, it even opens a file that this process has open exclusively.
    int OpenFile(const std::string& name, const TOpenMode& mode, TFilePtr& file);
    // Creates the file or empties an existing one, and opens it exclusively.
    int CreateFile(const std::string& name, const TOpenMode& mode, TFilePtr& file);
    void CloseFile(const TFilePtr& file);
    int RenameFile(const std::string& name, bool inMemory, const std::string& newName);
    int DeleteFile(const std::string& name, bool inMemory);

    // Returns the worst state of the open files on disk. A file in the state Dead stays dead, also
    // for new users, until all its users have closed it.
    TKarteiPhysicalFile::TState WorstState();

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
