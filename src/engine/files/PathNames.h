// Functions for the names of files and folders. Inside the engine, names are UTF-8 with "/" on
// every system. The functions accept both slashes, and letter case makes no difference.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

std::string BackToForwardSlashes(std::string_view path);
std::string AddTrailingSlash(std::string_view path); // trimmed; an empty path stays empty
std::string RemoveTrailingSlash(std::string_view path);
std::string StripSlashes(std::string_view path); // removes all slashes at both ends

// Extensions include their full stop, and letter case makes no difference. If no extension is
// passed, any extension is removed.
std::string RemoveFileExtension(std::string_view name, std::string_view extension = {});
std::string ExtractFilePath(std::string_view fileName); // with its slash; empty if there is none
std::string ExtractFileName(std::string_view fileName); // without the folder
std::string ExtractFileBaseName(std::string_view fileName, std::string_view extension = {});
// If the name doesn't end with oldExtension, only appends newExtension.
std::string ReplaceFileExtension(std::string_view name, std::string_view oldExtension,
                                 std::string_view newExtension);

bool IsPathName(std::string_view name); // with a drive or a folder
bool IsMemoryDatabase(std::string_view name);

// Returns fifteen random digits, which no other thread, program or PC gets. Use them in the name of
// a new file, so that nobody else creates a file of this name.
std::string UniqueNumber();
// Returns the name for a table that is being built and will replace another one. It ends with "~"
// and a number.
std::string ReplacementName(std::string_view tableName, std::size_t maxLength);
bool IsReplacementName(std::string_view tableName);

// Returns a key that is the same for all names of a file: trimmed, with one kind of slash and in
// one letter case.
std::string FileNameKey(std::string_view name);

} // namespace kartei
