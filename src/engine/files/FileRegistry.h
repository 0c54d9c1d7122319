// All files that the engine has open in this process, and the files of the in-memory database.
//
// However many tables, sessions or threads open a name, there is one file object for it. Names are
// the same whatever their slashes and letter case. Disk files are here while they are open; memory
// files stay with their contents until they are deleted or Clear is called.
// The engine manager owns the one registry of the program.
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
        bool Joins = false;
    };

    TKarteiCompression Compression; // of copies; set before files are used

    // Raises when the disk or the server doesn't answer: a file that is there must not seem gone.
    bool FileExists(const std::string& name, bool inMemory);
    // The file names that match the mask, whose last part may contain "*". Only memory files can
    // have their path in front.
    std::vector<std::string> GetFileNames(const std::string& mask, bool inMemory, bool includePath,
                                          bool includeExtensions);
    // A name that no file of the folder has, and that nobody else gets.
    std::string GetTempFileName(const std::string& folder, const std::string& extension,
                                bool inMemory);

    // Each returns 0 or the engine's error code. A file in use gives KARTEI_OSEACCES, except to
    // those who open it shared beside others who do, and those who join this process's openers.
    int OpenFile(const std::string& name, const TOpenMode& mode, TFilePtr& file);
    // Empties an existing file. The creator has it exclusively.
    int CreateFile(const std::string& name, const TOpenMode& mode, TFilePtr& file);
    void CloseFile(const TFilePtr& file);
    int RenameFile(const std::string& name, bool inMemory, const std::string& newName);
    int DeleteFile(const std::string& name, bool inMemory);

    // Of the open files on disk. Whoever opens a dead one gets the same, until all have closed it.
    TKarteiPhysicalFile::TState WorstState();

    // Drops the in-memory database. Whoever still has a file open keeps it until the close.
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
