#include "platform/Files.h"

#include "platform/FileReplacement.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

#include <cerrno>
#include <cstring>

#ifdef Q_OS_WIN
#include <io.h>
#else
#include <unistd.h>
#endif

namespace {

const char NotOpened[] = "Datei konnte nicht geoeffnet werden";
const char NotSaved[] = "Datei konnte nicht gespeichert werden";
const char NotCopied[] = "Datei konnte nicht kopiert werden";

std::string Message(const QString& text, const QString& fileName, const QString& reason) {
    QString message = text + ": " + ForPeople(fileName);
    if (!reason.isEmpty()) message += " (" + reason + ")";
    return message.toStdString();
}

QString WithoutLastSlash(const QString& path) {
    return path.size() > 1 && path.endsWith('/') ? path.chopped(1) : path;
}

// QSaveFile flushes too, but takes a failure for success. Some file systems can't flush at all.
bool FlushToDisk(QSaveFile& file) {
    if (!file.flush()) return false;
#ifdef Q_OS_WIN
    return _commit(file.handle()) == 0;
#else
    return fsync(file.handle()) == 0 || errno == EINVAL || errno == ENOTSUP;
#endif
}

void Commit(QSaveFile& file, const char* text) {
    if (!FlushToDisk(file)) {
        const QString reason = file.error() != QFileDevice::NoError
                                   ? file.errorString()
                                   : QString::fromLocal8Bit(std::strerror(errno));
        file.cancelWriting();
        throw EFileError(text, file.fileName(), reason);
    }
    if (!file.commit()) throw EFileError(text, file.fileName(), file.errorString());
}

} // namespace

EFileError::EFileError(const QString& text, const QString& fileName, const QString& reason)
    : EError(Message(text, fileName, reason)), Text(text), FileName(fileName) {}

QString NormalizePath(const QString& path) {
    return QString(path).replace('\\', '/');
}

QString WithSlash(const QString& path) {
    QString result = NormalizePath(path);
    if (result.isEmpty()) return result;
    while (result.endsWith('/')) result.chop(1);
    return result + '/';
}

QString ForPeople(const QString& path) {
    return QDir::toNativeSeparators(NormalizePath(path));
}

QString FindPath(const QString& path) {
    const QString normal = NormalizePath(path);
    if (normal.isEmpty() || QFileInfo::exists(normal)) return normal;

    const QString whole = WithoutLastSlash(normal);
    const qsizetype slash = whole.lastIndexOf('/');
    const QString name = whole.mid(slash + 1);
    const QString folder = slash < 0 ? QString() : FindPath(whole.left(slash + 1));
    const QString rest = normal.mid(whole.size());
    const auto filter = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QString& entry : QDir(folder).entryList(filter, QDir::Name)) {
        if (entry.compare(name, Qt::CaseInsensitive) == 0) return folder + entry + rest;
    }
    return folder + name + rest;
}

QByteArray ReadWholeFile(const QString& fileName) {
    QFile file(FindPath(fileName));
    if (!file.open(QIODevice::ReadOnly)) {
        throw EFileError(NotOpened, file.fileName(), file.errorString());
    }
    const QByteArray content = file.readAll();
    if (file.error() != QFileDevice::NoError) {
        throw EFileError(NotOpened, file.fileName(), file.errorString());
    }
    return content;
}

TFileReplacement::TFileReplacement(const QString& fileName, bool ownerOnly)
    : file_(FindPath(fileName)) {
    const bool ready =
        file_.open(QIODevice::WriteOnly) &&
        (!ownerOnly || file_.setPermissions(QFileDevice::ReadOwner | QFileDevice::WriteOwner));
    if (!ready) throw EFileError(NotSaved, file_.fileName(), file_.errorString());
}

void TFileReplacement::Write(QByteArrayView bytes) {
    if (bytes.isEmpty() || file_.write(bytes.data(), bytes.size()) == bytes.size()) return;
    throw EFileError(NotSaved, file_.fileName(), file_.errorString());
}

void TFileReplacement::Commit() {
    ::Commit(file_, NotSaved);
}

void ReplaceFile(const QString& fileName, const QByteArray& content, bool ownerOnly) {
    TFileReplacement file(fileName, ownerOnly);
    file.Write(content);
    file.Commit();
}

void CopyFileSafely(const QString& from, const QString& to) {
    QFile source(FindPath(from));
    if (!source.open(QIODevice::ReadOnly)) {
        throw EFileError(NotCopied, source.fileName(), source.errorString());
    }
    QSaveFile target(FindPath(to));
    if (!target.open(QIODevice::WriteOnly)) {
        throw EFileError(NotCopied, target.fileName(), target.errorString());
    }

    QByteArray part(1 << 20, Qt::Uninitialized);
    qint64 count = 0;
    while ((count = source.read(part.data(), part.size())) > 0) {
        if (target.write(part.constData(), count) != count) {
            throw EFileError(NotCopied, target.fileName(), target.errorString());
        }
    }
    if (count < 0) throw EFileError(NotCopied, source.fileName(), source.errorString());

    target.flush();
    target.setFileTime(source.fileTime(QFileDevice::FileModificationTime),
                       QFileDevice::FileModificationTime);
    Commit(target, NotCopied);
}
