#include "data/backup/LogCopy.h"

#include "data/backup/DataFiles.h"
#include "data/competition/LogVerzWKs.h"
#include "data/schema/TableUpgrade.h"
#include "framework/basics/AllgemeinText.h"
#include "platform/files/Files.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/KarteiTable.h"

#include <QDir>

namespace {

QString NameWithTimestamp(const QString& name) {
    return name + '_' + GetDateTimeStamp();
}

// --- Tables ---

struct TLogContent {
    bool IsReadable = false;
    QString First;
    QStringList RecordHashes; // checksums of all records, sorted

    static TLogContent Of(const QString& folder, const QString& name) try {
        TKarteiTable table(folder, name);
        table.Open();
        TLogContent log{.IsReadable = true, .First = table.RecordHash()};
        for (table.First(); !table.Eof(); table.Next()) log.RecordHashes << table.RecordHash();
        log.RecordHashes.sort();
        return log;
    } catch (const EDatabaseError&) {
        return {}; // IsReadable is false, and the log is kept for a repair
    }

    bool Contains(const TLogContent& other) const {
        return IsReadable && other.IsReadable &&
               std::ranges::includes(RecordHashes, other.RecordHashes);
    }
    // Versions of the same log have the same first record. An unreadable log counts as shorter.
    bool IsLongerVersionOf(const TLogContent& other) const {
        return IsReadable &&
               (!other.IsReadable ||
                (First == other.First && RecordHashes.size() > other.RecordHashes.size()));
    }
};

// The folders of a merge. New files for the folder `To` are created in `New`.
struct TLogFolders {
    QString From, To, New;
    bool IsShared;
};

void CopyTable(const QStringList& files, const QString& folder, const QString& name) {
    for (const QString& file : files) {
        CopyFileSafely(file, WithSlash(folder) + name + '.' + QFileInfo(file).suffix());
    }
}

void KeepFullerTableOrBoth(const TLogFolders& places, const QString& name) {
    const QStringList files = TableFiles(places.From, name), present = TableFiles(places.To, name);
    const QString kept = NameWithTimestamp(name);
    if (!present.isEmpty()) {
        const QString dat = WithSlash(places.To) + name + ".dat";
        if (ReadWholeFile(WithSlash(places.From) + name + ".dat") == ReadWholeFile(dat)) return;
        const TLogContent ours = TLogContent::Of(places.From, name),
                          theirs = TLogContent::Of(places.To, name);
        if (theirs.Contains(ours)) return;
        if (!ours.Contains(theirs)) {
            const bool isInUse = places.IsShared && theirs.IsReadable;
            if (!ours.IsReadable || isInUse || theirs.IsLongerVersionOf(ours)) {
                return CopyTable(files, places.New, kept);
            }
            CopyTable(present, places.New, kept);
        }
    }
    CopyTable(files, places.New, name);
}

// --- Others ---

void KeepFullerFileOrBoth(const TLogFolders& places, const QFileInfo& file) {
    const QFileInfo there(PathAsOnDisk(WithSlash(places.To) + file.fileName()));
    if (there.exists()) {
        const QByteArray ours = ReadWholeFile(file.filePath());
        const QByteArray theirs = ReadWholeFile(there.filePath());
        if (theirs.startsWith(ours)) return;
        if (!ours.startsWith(theirs)) {
            const QString kept = WithSlash(places.New) +
                                 NameWithTimestamp(there.completeBaseName()) + '.' + there.suffix();
            if (places.IsShared) return CopyFileSafely(file.filePath(), kept);
            CopyFileSafely(there.filePath(), kept);
        }
    }
    CopyFileSafely(file.filePath(), WithSlash(places.New) + there.fileName());
}

void MergeSingleLogFolder(const QString& from, const QString& to) {
    QDir().mkpath(to);
    TFileSwap swap(to);
    MergeLogFolder(from, to, swap);
    swap.Commit();
    MergeWKsOfLogVerz(from, to);
}

} // namespace

void MergeLogFolder(const QString& from, const QString& to, TFileSwap& swap,
                    bool isTargetSharedWithOtherWKs) {
    const TLogFolders places{from, to, swap.NewVerz(), isTargetSharedWithOtherWKs};
    QSet<QString> tables;
    for (const QString& file : PermanentFiles(from)) {
        const QFileInfo info(file);
        if (info.suffix().compare("dat", Qt::CaseInsensitive) == 0) {
            tables += info.completeBaseName();
            KeepFullerTableOrBoth(places, info.completeBaseName());
        }
    }
    for (const QString& file : PermanentFiles(from)) {
        static const QStringList parts{"dat", "idx", "blb"};
        const QFileInfo info(file);
        const bool isPart = parts.contains(info.suffix(), Qt::CaseInsensitive) &&
                            tables.contains(info.completeBaseName());
        if (!isPart) KeepFullerFileOrBoth(places, info);
    }
}

void MergeAllLogs(const QString& from, const QString& to) {
    GetDefaultSession().DropConnections();
    MergeSingleLogFolder(from, to);
    for (const QString& name : QDir(from).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        MergeSingleLogFolder(WithSlash(from) + name, WithSlash(to) + name);
    }
}
