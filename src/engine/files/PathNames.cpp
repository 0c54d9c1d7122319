#include "engine/files/PathNames.h"

#include "engine/support/text/TextRoutines.h"

#include <unicode/unistr.h>

#include <algorithm>
#include <random>

namespace kartei {

namespace {

const char* const Slashes = "/\\";

bool IsSlash(char c) {
    return c == '/' || c == '\\';
}

// Returns the position of the extension's full stop, or the end of the name if there is none.
std::size_t ExtensionStart(std::string_view name) {
    const std::size_t stop = name.rfind('.');
    if (stop == std::string_view::npos) return name.size();
    return name.find_first_of(Slashes, stop) == std::string_view::npos ? stop : name.size();
}

} // namespace

std::string BackToForwardSlashes(std::string_view path) {
    std::string result(path);
    std::replace(result.begin(), result.end(), '\\', '/');
    return result;
}

std::string AddTrailingSlash(std::string_view path) {
    std::string result(TrimText(path));
    if (!result.empty() && !IsSlash(result.back())) result += '/';
    return result;
}

std::string RemoveTrailingSlash(std::string_view path) {
    path = TrimText(path);
    if (!path.empty() && IsSlash(path.back())) path.remove_suffix(1);
    return std::string(path);
}

std::string TrimSlashes(std::string_view path) {
    while (!path.empty() && IsSlash(path.front())) path.remove_prefix(1);
    while (!path.empty() && IsSlash(path.back())) path.remove_suffix(1);
    return std::string(path);
}

std::string RemoveFileExtension(std::string_view name, std::string_view extension) {
    const std::size_t start = ExtensionStart(name);
    if (!extension.empty() && FileNameKey(name.substr(start)) != FileNameKey(extension)) {
        return std::string(name);
    }
    return std::string(name.substr(0, start));
}

std::string ExtractFilePath(std::string_view fileName) {
    return std::string(fileName.substr(0, fileName.find_last_of(Slashes) + 1));
}

std::string ExtractFileName(std::string_view fileName) {
    return std::string(fileName.substr(fileName.find_last_of(Slashes) + 1));
}

std::string ExtractFileBaseName(std::string_view fileName, std::string_view extension) {
    return RemoveFileExtension(ExtractFileName(fileName), extension);
}

std::string ReplaceFileExtension(std::string_view name, std::string_view oldExtension,
                                 std::string_view newExtension) {
    std::string result(TrimText(name));
    if (!oldExtension.empty()) result = RemoveFileExtension(result, oldExtension);
    return result.append(newExtension);
}

bool IsPathName(std::string_view name) {
    return name.find_first_of(":/\\") != std::string_view::npos;
}

bool IsMemoryDatabase(std::string_view name) {
    return FileNameKey(TrimSlashes(name)) == "memory";
}

std::string RandomDigits() {
    const std::int64_t first = 100'000'000'000'000;
    std::random_device random;
    return std::to_string(std::uniform_int_distribution(first, 10 * first - 1)(random));
}

std::string TemporaryTableName(std::string_view tableName, std::size_t maxLength) {
    const std::string suffix = "~" + RandomDigits();
    return std::string(tableName.substr(0, maxLength - suffix.size())) + suffix;
}

bool IsTemporaryTableName(std::string_view tableName) {
    const std::size_t mark = tableName.find_last_not_of("0123456789");
    return mark != std::string_view::npos && mark + 1 < tableName.size() && tableName[mark] == '~';
}

std::string FileNameKey(std::string_view name) {
    std::string key = BackToForwardSlashes(TrimText(name));
    if (std::none_of(key.begin(), key.end(), [](char c) { return c & 0x80; })) {
        for (char& c : key) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
        return key;
    }
    std::string folded;
    icu::UnicodeString::fromUTF8(key).foldCase().toUTF8String(folded);
    return folded;
}

} // namespace kartei
