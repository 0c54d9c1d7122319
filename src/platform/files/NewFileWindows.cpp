/*
 * Writes new content to a temporary file with a random ending beside the target, then renames it
 * over the target. CreateReplacementFile opens the temporary file, the caller writes to it, and
 * CommitFileAndGetError flushes, closes and renames it. hasPlace_ tells the destructor whether the
 * rename succeeded; if not, the destructor deletes the temporary file.
 */
#include "platform/files/NewFile.h"

#include "base/LongPathWindows.h"
#include "platform/files/Files.h"

#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include <io.h>
#include <windows.h>

namespace {

std::wstring WidePath(const QString& fileName) {
    return LongPath(ToSystemPath(fileName).toStdWString());
}

// Virus scanners and indexing open every new file for a moment, so renaming is retried.
constexpr int Attempts = 100;
// The longest wait is 99 pauses of 20 ms, about 2 seconds, during which the caller is blocked.
constexpr DWORD Pause = 20; // milliseconds

class TNewFile : public QFile {
public:
    explicit TNewFile(const QString& fileName)
        : QFile(fileName + '~' + QUuid::createUuid().toString(QUuid::Id128).left(12)),
          fileName_(fileName) {}
    ~TNewFile() override {
        if (hasPlace_) return;
        close();
        remove(QFile::fileName()); // by name, since remove() of the object fails after a full disk
    }

    bool Open() {
        const QFileInfo old(fileName_);
        // NewOnly makes opening fail if the temporary name is already taken, so no other file is
        // overwritten.
        if (!old.exists() || old.isWritable()) return open(WriteOnly | NewOnly);
        setErrorString(qt_error_string(ERROR_ACCESS_DENIED));
        return false;
    }

    QString Commit(bool flush) {
        if (!FlushBuffer(*this)) return errorString();
        if (flush && _commit(handle()) != 0) return qt_error_string();
        // Must come before renaming, since this object's own open handle would get in the way.
        close();
        const std::wstring from = WidePath(QFile::fileName());
        const std::wstring to = WidePath(fileName_);
        for (int attempt = 1;; ++attempt) {
            if (MoveFileExW(from.c_str(), to.c_str(),
                            MOVEFILE_REPLACE_EXISTING | (flush ? MOVEFILE_WRITE_THROUGH : 0))) {
                hasPlace_ = true;
                return {};
            }
            const DWORD error = GetLastError();
            // Only these two errors can pass with time. Others end the loop at the first attempt.
            const bool isHeld = error == ERROR_SHARING_VIOLATION || error == ERROR_ACCESS_DENIED;
            if (!isHeld || attempt == Attempts) return qt_error_string(static_cast<int>(error));
            Sleep(Pause);
        }
    }

private:
    const QString fileName_;
    bool hasPlace_ = false;
};

} // namespace

std::unique_ptr<QFileDevice> CreateReplacementFile(const QString& fileName) {
    auto file = std::make_unique<TNewFile>(fileName);
    // The result can be ignored here, since the caller sees from the file whether it is open.
    file->Open();
    return file;
}

QString CommitFileAndGetError(QFileDevice& newFile, bool flush) {
    // The cast is valid only for files from CreateReplacementFile.
    return static_cast<TNewFile&>(newFile).Commit(flush);
}

// Lets others replace the file again while it is being flushed.
void FlushReplacedFile(const QString& fileName) {
    // FlushFileBuffers needs a handle with write access.
    const HANDLE file = CreateFileW(WidePath(fileName).c_str(), GENERIC_WRITE,
                                    FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                                    OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) return;
    FlushFileBuffers(file);
    CloseHandle(file);
}
