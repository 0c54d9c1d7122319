/*
 * Keeps file contents in memory while a batch exists and writes them when the outermost one ends.
 * The constructor and destructor count the batches in scopes, and AddIfActive stores content only
 * while that count is above 0. Write replaces the files one after the other and leaves flushing to
 * another thread.
 */
#include "platform/files/SaveBatch.h"

#include "platform/files/FileReplacement.h"
#include "platform/files/Files.h"
#include "platform/files/NewFile.h"

#include <QDebug>

#include <future>
#include <map>
#include <utility>
#include <vector>

namespace {

using TFiles = std::map<QString, QByteArray>;

// Each thread has its own count and contents.
thread_local int scopes = 0;
thread_local TFiles files;

void Write(const TFiles& written) {
    std::vector<QString> replaced;
    for (const auto& [fileName, content] : written) {
        // Errors are caught for each file, so that one failure doesn't stop the rest.
        try {
            TFileReplacement file(fileName);
            file.Write(content);
            file.Commit(false);
            replaced.push_back(fileName);
        } catch (const EFileError& error) {
            qWarning().noquote() << QString::fromStdString(error.what());
        }
    }
    static std::future<void> flushing; // the program waits for it before it ends
    // The assignment first waits for an earlier flush that is still running.
    flushing = std::async(std::launch::async, [replaced] {
        for (const QString& fileName : replaced) FlushReplacedFile(fileName);
    });
}

} // namespace

TSaveBatch::TSaveBatch() {
    ++scopes;
}

TSaveBatch::~TSaveBatch() {
    if (--scopes > 0 || files.empty()) return;
    try {
        Write(std::exchange(files, {}));
    } catch (const std::exception& error) {
        qWarning() << error.what();
    }
}

std::optional<QByteArray> TSaveBatch::PendingContent(const QString& fileName) {
    const auto file = files.find(fileName);
    return file == files.end() ? std::nullopt : std::optional(file->second);
}

bool TSaveBatch::AddIfActive(const QString& fileName, const QByteArray& content) {
    if (scopes > 0) files[fileName] = content;
    return scopes > 0;
}
