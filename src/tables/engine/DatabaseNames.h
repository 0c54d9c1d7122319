// The names of databases in settings and input fields: a folder in any spelling, or "Memory".
#pragma once

#include <QString>

inline constexpr const char* MemoryDatabaseName = "Memory";

bool IsMemoryDatabase(const QString& name);

// Returns the standard spelling of a folder: "/" between its parts and none at the end.
QString NormalizeFolder(const QString& path);

// Ignores letter case and the spelling of folders.
bool SameDatabaseName(const QString& a, const QString& b);

// Returns the path for a name that no TKarteiDatabase has: an absolute path, "Memory" or, for any
// other name, the current folder.
QString UndeclaredDatabasePath(const QString& name);
