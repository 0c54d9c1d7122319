#include "platform/files/NewFile.h"

#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace {

QString LastError() {
    return QString::fromLocal8Bit(std::strerror(errno));
}

// Also returns true for file systems that can't flush.
bool Flush(int file) {
    return fsync(file) == 0 || errno == EINVAL || errno == ENOTSUP;
}

// Returns the target of a link, so that the target is replaced and the link stays.
QString ResolveLink(const QString& fileName) {
    const QFileInfo info(fileName);
    const QString target = info.isSymLink() ? info.canonicalFilePath() : QString();
    return target.isEmpty() ? fileName : target;
}

class TNewFile : public QFile {
public:
    explicit TNewFile(const QString& place)
        : QFile(place + '~' + QUuid::createUuid().toString(QUuid::Id128).left(12)), place_(place) {}
    ~TNewFile() override {
        if (hasPlace_) return;
        close();
        remove(QFile::fileName()); // by name, since remove() of the object fails after a full disk
    }

    void Open() {
        const QFileInfo old(place_);
        if (old.exists() && (!old.isFile() || !old.isWritable())) {
            setErrorString(QString::fromLocal8Bit(std::strerror(old.isDir() ? EISDIR : EACCES)));
        } else if (open(WriteOnly | NewOnly) && old.exists()) {
            setPermissions(old.permissions());
        }
    }

    QString Commit(bool flush) {
        if (!FlushBuffer(*this)) return errorString();
        if (flush && !Flush(handle())) return LastError();
        const QByteArray from = encodeName(fileName()), to = encodeName(place_);
        if (std::rename(from.constData(), to.constData()) != 0) return LastError();
        hasPlace_ = true;
        close();
        // Flushes the folder too, so that users can pull out a USB stick now.
        if (flush) FlushReplacedFile(QFileInfo(place_).path());
        return {};
    }

private:
    const QString place_;
    bool hasPlace_ = false;
};

} // namespace

std::unique_ptr<QFileDevice> CreateReplacementFile(const QString& fileName) {
    auto file = std::make_unique<TNewFile>(ResolveLink(fileName));
    file->Open();
    return file;
}

QString CommitFileAndGetError(QFileDevice& newFile, bool flush) {
    return static_cast<TNewFile&>(newFile).Commit(flush);
}

void FlushReplacedFile(const QString& fileName) {
    const int file = open(QFile::encodeName(fileName).constData(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return;
    Flush(file);
    close(file);
}
