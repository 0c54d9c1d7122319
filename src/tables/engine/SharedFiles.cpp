#include "tables/engine/SharedFiles.h"

#include "engine/files/FlushTogether.h"
#include "engine/files/SysFiles.h"
#include "engine/support/ScopeGuard.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiEngine.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>

#include <functional>
#include <vector>

using namespace kartei;

static void RaiseIfFailed(bool done, const QString& fileName) {
    if (done) return;
    const int error = OSError();
    RaiseError(static_cast<std::uint16_t>(error),
               {.TableName = ToAnsi(QFileInfo(fileName).fileName())});
}

bool DeleteUnusedFile(const QString& fileName) {
    const std::string name = fileName.toStdString();
    return DoesFolderAnswer(name) && SysDeleteFile(name);
}

void RenameUnusedFile(const QString& fileName, const QString& newName) {
    RaiseIfFailed(SysRenameFile(fileName.toStdString(), newName.toStdString()), fileName);
}

void FlushFile(const QString& fileName) {
    const TSysFile file = SysOpenFile(fileName.toStdString(), false, false);
    RaiseIfFailed(file != InvalidSysFile, fileName);
    const TKarteiScopeGuard close([file] { SysCloseFile(file); });
    RaiseIfFailed(SysFlushFile(file), fileName);
}

void FlushFiles(const QStringList& fileNames) {
    if (fileNames.isEmpty()) return;
    std::vector<std::function<void()>> flushes;
    for (const QString& fileName : fileNames) flushes.push_back([=] { FlushFile(fileName); });
    FlushTogether(flushes);
    const QString folder = QFileInfo(fileNames.first()).path();
    RaiseIfFailed(SysFlushFolder(folder.toStdString()), folder);
}

TFileLock::TFileLock(const QString& fileName, int longestWait)
    : fileName_(fileName), file_(InvalidSysFile) {
    Create(longestWait);
}

void TFileLock::Create(int longestWait) {
    constexpr int pause = 5; // milliseconds
    file_ = SysCreateFile(fileName_.toStdString());
    for (const QDeadlineTimer end(longestWait); file_ == InvalidSysFile;) {
        RaiseIfFailed(!end.hasExpired(), fileName_);
        QThread::msleep(pause);
        file_ = SysCreateFile(fileName_.toStdString());
    }
}

void TFileLock::AllowReading() {
    const auto reopen = [this] {
        SysCloseFile(file_);
        file_ = SysOpenFile(fileName_.toStdString(), false, false);
        return file_ != InvalidSysFile;
    };
    if (reopen()) return;
    // While the file was closed, another PC has deleted it as a leftover.
    Create(1000);
    RaiseIfFailed(reopen(), fileName_);
}

TFileLock::~TFileLock() {
    const std::string name = fileName_.toStdString();
    TFolderAnswer::Of(name).RunWhenAnswering([file = file_, name] {
        SysCloseFile(file);
        SysDeleteFile(name);
    });
}
