#include "engine/remote/server/config/ConfigFile.h"

#include "base/Errors.h"
#include "base/Text.h"
#include "engine/files/PrivateFile.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/errors/ErrorCodes.h"

#include <filesystem>
#include <system_error>

namespace kartei {

namespace {

namespace fs = std::filesystem;

const char* const FileExtension = ".scf";
const char* const BackupExtension = ".scb";

void ThrowIfFailed(bool succeeded, const std::string& name) {
    const int error = SysLastError();
    if (!succeeded) throw EError(std::system_category().message(error) + " (" + name + ")");
}

bool IsLastErrorFileNotFound() {
    return SysErrorToEngineError(SysLastError()) == KARTEI_OSENOENT;
}

fs::path ToPath(const std::string& name) {
    return std::u8string(name.begin(), name.end());
}

std::string FullPath(const std::string& path) {
    const std::u8string full = fs::absolute(ToPath(BackToForwardSlashes(path))).generic_u8string();
    return {full.begin(), full.end()};
}

// Writes a new file, then replaces the old one. The engine's class for this isn't safe: others
// could open the file before its rights are set. For a moment there would also be no file, and a
// server that starts then accepts the default administrator.
class TNewPrivateFile {
public:
    TNewPrivateFile(std::string name, std::span<const std::uint8_t> bytes)
        : FName(std::move(name)), FFreeName(FName + "~" + RandomDigits()) {
        const TSysFile file = SysCreatePrivateFile(FFreeName);
        ThrowIfFailed(file != InvalidSysFile, FName);
        TKarteiScopeGuard remove([&] { SysDeleteFile(FFreeName); });
        const TKarteiScopeGuard closeFile([&] { SysCloseFile(file); });
        const int size = static_cast<int>(bytes.size());
        ThrowIfFailed(SysWriteFile(file, 0, bytes.data(), size) == size && SysFlushFile(file),
                      FName);
        remove.Dismiss();
    }
    ~TNewPrivateFile() {
        if (!FHasPlace) SysDeleteFile(FFreeName);
    }
    TNewPrivateFile(const TNewPrivateFile&) = delete;

    void TakePlace() {
        ThrowIfFailed(SysRenameAndReplace(FFreeName, FName), FName);
        FHasPlace = true;
        SysFlushFolder(ExtractFilePath(FName));
    }

private:
    const std::string FName;
    const std::string FFreeName;
    bool FHasPlace = false;
};

} // namespace

TKarteiConfigFile::TKarteiConfigFile(const std::string& name)
    : FBaseName(RemoveFileExtension(FullPath(name), FileExtension)) {}

std::string TKarteiConfigFile::PathWithExtension(const std::string& extension) const {
    return PathAsOnDisk(FBaseName + extension);
}

std::optional<TKarteiBytes> TKarteiConfigFile::Read() const {
    const std::string name = PathWithExtension(FileExtension);
    const TSysFile file = SysOpenFile(name, true, false);
    if (file == InvalidSysFile && IsLastErrorFileNotFound()) return std::nullopt;
    ThrowIfFailed(file != InvalidSysFile, name);
    const TKarteiScopeGuard closeFile([&] { SysCloseFile(file); });
    const std::int64_t size = SysFileSize(file);
    ThrowIfFailed(size >= 0 && size <= INT32_MAX, name);
    TKarteiBytes bytes(size);
    ThrowIfFailed(SysReadFile(file, 0, bytes.data(), static_cast<int>(size)) == size, name);
    return bytes;
}

void TKarteiConfigFile::Write(std::span<const std::uint8_t> bytes) {
    TNewPrivateFile file(PathWithExtension(FileExtension), bytes);
    if (FUnreadable)
        RenameUnreadableFiles();
    else if (const auto before = Read())
        TNewPrivateFile(PathWithExtension(BackupExtension), *before).TakePlace();
    file.TakePlace();
    FUnreadable = false;
}

// Keeps the unreadable file and its backup under other names: the backup may be the last good copy.
void TKarteiConfigFile::RenameUnreadableFiles() {
    const std::string kept = FBaseName + "-unreadable-" + RandomDigits();
    for (const char* extension : {BackupExtension, FileExtension}) {
        const std::string name = PathWithExtension(extension);
        ThrowIfFailed(SysRenameFile(name, kept + extension) || IsLastErrorFileNotFound(), name);
    }
}

bool IsConfigFileName(const std::string& name) {
    const std::string key = FileNameKey(name);
    return key.ends_with(FileExtension) || key.ends_with(BackupExtension);
}

std::string FullDirectoryPath(const std::string& path) {
    const fs::path normal = ToPath(FullPath(AnsiToUtf8(path))).lexically_normal();
    const std::u8string name = normal.generic_u8string();
    return AddTrailingSlash(PathAsOnDisk({name.begin(), name.end()}));
}

bool EnsureDirectory(const std::string& path) {
    const fs::path directory = ToPath(FullDirectoryPath(path));
    std::error_code error;
    fs::create_directories(directory, error);
    return fs::is_directory(directory, error);
}

} // namespace kartei
