// A server's configuration file, with its former version as a backup. Both contain passwords, so
// only their owner may read them. Even after a crash, the file is complete.
#pragma once

#include "engine/support/Compression.h"

#include <optional>
#include <string>

namespace kartei {

class TKarteiConfigFile {
public:
    explicit TKarteiConfigFile(const std::string& name); // adds ".scf" if it is missing

    // Both throw EError with the system's message.
    std::optional<TKarteiBytes> Read() const; // std::nullopt if there is no file
    void Write(std::span<const std::uint8_t> bytes);

    // Call this if the file can't be decoded. The next Write() then renames the file and its backup
    // instead of overwriting them.
    void MarkUnreadable() { FUnreadable = true; }

private:
    std::string PathWithExtension(const std::string& extension) const;
    void RenameUnreadableFiles();

    const std::string FBaseName; // a full path
    bool FUnreadable = false;
};

bool IsConfigFileName(const std::string& name); // of any server, or of a backup

// Returns a full path in UTF-8, with "/" also at the end.
std::string FullDirectoryPath(const std::string& path);
bool EnsureDirectory(const std::string& path); // creates it with its parents; false on failure

} // namespace kartei
