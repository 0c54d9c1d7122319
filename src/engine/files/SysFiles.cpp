// The functions of SysFiles.h that are the same on every system.

#include "engine/files/SysFileParts.h"

#include "engine/support/errors/EngineError.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <filesystem>

namespace kartei {

namespace {

namespace fs = std::filesystem;

std::string FromPath(const fs::path& path) {
    const std::u8string text = path.generic_u8string();
    return {text.begin(), text.end()};
}

} // namespace

std::vector<std::string> ListFileNames(const std::string& mask, bool withExtensions) {
    const std::string pattern = FileNameKey(ExtractFileName(mask));
    std::vector<std::string> names;
    for (const std::string& name : SysFileNames(PathAsOnDisk(ExtractFilePath(mask)))) {
        // FileNameKey() has unified the letter case, so a case-sensitive match is enough.
        if (!WildcardMatch(FileNameKey(name), pattern, false, 0, true)) continue;
        names.push_back(withExtensions ? name : RemoveFileExtension(name));
    }
    std::sort(names.begin(), names.end());
    return names;
}

std::vector<std::string> ListFilePaths(const std::string& mask) {
    std::vector<std::string> paths = ListFileNames(mask, true);
    for (std::string& path : paths) path.insert(0, ExtractFilePath(mask));
    return paths;
}

TKarteiErrorCode OSError() {
    const int error = SysLastError();
    SetPendingOSErrorNumber(error);
    return SysErrorToEngineError(error);
}

std::string SysCurrentDir() {
    std::error_code error;
    return AddTrailingSlash(FromPath(fs::current_path(error)));
}

std::string SysTempDir() {
    std::error_code error;
    return AddTrailingSlash(FromPath(fs::temp_directory_path(error)));
}

} // namespace kartei
