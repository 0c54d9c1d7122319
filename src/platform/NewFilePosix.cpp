#include "platform/NewFile.h"

#include <QSaveFile>

#include <cerrno>
#include <cstring>
#include <unistd.h>

std::unique_ptr<QFileDevice> NewFileFor(const QString& fileName) {
    auto file = std::make_unique<QSaveFile>(fileName);
    file->open(QIODevice::WriteOnly);
    return file;
}

// QSaveFile flushes too, but takes a failure for success. Some file systems can't flush at all.
static bool FlushToDisk(QSaveFile& file) {
    return FlushBuffer(file) && (fsync(file.handle()) == 0 || errno == EINVAL || errno == ENOTSUP);
}

QString TakePlace(QFileDevice& newFile) {
    auto& file = static_cast<QSaveFile&>(newFile);
    if (!FlushToDisk(file)) {
        const QString reason = file.error() != QFileDevice::NoError
                                   ? file.errorString()
                                   : QString::fromLocal8Bit(std::strerror(errno));
        file.cancelWriting();
        return reason;
    }
    return file.commit() ? QString() : file.errorString();
}
