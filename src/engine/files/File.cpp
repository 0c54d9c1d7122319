#include "engine/files/File.h"

#include "engine/support/errors/EngineError.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kartei {

int TKarteiFile::Open() {
    const int error = FUseCount == 0 ? OpenSystem() : 0;
    if (!error) ++FUseCount;
    return error;
}

int TKarteiFile::CreateNew() {
    const int error = CreateSystem();
    if (!error) ++FUseCount;
    return error;
}

void TKarteiFile::Close() {
    if (FUseCount == 0 || --FUseCount > 0) return;
    {
        const std::lock_guard lock(FLockSection);
        FLocks.clear();
        FLeftLocks.clear();
    }
    CloseSystem();
}

bool TKarteiFile::Lock(std::int64_t offset, std::int64_t length) {
    if (offset < 0 || length < 1 || length > INT64_MAX - offset) return false;
    const std::int64_t end = offset + length - 1;
    if (offset <= SysOpenByte && end >= SysOpenByte) return false;

    const std::lock_guard lock(FLockSection);
    ReleaseLeftLocks();
    FLocksFail = !FLeftLocks.empty();
    if (FLocksFail) return false;
    const auto next = FLocks.lower_bound(offset);
    if (next != FLocks.end() && next->first <= end) return false;
    if (next != FLocks.begin() && std::prev(next)->second >= offset) return false;
    if (!LockSystem(offset, length)) {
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
    FLeftLocks.insert(FLocks.extract(found));
    ReleaseLeftLocks();
    return true;
}

void TKarteiFile::ReleaseLeftLocks() {
    std::erase_if(FLeftLocks, [this](const auto& range) {
        return UnlockSystem(range.first, range.second - range.first + 1);
    });
}

int TKarteiMemoryFile::CreateSystem() {
    return SetSize(0) ? 0 : KARTEI_OSENOMEM;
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
    if (FFile != InvalidSysFile) CloseSystem();
}

// Opens the file for writing if possible, even if the first user only reads: later users share the
// handle, and may want to write.
int TKarteiPhysicalFile::OpenSystem() {
    const int marked = SysAnswers(FFolder) ? SysFileReadOnly(FileName) : -1;
    if (marked < 0) return OSError();
    FMarkedReadOnly = FReadOnly = marked > 0;
    if (!FReadOnly) {
        FFile = SysOpenFile(FileName, false, Exclusive, Temporary, Hidden);
        // If opening for writing has failed only because the file is in use, don't open it for
        // reading instead. It may be free by now, and would then stay read-only for the whole
        // process.
        FReadOnly = FFile == InvalidSysFile && !SysIsInUse(SysLastError());
    }
    if (FReadOnly) FFile = SysOpenFile(FileName, true, Exclusive, Temporary, Hidden);
    return FFile == InvalidSysFile ? OSError() : 0;
}

int TKarteiPhysicalFile::CreateSystem() {
    FMarkedReadOnly = FReadOnly = false;
    if (SysAnswers(FFolder)) FFile = SysCreateFile(FileName, Temporary, Hidden);
    return FFile == InvalidSysFile ? OSError() : 0;
}

void TKarteiPhysicalFile::CloseSystem() {
    FFolder.WhenThere([file = std::exchange(FFile, InvalidSysFile)] { SysCloseFile(file); });
}

int TKarteiPhysicalFile::Read(std::int64_t position, void* buffer, int count) {
    return SysAnswers(FFolder) ? SysReadFile(FFile, position, buffer, count) : -1;
}

int TKarteiPhysicalFile::Write(std::int64_t position, const void* buffer, int count) {
    return SysAnswers(FFolder) ? SysWriteFile(FFile, position, buffer, count) : -1;
}

std::int64_t TKarteiPhysicalFile::Size() {
    return SysAnswers(FFolder) ? SysFileSize(FFile) : -1;
}

bool TKarteiPhysicalFile::SetSize(std::int64_t size) {
    return SysAnswers(FFolder) && SysTruncateFile(FFile, size);
}

bool TKarteiPhysicalFile::Flush() {
    return SysAnswers(FFolder) && SysFlushFile(FFile);
}

bool TKarteiPhysicalFile::LockSystem(std::int64_t offset, std::int64_t length) {
    return SysAnswers(FFolder) && SysLockFile(FFile, offset, length);
}

bool TKarteiPhysicalFile::UnlockSystem(std::int64_t offset, std::int64_t length) {
    return SysAnswers(FFolder) && SysUnlockFile(FFile, offset, length);
}

TKarteiPhysicalFile::TState TKarteiPhysicalFile::State() {
    char byte;
    if (!IsReplaced() && Read(0, &byte, 1) >= 0) return Fine;
    const TSysFile anew = SysAnswers(FFolder) ? SysOpenFile(FileName, true, false) : InvalidSysFile;
    if (anew == InvalidSysFile) return Away;
    const bool isRead = SysReadFile(anew, 0, &byte, 1) >= 0;
    SysCloseFile(anew);
    return isRead ? Dead : Away;
}

} // namespace kartei
