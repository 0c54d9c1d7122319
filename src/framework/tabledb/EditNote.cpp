#include "framework/tabledb/EditNote.h"

#include "base/FolderAnswer.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/tabledb/EditNotes.h"
#include "platform/files/NewFile.h"

#include <QDateTime>
#include <QDir>
#include <QSysInfo>

namespace {

constexpr auto Suffix = ".edit";
// Seconds. Older notes are left over from crashed programs.
constexpr qint64 LongestEdit = 12 * 3600;

// Returns the beginning of a note's file name: "Teiln 17 " of "Teiln 17 Anmeldung 2.edit".
QString EditNoteFilePrefix(TKarteiTable& table) {
    return table.TableName() + ' ' + QString::number(table.RecordID()) + ' ';
}

// Returns the newest notes first.
QFileInfoList FindEditNotes(const QString& verz, const QString& namePrefix) {
    if (!IsFolder(verz)) return {}; // tables in memory have no folder
    return QDir(verz).entryInfoList({namePrefix + '*' + Suffix}, QDir::Files, QDir::Time);
}

} // namespace

TEditNote::TEditNote(TKarteiTable& table) {
    if (!IsFolder(table.DatabaseName())) return;
    fileName_ = QDir(table.DatabaseName())
                    .filePath(EditNoteFilePrefix(table) + QSysInfo::machineHostName() + Suffix);
    (void)QFile(fileName_).open(QIODevice::WriteOnly);
}

TEditNote::~TEditNote() {
    if (fileName_.isEmpty()) return;
    TFolderAnswer::Of(fileName_.toStdString()).RunWhenAnswering([name = fileName_] {
        QFile::remove(name);
    });
}

QString EditingPC(TKarteiTable& table) {
    const QString record = EditNoteFilePrefix(table);
    const QFileInfoList notes = FindEditNotes(table.DatabaseName(), record);
    return notes.isEmpty() ? QString() : notes.front().completeBaseName().mid(record.size());
}

QStringList EditingPCs(const QString& verz, const QString& tableName) {
    QStringList pcs;
    const QFileInfoList notes =
        FindEditNotes(verz, tableName.isEmpty() ? QString() : tableName + ' ');
    if (notes.isEmpty()) return pcs;
    // Uses the clock of the folder's computer, because this PC's may be wrong.
    const QDateTime now =
        CreateReplacementFile(QDir(verz).filePath("Uhr"))->fileTime(QFile::FileModificationTime);
    for (const QFileInfo& note : notes) {
        if (note.lastModified().secsTo(now) > LongestEdit) break;
        pcs += note.completeBaseName().section(' ', 2);
    }
    pcs.removeDuplicates();
    return pcs;
}

bool IsEditNote(const QString& fileName) {
    return fileName.endsWith(Suffix, Qt::CaseInsensitive);
}
