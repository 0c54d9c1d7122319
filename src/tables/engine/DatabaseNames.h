// The names of databases in settings and input fields: a folder in any spelling, or "Memory".
#pragma once

#include <QString>

inline constexpr const char* MemoryDatabaseName = "Memory";

bool IsMemoryDatabase(const QString& name);

// Returns the standard spelling of a folder: "/" between its parts and none at the end.
QString NormalizeFolder(const QString& path);

// Returns whether two names mean the same database. Case-insensitive.
bool SameDatabaseName(const QString& a, const QString& b);

// Returns the absolute path if `name` is a path, "Memory" for the in-memory database, and the
// current folder for any other name.
QString UndeclaredDatabasePath(const QString& name);
