#include "shell/LogCopy.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/Files.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/KarteiTable.h"

#include <QDir>

namespace {

struct TLog {
    QString First; // its first record
    int Count = 0;

    // A damaged log is like no other: it may still be repaired.
    static TLog Of(const QString& folder, const QString& name) try {
        TKarteiTable table(folder, name);
        table.Open();
        table.First();
        return {table.IsEmpty() ? QString() : table.RecordHash(), table.RecordCount()};
    } catch (const EDatabaseError&) {
        return {folder, 1};
    }
};

QFileInfoList FilesOfTable(const QString& folder, const QString& name) {
    QFileInfoList files = QDir(folder).entryInfoList(QDir::Files);
    files.removeIf([&](const QFileInfo& file) {
        return file.completeBaseName().compare(name, Qt::CaseInsensitive) != 0;
    });
    return files;
}

void SetAside(const QString& folder, const QString& name) {
    const QString kept = name + '_' + GetDateTimeStamp();
    for (const QFileInfo& file : FilesOfTable(folder, name)) {
        if (QFile::rename(file.filePath(), WithSlash(folder) + kept + '.' + file.suffix()))
            continue;
        throw EFileError("Datei konnte nicht umbenannt werden", file.filePath(), {});
    }
}

// False when the log there has all that this one has.
bool MakeWay(const QString& from, const QString& to, const QString& name) {
    if (FilesOfTable(to, name).isEmpty()) return true;
    const QString dat = '/' + name + ".dat";
    if (ReadWholeFile(from + dat) == ReadWholeFile(to + dat)) return false;
    const TLog ours = TLog::Of(from, name), theirs = TLog::Of(to, name);
    GetDefaultSession().DropConnections();
    if (ours.Count == 0 || (ours.First == theirs.First && ours.Count <= theirs.Count)) return false;
    if (theirs.Count > 0 && ours.First != theirs.First) SetAside(to, name);
    return true;
}

void TakeFolder(const QString& from, const QString& to) {
    QDir().mkpath(to);
    const QDir folder(from);
    for (const QFileInfo& table : folder.entryInfoList({"*.dat"}, QDir::Files)) {
        const QString name = table.completeBaseName();
        if (!MakeWay(from, to, name)) continue;
        for (const QFileInfo& file : FilesOfTable(from, name)) {
            CopyFileSafely(file.filePath(), WithSlash(to) + file.fileName());
        }
    }
    for (const QFileInfo& file : folder.entryInfoList({"*.csv", "*.txt", "*.log"}, QDir::Files)) {
        const QFileInfo there(FindPath(WithSlash(to) + file.fileName()));
        if (there.exists() && there.size() >= file.size()) continue;
        CopyFileSafely(file.filePath(), there.filePath());
    }
}

} // namespace

void TakeLogs(const QString& from, const QString& to) {
    GetDefaultSession().DropConnections();
    TakeFolder(from, to);
    for (const QString& name : QDir(from).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        TakeFolder(WithSlash(from) + name, WithSlash(to) + name);
    }
}
