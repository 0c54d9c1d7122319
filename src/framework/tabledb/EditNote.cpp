#include "framework/tabledb/EditNote.h"

#include <QDir>
#include <QSysInfo>

namespace {

constexpr auto Suffix = ".edit"; // behind the name of the PC
constexpr int MaxLength = 200;   // of the text

QByteArray TextOf(TKarteiTable& table) {
    return table.TableName().toUtf8() + ' ' + QByteArray::number(table.RecordID());
}

} // namespace

TEditNote::TEditNote(TKarteiTable& table) {
    const QDir folder(table.DatabaseName());
    if (table.DatabaseName().isEmpty() || !folder.exists()) return; // it has no files here
    fileName_ = folder.filePath(QSysInfo::machineHostName() + Suffix);
    QFile file(fileName_);
    if (file.open(QIODevice::WriteOnly)) file.write(TextOf(table));
}

TEditNote::~TEditNote() {
    if (!fileName_.isEmpty()) QFile::remove(fileName_);
}

QString EditingPC(TKarteiTable& table) {
    const QDir folder(table.DatabaseName());
    if (table.DatabaseName().isEmpty()) return {};
    const QByteArray wanted = TextOf(table);
    for (const QString& name : folder.entryList({QString('*') + Suffix}, QDir::Files)) {
        QFile file(folder.filePath(name));
        if (file.open(QIODevice::ReadOnly) && file.read(MaxLength) == wanted) {
            return name.chopped(qstrlen(Suffix));
        }
    }
    return {};
}
