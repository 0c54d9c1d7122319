// Around the conversion of a folder's tables.
#pragma once

#include <QString>

#include <functional>

// With the waiting cursor. What goes wrong with a table or a file is told and ends in EAbort.
void RunTableConversion(const std::function<void()>& change);

// What the engine leaves of tables that it has rebuilt.
void DeleteBackupFiles(const QString& folder);
