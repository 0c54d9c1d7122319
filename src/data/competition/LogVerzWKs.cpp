/*
 * Tracks which competitions use a log folder, so that deleting one doesn't remove another's logs.
 * Changes go through ChangeWKsOfLogVerz, which reads the list, lets a callback edit it, and writes
 * it back if it differs. Paths are normalized before they are added, and compared without regard
 * to case when they are added, removed or matched. File errors are logged rather than passed to
 * the caller.
 */
#include "data/competition/LogVerzWKs.h"

#include "base/FolderAnswer.h"
#include "data/competition/WKFolders.h"
#include "platform/files/Files.h"

#include <QDir>
#include <QFileInfo>

static QString NormalizedVerz(const QString& wkVerz) {
    return QDir::cleanPath(ToForwardSlashes(wkVerz));
}

static QStringList ReadWKsOfLogVerz(const QString& logVerz) {
    const QString file = WithSlash(logVerz) + LogVerzWKsFile;
    if (!QFileInfo::exists(file)) return {};
    return QString::fromUtf8(ReadWholeFile(file)).split('\n', Qt::SkipEmptyParts);
}

static void WriteWKsOfLogVerz(const QString& logVerz, const QStringList& wkVerze) {
    const QString file = WithSlash(logVerz) + LogVerzWKsFile;
    // An empty list leaves no file, which ReadWKsOfLogVerz takes as an empty list again.
    if (wkVerze.isEmpty()) {
        QFile::remove(file);
    } else {
        ReplaceFile(file, (wkVerze.join('\n') + '\n').toUtf8());
    }
}

static void ChangeWKsOfLogVerz(const QString& logVerz,
                               const std::function<void(QStringList& users)>& change) {
    try {
        const QStringList before = ReadWKsOfLogVerz(logVerz);
        QStringList users = before;
        change(users);
        if (users != before) WriteWKsOfLogVerz(logVerz, users);
    } catch (const EFileError& error) {
        qWarning().noquote() << error.what();
    }
}

void AddToWKsOfLogVerz(const QString& wkVerz) {
    ChangeWKsOfLogVerz(GetLogVerzName(wkVerz), [&](QStringList& users) {
        const QString user = NormalizedVerz(wkVerz);
        if (!users.contains(user, Qt::CaseInsensitive)) users += user;
    });
}

void RemoveFromWKsOfLogVerz(const QString& wkVerz) {
    ChangeWKsOfLogVerz(GetLogVerzName(wkVerz), [&](QStringList& users) {
        const QString gone = NormalizedVerz(wkVerz);
        users.removeIf(
            [&](const QString& user) { return user.compare(gone, Qt::CaseInsensitive) == 0; });
    });
}

// Returns false if the competition was deleted: its parent folder exists, but the competition
// doesn't.
static bool MayWKExist(const QString& wkVerz) {
    // The order matters: the disk is searched only if the folder answers. If "2025/Staffel" has no
    // WKCfg.dat but "2025" exists, the competition was deleted. If "2025" is missing too, it still
    // counts, as its disk may be absent.
    return !DoesFolderAnswer(WithSlash(wkVerz).toStdString()) ||
           QFileInfo::exists(PathAsOnDisk(wkVerz + "/WKCfg.dat")) ||
           !QFileInfo::exists(PathAsOnDisk(QFileInfo(wkVerz).path()));
}

bool HasLogVerzOtherWKs(const QString& wkVerz) {
    const QString self = NormalizedVerz(wkVerz);
    try {
        return std::ranges::any_of(
            ReadWKsOfLogVerz(GetLogVerzName(wkVerz)), [&](const QString& user) {
                return user.compare(self, Qt::CaseInsensitive) != 0 && MayWKExist(user);
            });
    } catch (const EFileError& error) {
        qWarning().noquote() << error.what();
        // An unreadable list counts as shared, since a wrong "no" would let DeleteWKVerz delete
        // another competition's logs.
        return true;
    }
}

void MergeWKsOfLogVerz(const QString& fromLogVerz, const QString& toLogVerz) {
    QStringList fromUsers;
    // Only reads: the callback leaves the list as it is, so nothing is written back. A file error
    // is logged and leaves fromUsers empty.
    ChangeWKsOfLogVerz(fromLogVerz, [&](const QStringList& users) { fromUsers = users; });
    if (fromUsers.isEmpty()) return;
    ChangeWKsOfLogVerz(toLogVerz, [&](QStringList& users) {
        users += fromUsers;
        users.removeDuplicates();
    });
}
