#include "engine/files/File.h"

#include "engine/support/errors/EngineError.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kartei {

TKarteiErrorCode TKarteiFile::Open() {
    const TKarteiErrorCode error = FUseCount == 0 ? OpenSystemFile() : KARTEI_NONE;
    if (!error) ++FUseCount;
    return error;
}

TKarteiErrorCode TKarteiFile::CreateNew() {
    const TKarteiErrorCode error = CreateSystemFile();
    if (!error) ++FUseCount;
    return error;
}

void TKarteiFile::Close() {
    if (FUseCount == 0 || --FUseCount > 0) return;
    {
        const std::lock_guard lock(FLockSection);
        FLocks.clear();
        FLeftoverLocks.clear();
    }
    CloseSystemFile();
}

bool TKarteiFile::Lock(std::int64_t offset, std::int64_t length) {
    if (offset < 0 || length < 1 || length > INT64_MAX - offset) return false;
    const std::int64_t end = offset + length - 1;
    if (offset <= SysOpenByte && end >= SysOpenByte) return false;

    const std::lock_guard lock(FLockSection);
    FinishPendingUnlocks();
    FLocksFail = !FLeftoverLocks.empty();
    if (FLocksFail) return false;
    const auto next = FLocks.lower_bound(offset);
    if (next != FLocks.end() && next->first <= end) return false;
    if (next != FLocks.begin() && std::prev(next)->second >= offset) return false;
    if (!LockSystemRange(offset, length)) {
        FLocksFail = !SysIsInUse(SysLastError());
        return false;
    }
    FLocks.emplace_hint(next, offset, end);
    return true;
}

bool TKarteiFile::Unlock(std::int64_t offset) {
    const std::lock_guard lock(FLockSection);
    const auto found = FLocks.find(offset);
    if (found == FLocks.end()) return false;
    FLeftoverLocks.insert(FLocks.extract(found));
    FinishPendingUnlocks();
    return true;
}

void TKarteiFile::FinishPendingUnlocks() {
    std::erase_if(FLeftoverLocks, [this](const auto& range) {
        return UnlockSystemRange(range.first, range.second - range.first + 1);
    });
}

TKarteiErrorCode TKarteiMemoryFile::CreateSystemFile() {
    return SetSize(0) ? KARTEI_NONE : KARTEI_OSENOMEM;
}

int TKarteiMemoryFile::Read(std::int64_t position, void* buffer, int count) {
    const std::lock_guard lock(Section);
    const auto size = static_cast<std::int64_t>(FContent.size());
    if (position < 0 || position >= size) return 0;
    count = static_cast<int>(std::min<std::int64_t>(count, size - position));
    std::memcpy(buffer, FContent.data() + position, count);
    return count;
}

int TKarteiMemoryFile::Write(std::int64_t position, const void* buffer, int count) {
    const std::lock_guard lock(Section);
    if (position < 0) return -1;
    const std::int64_t end = position + count;
    if (end > static_cast<std::int64_t>(FContent.size()) && !SetSize(end)) return -1;
    std::memcpy(FContent.data() + position, buffer, count);
    return count;
}

std::int64_t TKarteiMemoryFile::Size() {
    const std::lock_guard lock(Section);
    return static_cast<std::int64_t>(FContent.size());
}

bool TKarteiMemoryFile::SetSize(std::int64_t size) {
    const std::lock_guard lock(Section);
    try {
        FContent.resize(size);
        return true;
    } catch (const std::exception&) { // no memory, or more than a vector can hold
        return false;
    }
}

TKarteiPhysicalFile::~TKarteiPhysicalFile() {
    if (FFile != InvalidSysFile) CloseSystemFile();
}

// Opens the file for writing if possible, since later users share the handle and may write.
TKarteiErrorCode TKarteiPhysicalFile::OpenSystemFile() {
    const int marked = SysFolderAnswers(FFolder) ? SysFileReadOnly(FileName) : -1;
    if (marked < 0) return OSError();
    FMarkedReadOnly = FReadOnly = marked > 0;
    if (!FReadOnly) {
        FFile = SysOpenFile(FileName, false, Exclusive, Temporary, Hidden);
        // If the file is only in use, don't try to open it for reading: if it has just become free,
        // this would succeed, and the file would stay read-only for the whole process.
        FReadOnly = FFile == InvalidSysFile && !SysIsInUse(SysLastError());
    }
    if (FReadOnly) FFile = SysOpenFile(FileName, true, Exclusive, Temporary, Hidden);
    return FFile == InvalidSysFile ? OSError() : KARTEI_NONE;
}

TKarteiErrorCode TKarteiPhysicalFile::CreateSystemFile() {
    FMarkedReadOnly = FReadOnly = false;
    if (SysFolderAnswers(FFolder)) FFile = SysCreateFile(FileName, Temporary, Hidden);
    return FFile == InvalidSysFile ? OSError() : KARTEI_NONE;
}

void TKarteiPhysicalFile::CloseSystemFile() {
    FFolder.RunWhenAnswering([file = std::exchange(FFile, InvalidSysFile)] { SysCloseFile(file); });
}

int TKarteiPhysicalFile::Read(std::int64_t position, void* buffer, int count) {
    return SysFolderAnswers(FFolder) ? SysReadFile(FFile, position, buffer, count) : -1;
}

int TKarteiPhysicalFile::Write(std::int64_t position, const void* buffer, int count) {
    return SysFolderAnswers(FFolder) ? SysWriteFile(FFile, position, buffer, count) : -1;
}

std::int64_t TKarteiPhysicalFile::Size() {
    return SysFolderAnswers(FFolder) ? SysFileSize(FFile) : -1;
}

bool TKarteiPhysicalFile::SetSize(std::int64_t size) {
    return SysFolderAnswers(FFolder) && SysTruncateFile(FFile, size);
}

bool TKarteiPhysicalFile::Flush() {
    return SysFolderAnswers(FFolder) && SysFlushFile(FFile);
}

bool TKarteiPhysicalFile::LockSystemRange(std::int64_t offset, std::int64_t length) {
    return SysFolderAnswers(FFolder) && SysLockFile(FFile, offset, length);
}

bool TKarteiPhysicalFile::UnlockSystemRange(std::int64_t offset, std::int64_t length) {
    return SysFolderAnswers(FFolder) && SysUnlockFile(FFile, offset, length);
}

TKarteiPhysicalFile::TState TKarteiPhysicalFile::ProbeHandle() {
    char byte;
    if (!IsReplaced() && Read(0, &byte, 1) >= 0 && !SysIsDiskPulledOut(FFile, FileName))
        return Fine;
    const TSysFile anew =
        SysFolderAnswers(FFolder) ? SysOpenFile(FileName, true, false) : InvalidSysFile;
    if (anew == InvalidSysFile) return Away;
    const bool isRead = SysReadFile(anew, 0, &byte, 1) >= 0;
    SysCloseFile(anew);
    return isRead ? Dead : Away;
}

} // namespace kartei
