// A new file that is written beside an old one and then replaces it. TFileReplacement uses it.
#pragma once

#include <QFileDevice>

#include <memory>

// Creates a file that will replace `fileName`. If this fails, the returned file isn't open, and
// errorString() has the reason. If the replacement never happens, the destructor deletes the new
// file.
std::unique_ptr<QFileDevice> CreateReplacementFile(const QString& fileName);

// Repeats a failed flush(): on a full disk, the first failure may lack a reason.
inline bool FlushBuffer(QFileDevice& file) {
    return file.flush() || file.flush();
}

// Flushes the new file to the disk and replaces the old one in one step. If this fails, returns the
// reason and leaves the old file. Without `flush`, call FlushReplacedFile soon, on any thread:
// until then, a power cut could destroy both files. FlushReplacedFile ignores errors.
QString CommitFileAndGetError(QFileDevice& newFile, bool flush = true);
void FlushReplacedFile(const QString& fileName);
