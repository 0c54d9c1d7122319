// Database names in settings and input fields: a folder or "Memory".
#pragma once

#include <QString>

inline constexpr const char* MemoryDatabaseName = "Memory";

bool IsMemoryDatabase(const QString& name);

// Returns the folder with "/" between its parts and none at the end.
QString NormalizeFolder(const QString& path);

// Treats "\" as "/". Ignores letter case and a "/" at the end.
bool SameDatabaseName(const QString& a, const QString& b);

// Returns the path for a name that belongs to no TKarteiDatabase object. Makes a path absolute, and
// keeps "Memory". For other names, returns the current folder.
QString UndeclaredDatabasePath(const QString& name);
