#include "platform/files/Files.h"

#include "base/FolderAnswer.h"
#include "platform/files/FileReplacement.h"
#include "platform/files/NewFile.h"
#include "platform/files/SilentFolder.h"

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>

namespace {

const char NotOpened[] = "Datei konnte nicht geoeffnet werden";
const char NotCopied[] = "Datei konnte nicht kopiert werden";

std::string ErrorMessage(const QString& text, const QString& fileName, const QString& reason) {
    QString message = text + ": " + ToSystemPath(fileName);
    if (!reason.isEmpty()) message += " (" + reason + ")";
    return message.toStdString();
}

QString WithoutLastSlash(const QString& path) {
    return path.size() > 1 && path.endsWith('/') ? path.chopped(1) : path;
}

} // namespace

EFileError::EFileError(const QString& text, const QString& fileName, const QString& reason)
    : EError(ErrorMessage(text, fileName, reason)),
      Text(text),
      FileName(fileName),
      Reason(reason) {}

QString ToForwardSlashes(const QString& path) {
    return QString(path).replace('\\', '/');
}

QString WithSlash(const QString& path) {
    QString result = ToForwardSlashes(path);
    if (result.isEmpty()) return result;
    while (result.endsWith('/')) result.chop(1);
    return result + '/';
}

QString ToSystemPath(const QString& path) {
    return QDir::toNativeSeparators(ToForwardSlashes(path));
}

QString PathAsOnDisk(const QString& path) {
    const QString normal = ToForwardSlashes(path);
    if (normal.isEmpty()) return normal;
    if (!DoesFolderAnswer(normal.toStdString())) throw ESilentFolder(normal);
    if (QFileInfo::exists(normal)) return normal;

    const QString whole = WithoutLastSlash(normal);
    const qsizetype slash = whole.lastIndexOf('/');
    const QString name = whole.mid(slash + 1);
    const QString folder = slash < 0 ? QString() : PathAsOnDisk(whole.left(slash + 1));
    const QString rest = normal.mid(whole.size());
    const auto filter = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    // The names aren't sorted, since thousands of files may be looked up in a large folder.
    QString found;
    for (QDirIterator entries(folder.isEmpty() ? "." : folder, filter); entries.hasNext();) {
        entries.next();
        const QString entry = entries.fileName();
        const bool isSame = entry.compare(name, Qt::CaseInsensitive) == 0;
        if (isSame && (found.isEmpty() || entry < found)) found = entry;
    }
    return folder + (found.isEmpty() ? name : found) + rest;
}

QByteArray ReadWholeFile(const QString& fileName) {
    QFile file(PathAsOnDisk(fileName));
    if (!file.open(QIODevice::ReadOnly)) {
        throw EFileError(NotOpened, file.fileName(), file.errorString());
    }
    const QByteArray content = file.readAll();
    if (file.error() != QFileDevice::NoError) {
        throw EFileError(NotOpened, file.fileName(), file.errorString());
    }
    return content;
}

TFileReplacement::TFileReplacement(const QString& fileName, bool ownerOnly, const char* failure,
                                   bool isFound)
    : fileName_(isFound ? fileName : PathAsOnDisk(fileName)),
      failure_(failure),
      file_(CreateReplacementFile(fileName_)) {
    const bool ready =
        file_->isOpen() &&
        (!ownerOnly || file_->setPermissions(QFileDevice::ReadOwner | QFileDevice::WriteOwner));
    if (!ready) throw EFileError(failure_, fileName_, file_->errorString());
}

// Continues after a partial write(): if the disk is full, only the next call reports the error.
void TFileReplacement::Write(QByteArrayView bytes) {
    while (!bytes.isEmpty()) {
        const qint64 count = file_->write(bytes.data(), bytes.size());
        if (count <= 0) throw EFileError(failure_, fileName_, file_->errorString());
        bytes = bytes.sliced(count);
    }
}

void TFileReplacement::SetTime(const QDateTime& time) {
    file_->flush(); // later writes would change the time again
    file_->setFileTime(time, QFileDevice::FileModificationTime);
}

void TFileReplacement::Commit(bool flush) {
    const QString reason = CommitFileAndGetError(*file_, flush);
    if (!reason.isEmpty()) throw EFileError(failure_, fileName_, reason);
}

void ReplaceFile(const QString& fileName, const QByteArray& content, bool ownerOnly) {
    TFileReplacement file(fileName, ownerOnly);
    file.Write(content);
    file.Commit();
}

void TFileReplacement::WriteCopy(const QString& from) {
    QFile source(PathAsOnDisk(from));
    if (!source.open(QIODevice::ReadOnly)) {
        throw EFileError(NotCopied, source.fileName(), source.errorString());
    }
    QByteArray part(1 << 20, Qt::Uninitialized);
    qint64 count = 0;
    while ((count = source.read(part.data(), part.size())) > 0) Write(part.first(count));
    if (count < 0) throw EFileError(NotCopied, source.fileName(), source.errorString());
    SetTime(source.fileTime(QFileDevice::FileModificationTime));
}

void CopyFileSafely(const QString& from, const QString& to) {
    TFileReplacement target(to, false, NotCopied);
    target.WriteCopy(from);
    target.Commit();
}
