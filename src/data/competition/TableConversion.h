// Helpers for converting the tables of a folder.
#pragma once

#include <QString>

#include <functional>

// Calls `change` with the wait cursor. If a table or file can't be converted, tells the user and
// throws EAbort.
void RunTableConversionOrAbort(const std::function<void()>& change);

// Deletes the backup files that the engine leaves after rebuilding tables.
void DeleteBackupFiles(const QString& folder);
