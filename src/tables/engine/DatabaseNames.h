// What people and settings write for a database: a folder in any spelling, or "Memory".
#pragma once

#include <QString>

inline constexpr const char* MemoryDatabaseName = "Memory";

bool IsMemoryDatabase(const QString& name);

// The one spelling of a folder: "/" between its parts and none at the end.
QString FolderName(const QString& path);

// Whether two names mean the same; letter case doesn't count, as with files.
bool SameDatabaseName(const QString& a, const QString& b);

// Where the tables of a database are that nobody has declared: its folder, as an absolute path, or
// "Memory". A name without any slash means the current folder.
QString UndeclaredDatabase(const QString& name);
