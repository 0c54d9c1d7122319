// Functions for the names of files and folders. The engine's names are UTF-8 with "/" on every
// system. The functions accept both slashes and ignore letter case.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

std::string BackToForwardSlashes(std::string_view path);
std::string AddTrailingSlash(std::string_view path); // trimmed; an empty path stays empty
std::string RemoveTrailingSlash(std::string_view path);
std::string TrimSlashes(std::string_view path); // removes all slashes at both ends

// Extensions include their full stop. If no extension is passed, any extension is removed.
std::string RemoveFileExtension(std::string_view name, std::string_view extension = {});
std::string ExtractFilePath(std::string_view fileName); // with its slash; empty if there is none
std::string ExtractFileName(std::string_view fileName); // without the folder
std::string ExtractFileBaseName(std::string_view fileName, std::string_view extension = {});
// If the name doesn't end with oldExtension, only appends newExtension.
std::string ReplaceFileExtension(std::string_view name, std::string_view oldExtension,
                                 std::string_view newExtension);

bool IsPathName(std::string_view name); // with a drive or a folder
bool IsMemoryDatabase(std::string_view name);

// Returns fifteen random digits that no other thread, program or PC gets, for the name of a new
// file.
std::string RandomDigits();
// Returns a name for a new table that will replace another one. It ends with "~" and a number.
std::string TemporaryTableName(std::string_view tableName, std::size_t maxLength);
bool IsTemporaryTableName(std::string_view tableName);

// Returns a key that is the same for all spellings of a file's name.
std::string FileNameKey(std::string_view name);

} // namespace kartei
