// A new file that is written beside an old one and then replaces it. TFileReplacement uses it.
#pragma once

#include <QFileDevice>

#include <memory>

// Returns a file open for writing, or a closed one with the reason. It is deleted with the object
// unless it has replaced the old file.
std::unique_ptr<QFileDevice> CreateReplacementFile(const QString& fileName);

// Calls flush() twice: if the disk gets full, the first call may write only a part without an
// error.
inline bool FlushBuffer(QFileDevice& file) {
    return file.flush() || file.flush();
}

// Flushes the new file to the disk and replaces the old one in one step. If this fails, returns the
// reason and leaves the old file. Without `flush`, a power cut in the next seconds could destroy
// both, unless FlushReplaced is called soon, on any thread. FlushReplaced ignores errors.
QString CommitNewFile(QFileDevice& newFile, bool flush = true);
void FlushReplaced(const QString& fileName);
