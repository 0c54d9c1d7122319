#include "shell/LogCopy.h"

#include "data/schema/TableUpgrade.h"
#include "framework/basics/AllgemeinText.h"
#include "platform/Files.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/KarteiTable.h"

#include <QDir>

namespace {

QString KeptName(const QString& name) {
    return name + '_' + GetDateTimeStamp();
}

void Rename(const QString& file, const QString& newFile) {
    if (QFile::rename(file, newFile)) return;
    throw EFileError("Datei konnte nicht umbenannt werden", file, {});
}

// --- Tables ---

struct TLog {
    bool IsReadable = false;
    QString First;
    QStringList Records; // the checksums of all, sorted

    static TLog Of(const QString& folder, const QString& name) try {
        TKarteiTable table(folder, name);
        table.Open();
        TLog log{.IsReadable = true, .First = table.RecordHash()};
        for (table.First(); !table.Eof(); table.Next()) log.Records << table.RecordHash();
        log.Records.sort();
        return log;
    } catch (const EDatabaseError&) {
        return {}; // it may still be repaired
    }

    bool Contains(const TLog& other) const {
        return IsReadable && other.IsReadable && std::ranges::includes(Records, other.Records);
    }
    // Both began as the same log, and this one has become the longer since.
    bool OutgrewCopy(const TLog& other) const {
        return IsReadable && (!other.IsReadable ||
                              (First == other.First && Records.size() > other.Records.size()));
    }
};

// The name for our log in the other folder; empty when the one there has all that ours has.
QString MakeWay(const QString& from, const QString& to, const QString& name) {
    const QStringList present = TableFiles(to, name);
    if (present.isEmpty()) return name;
    const QString dat = '/' + name + ".dat";
    if (ReadWholeFile(from + dat) == ReadWholeFile(to + dat)) return {};
    const TLog ours = TLog::Of(from, name), theirs = TLog::Of(to, name);
    GetDefaultSession().DropConnections();
    if (theirs.Contains(ours)) return {};
    if (ours.Contains(theirs)) return name;
    const QString kept = KeptName(name);
    if (theirs.OutgrewCopy(ours)) return kept;
    for (const QString& file : present) {
        Rename(file, WithSlash(to) + kept + '.' + QFileInfo(file).suffix());
    }
    return name;
}

void TakeTable(const QString& from, const QString& to, const QString& name) {
    const QString newName = MakeWay(from, to, name);
    if (newName.isEmpty()) return;
    for (const QString& file : TableFiles(from, name)) {
        CopyFileSafely(file, WithSlash(to) + newName + '.' + QFileInfo(file).suffix());
    }
}

// --- Texts ---

void TakeText(const QFileInfo& file, const QString& to) {
    const QFileInfo there(FindPath(WithSlash(to) + file.fileName()));
    if (there.exists()) {
        const QByteArray ours = ReadWholeFile(file.filePath());
        const QByteArray theirs = ReadWholeFile(there.filePath());
        if (theirs.startsWith(ours)) return;
        if (!ours.startsWith(theirs)) {
            Rename(there.filePath(),
                   WithSlash(to) + KeptName(there.completeBaseName()) + '.' + there.suffix());
        }
    }
    CopyFileSafely(file.filePath(), there.filePath());
}

void TakeFolder(const QString& from, const QString& to) {
    QDir().mkpath(to);
    const QDir folder(from);
    for (const QFileInfo& table : folder.entryInfoList({"*.dat"}, QDir::Files)) {
        TakeTable(from, to, table.completeBaseName());
    }
    for (const QFileInfo& file : folder.entryInfoList({"*.csv", "*.txt", "*.log"}, QDir::Files)) {
        TakeText(file, to);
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
