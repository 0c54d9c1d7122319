// Names of files and folders inside the engine: UTF-8 with "/" on every system. Both slashes are
// read, and letter case makes no difference.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

std::string BackToForwardSlashes(std::string_view path);
std::string AddTrailingSlash(std::string_view path); // trimmed; an empty path stays empty
std::string RemoveTrailingSlash(std::string_view path);
std::string StripSlashes(std::string_view path); // all of them at both ends

// Extensions include their full stop and are compared whatever their letter case.
// Without an extension given, any is removed.
std::string RemoveFileExtension(std::string_view name, std::string_view extension = {});
std::string ExtractFilePath(std::string_view fileName); // with its slash, empty when there is none
std::string ExtractFileName(std::string_view fileName); // without the folder
std::string ExtractFileBaseName(std::string_view fileName, std::string_view extension = {});
// A name with another extension than the old one keeps it and gets the new one behind.
std::string ReplaceFileExtension(std::string_view name, std::string_view oldExtension,
                                 std::string_view newExtension);

bool IsPathName(std::string_view name); // with a drive or a folder
bool IsMemoryDatabase(std::string_view name);

// Fifteen random digits. A name with them belongs to its maker from the start, also while there is
// no such file yet: no other thread, program or PC comes upon the same.
std::string UniqueNumber();
// Of a table that is being built to take another one's place: "~" and a number at its end.
std::string StandInName(std::string_view tableName, std::size_t maxLength);
bool IsStandInName(std::string_view tableName);

// Two names have the same key when they mean the same file: trimmed, one kind of slash, one case.
std::string FileNameKey(std::string_view name);

} // namespace kartei
