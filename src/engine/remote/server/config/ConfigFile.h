// A server's configuration file on disk, with the one before it as its backup. They hold passwords,
// so only their owner may read them. At no moment is there half a file.
#pragma once

#include "engine/support/Compression.h"

#include <optional>
#include <string>

namespace kartei {

class TKarteiConfigFile {
public:
    explicit TKarteiConfigFile(const std::string& name); // ".scf" is added where it is missing

    // Both raise EError with the system's reason.
    std::optional<TKarteiBytes> Read() const; // nothing when there is no file
    void Write(std::span<const std::uint8_t> bytes);

    // The file is of no use to this server. It stays as it is, for another attempt, until the next
    // Write; that gives it and its backup names of their own, which nothing replaces.
    void MarkUnreadable() { FUnreadable = true; }

private:
    std::string NameWith(const std::string& extension) const;
    void KeepUnreadable();

    const std::string FBaseName; // a full path
    bool FUnreadable = false;
};

bool IsConfigFileName(const std::string& name); // of any server's, or of its backup

// For a path of the configuration: a full one, UTF-8 with "/" and ending in one.
std::string ExpandDirectory(const std::string& path);
bool ForceDirectory(const std::string& path); // makes it, with its parents; false when that fails

} // namespace kartei
