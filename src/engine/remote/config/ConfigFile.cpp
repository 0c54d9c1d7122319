/*
 * Reads and writes a configuration as a whole file and keeps the content before it as a backup.
 * Write() first puts the new bytes into a private file with a free name, then saves the old
 * content, and renames the new file into place last, so a failure while writing the bytes leaves
 * the old file untouched. If FUnreadable is set, both old files are set aside instead.
 */
#include "engine/remote/config/ConfigFile.h"

#include "base/Errors.h"
#include "base/Text.h"
#include "engine/files/SysFiles.h"
#include "engine/session/ScopeGuard.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace kartei {

namespace {

const char* const FileExtension = ".scf";
const char* const BackupExtension = ".scb";
const mode_t OwnerOnly = S_IRUSR | S_IWUSR;

void Check(bool succeeded, const std::string& name) {
    // Taken first, because building the message may change errno.
    const int error = errno;
    if (!succeeded) throw EError(std::system_category().message(error) + " (" + name + ")");
}

std::string FullPath(const std::string& path) {
    const std::string name = BackToForwardSlashes(path);
    return name.starts_with('/') ? name : SysCurrentDir() + name;
}

// Written beside the file whose place it is to take. The engine's own new files won't do: others
// could open them before their rights are cut, and between their two renamings there is no file,
// which here would mean the default administrator.
class TNewPrivateFile {
public:
    TNewPrivateFile(std::string name, std::span<const std::uint8_t> bytes)
        : FName(std::move(name)), FFreeName(FName + "~" + UniqueNumber()) {
        // O_EXCL makes open() fail if the name exists, so the bytes can't land in a file that
        // someone else made.
        const int file =
            open(FFreeName.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, OwnerOnly);
        Check(file >= 0, FName);
        const TKarteiScopeGuard closeFile([&] { close(file); });
        // The destructor doesn't run if the constructor throws, so this guard removes the
        // unfinished file.
        TKarteiScopeGuard remove([&] { unlink(FFreeName.c_str()); });
        const int size = static_cast<int>(bytes.size());
        // Flushed before the renaming, or a power failure could leave the final name on incomplete
        // data.
        Check(SysWriteFile(file, 0, bytes.data(), size) == size && SysFlushFile(file), FName);
        remove.Dismiss();
    }
    // After TakePlace() the free name is gone and this does nothing.
    ~TNewPrivateFile() { unlink(FFreeName.c_str()); }
    TNewPrivateFile(const TNewPrivateFile&) = delete;

    void TakePlace() {
        Check(rename(FFreeName.c_str(), FName.c_str()) == 0, FName);
        SysFlushFolder(ExtractFilePath(FName));
    }

private:
    // Must be declared before FFreeName, whose initializer reads it.
    const std::string FName;
    const std::string FFreeName;
};

} // namespace

TKarteiConfigFile::TKarteiConfigFile(const std::string& name)
    : FBaseName(RemoveFileExtension(FullPath(name), FileExtension)) {}

std::string TKarteiConfigFile::NameWith(const std::string& extension) const {
    return FindPath(FBaseName + extension);
}

std::optional<TKarteiBytes> TKarteiConfigFile::Read() const {
    const std::string name = NameWith(FileExtension);
    const int file = open(name.c_str(), O_RDONLY | O_CLOEXEC);
    // A missing file is a normal case. Other failures throw, so that they aren't mistaken for it.
    if (file < 0 && errno == ENOENT) return std::nullopt;
    Check(file >= 0, name);
    const TKarteiScopeGuard closeFile([&] { close(file); });
    const std::int64_t size = SysFileSize(file);
    Check(size >= 0 && size <= INT32_MAX, name);
    TKarteiBytes bytes(size);
    Check(SysReadFile(file, 0, bytes.data(), static_cast<int>(size)) == size, name);
    return bytes;
}

void TKarteiConfigFile::Write(std::span<const std::uint8_t> bytes) {
    TNewPrivateFile file(NameWith(FileExtension), bytes);
    if (FUnreadable)
        KeepUnreadable();
    else if (const auto before = Read())
        TNewPrivateFile(NameWith(BackupExtension), *before).TakePlace();
    file.TakePlace();
    // Stays set if a step above throws, so the next Write() sets the old files aside again.
    FUnreadable = false;
}

// The backup may be the last good copy.
void TKarteiConfigFile::KeepUnreadable() {
    const std::string kept = FBaseName + "-unreadable-" + UniqueNumber();
    // The backup goes first: if its renaming fails, the main file is still in place. A file that
    // doesn't exist is skipped.
    for (const char* extension : {BackupExtension, FileExtension}) {
        const std::string name = NameWith(extension);
        Check(rename(name.c_str(), (kept + extension).c_str()) == 0 || errno == ENOENT, name);
    }
}

bool IsConfigFileName(const std::string& name) {
    const std::string key = FileNameKey(name);
    return key.ends_with(FileExtension) || key.ends_with(BackupExtension);
}

std::string ExpandDirectory(const std::string& path) {
    const std::filesystem::path full = FullPath(AnsiToUtf8(path));
    // lexically_normal() works on the text alone, so the folder needn't exist: "/a/b/../c" becomes
    // "/a/c".
    return AddTrailingSlash(FindPath(full.lexically_normal().string()));
}

bool ForceDirectory(const std::string& path) {
    const std::string directory = ExpandDirectory(path);
    std::error_code error;
    std::filesystem::create_directories(directory, error);
    // Decides the result, since create_directories() also returns false for a folder that already
    // exists.
    return std::filesystem::is_directory(directory, error);
}

} // namespace kartei
