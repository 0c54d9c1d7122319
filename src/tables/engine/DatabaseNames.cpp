/*
 * Sorts database names into "Memory", paths and other names, and gives paths one spelling.
 */
#include "tables/engine/DatabaseNames.h"

#include "engine/files/PathNames.h"

#include <QDir>

bool IsMemoryDatabase(const QString& name) {
    return kartei::IsMemoryDatabase(name.toStdString());
}

// The loop stops at one character, so "/" stays the root folder instead of becoming empty.
QString NormalizeFolder(const QString& path) {
    QString folder = path.trimmed().replace('\\', '/');
    while (folder.size() > 1 && folder.endsWith('/')) folder.chop(1);
    return folder;
}

bool SameDatabaseName(const QString& a, const QString& b) {
    // "Memory" is no folder, so it equals only another name for the memory database.
    if (IsMemoryDatabase(a)) return IsMemoryDatabase(b);
    return kartei::FileNameKey(NormalizeFolder(a).toStdString()) ==
           kartei::FileNameKey(NormalizeFolder(b).toStdString());
}

QString UndeclaredDatabasePath(const QString& name) {
    if (IsMemoryDatabase(name)) return MemoryDatabaseName;
    if (!kartei::IsPathName(name.toStdString())) return QDir::currentPath();
    return QDir::current().absoluteFilePath(NormalizeFolder(name));
}
