#include "engine/session/LockFile.h"

#include "base/Text.h"
#include "engine/session/EngineManager.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/threads/LockWaitEnd.h"
#include "engine/support/threads/LockWaitLimit.h"
#include "engine/support/threads/TickCount.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <random>
#include <thread>

namespace kartei {

namespace {

using namespace std::chrono_literals;
using TClock = std::chrono::steady_clock;

const auto OpenTimeout = 3s;
const int HeaderSize = 8; // two 4-byte numbers: update count; length of this number and the list

// For locks on the list of tables.
const TKarteiLockRange DirectoryRange = {TKarteiEngineManager::FileLockByte() -
                                             TKarteiEngineManager::FileLockRange(),
                                         TKarteiEngineManager::FileLockRange()};

// Waits before the next attempt to lock. Since most locks are brief, at first only lets other
// threads run.
void PauseBeforeRetry(TClock::time_point start) {
    if (TClock::now() - start < 50ms) {
        SysYield();
    } else {
        std::this_thread::sleep_for(1ms);
    }
}

bool IsSystemError(int errorCode) {
    return errorCode >= KARTEI_OSENOENT && errorCode <= KARTEI_OSUNKNOWN;
}

// Returns whether the file is in use. If another session of this program uses it, the error has no
// system error number.
bool IsInUse(const EKarteiEngineError& e) {
    return e.ErrorCode == KARTEI_OSEACCES && (e.OSErrorCode == 0 || SysIsInUse(e.OSErrorCode));
}

} // namespace

TKarteiLockFile::TKarteiLockFile(TKarteiEngineManager& engine, std::string directory, bool inMemory,
                                 std::string properDatabaseName)
    : FEngine(engine),
      FDirectory(std::move(directory)),
      FProperDatabaseName(std::move(properDatabaseName)),
      FFile(engine.Files) {
    FFile.FileName = FDirectory + engine.LockFileName;
    FFile.InMemory = inMemory;
    FFile.Hidden = true;
}

void TKarteiLockFile::Open() {
    const auto start = TClock::now();
    do {
        try {
            const bool isNew = !FFile.Exists();
            if (isNew) Create();
            FFile.Exclusive = FFile.ReadOnly = false;
            FFile.OpenFile();
            FReadOnly = FFile.ReadOnly;
            if (FReadOnly) return;
            if (!isNew) CopyRightsFromTables(true);
            ReadTables();
            return;
        } catch (const EKarteiEngineError& e) {
            FFile.CloseFile();
            if (!IsSystemError(e.ErrorCode)) throw;
            // If the file is unreachable, throw: it may be back in a moment, but a folder opened as
            // read-only would stay read-only.
            if (e.ErrorCode == KARTEI_OSUNKNOWN || e.ErrorCode == KARTEI_OSEBADF) throw;
            // If another PC is just creating the file, retry. All other errors mean that this user
            // may not write.
            if (!IsInUse(e)) break;
        }
        PauseBeforeRetry(start);
    } while (TClock::now() - start < OpenTimeout);
    FReadOnly = true;
}

// Creates the lock file with a list of the existing tables. While a program has the file open,
// nobody can create it again. So a list that was read after opening the file stays valid.
void TKarteiLockFile::Create() {
    std::vector<std::string> names = FEngine.Files.GetFileNames(
        FDirectory + "*" + FEngine.DataExtension, FFile.InMemory, false, false);
    CheckTableLimit(names.size());
    std::transform(names.begin(), names.end(), names.begin(), Utf8ToAnsi);

    FFile.CreateFile();
    CopyRightsFromTables(false);
    FTableNames = std::move(names);
    const TKarteiScopeGuard forget([&] {
        FFile.CloseFile();
        FTableNames.clear();
        FUpdateCount = 0;
    });
    WriteTables();
}

void TKarteiLockFile::CopyRightsFromTables(bool keepOwnRights) {
    if (!FFile.InMemory)
        SysCopyMergedRights(FFile.FileName, ListFilePaths(FDirectory + "*" + FEngine.DataExtension),
                            keepOwnRights);
}

int TKarteiLockFile::AddTable(std::string_view tableName) {
    if (const int known = FindTable(tableName)) return known;

    if (!Lock(DirectoryRange, FEngine.WriteLockTimeout)) Raise(KARTEI_LOCKWRITELOCK);
    TKarteiScopeGuard unlock([&] {
        if (!Unlock(DirectoryRange)) Raise(KARTEI_LOCKWRITEUNLOCK);
    });
    if (!FReadOnly) AddTablesFromFile();
    int number = FindTable(tableName);
    if (!number) {
        CheckTableLimit(FTableNames.size() + 1);
        FTableNames.emplace_back(tableName);
        TKarteiScopeGuard takeBack([&] { FTableNames.pop_back(); });
        if (!FReadOnly) WriteTables();
        takeBack.Dismiss();
        number = static_cast<int>(FTableNames.size());
    }
    unlock.Run();
    return number;
}

int TKarteiLockFile::FindTable(std::string_view tableName) const {
    const auto found =
        std::find_if(FTableNames.begin(), FTableNames.end(),
                     [&](const std::string& name) { return SameName(name, tableName); });
    return found == FTableNames.end() ? 0 : static_cast<int>(found - FTableNames.begin()) + 1;
}

void TKarteiLockFile::CheckTableLimit(std::size_t tableCount) const {
    if (tableCount > MaxTableCount) Raise(KARTEI_DATABASEFULL);
}

void TKarteiLockFile::ReadTables() {
    TKarteiLockRange slot;
    if (!LockSlot(DirectoryRange, FEngine.ReadLockTimeout, slot)) Raise(KARTEI_LOCKREADLOCK);
    TKarteiScopeGuard unlock([&] {
        if (!Unlock(slot)) Raise(KARTEI_LOCKREADUNLOCK);
    });
    AddTablesFromFile();
    unlock.Run();
}

// Reads the tables that other users have added. If a crash has cut the file short, keeps the
// complete entries, since running programs use the numbers of these entries for locks.
void TKarteiLockFile::AddTablesFromFile() {
    std::int32_t header[2] = {};
    FFile.Seek(0);
    FFile.Read(header, HeaderSize, true);
    if (header[0] == FUpdateCount && FUpdateCount != 0) return;

    const std::int64_t rest = std::max<std::int64_t>(FFile.GetSize() - HeaderSize, 0);
    std::string list(std::clamp<std::int64_t>(std::int64_t{header[1]} - 4, 0, rest), '\0');
    FFile.Seek(HeaderSize);
    FFile.Read(list.data(), static_cast<int>(list.size()));

    std::size_t count = 0;
    for (std::size_t start = 0, length; start < list.size(); start += 1 + length) {
        length = static_cast<std::uint8_t>(list[start]);
        if (length == 0 || start + length >= list.size()) break;
        const std::string_view name(&list[start + 1], length);
        if (++count > FTableNames.size()) {
            CheckTableLimit(count);
            FTableNames.emplace_back(name);
        } else if (!SameName(name, FTableNames[count - 1])) {
            // The table has another number in this program than in the file. The number determines
            // the locked bytes, so two programs could write to the table at once.
            Raise(KARTEI_HEADERCORRUPT);
        }
    }
    FUpdateCount = header[0];
}

void TKarteiLockFile::WriteTables() {
    std::string contents(HeaderSize, '\0');
    for (const std::string& name : FTableNames) {
        const std::size_t length = std::min<std::size_t>(name.size(), 255);
        contents += static_cast<char>(length);
        contents.append(name, 0, length);
    }
    const std::int32_t header[2] = {std::max(NextCounter(FUpdateCount), 1),
                                    static_cast<std::int32_t>(contents.size() - 4)};
    std::memcpy(contents.data(), header, HeaderSize);

    FUpdateCount = 0; // unknown if writing fails
    FFile.Seek(0);
    FFile.Write(contents.data(), static_cast<int>(contents.size()));
    FFile.Flush();
    FUpdateCount = header[0];
}

bool TKarteiLockFile::TryFor(int timeoutSeconds, const std::function<bool()>& attempt) const {
    const auto start = TClock::now();
    SetPendingOSErrorNumber(0); // an older error would look like the reason for a time-out
    if (timeoutSeconds <= 0) return false;
    const auto wait = TKarteiLockWaitLimit::Bounded(std::chrono::seconds(timeoutSeconds));
    do {
        if (attempt()) return true;
        if (FFile.LocksFail()) {
            OSError(); // for the exception that the caller throws
            break;
        }
        PauseBeforeRetry(start);
    } while (TClock::now() - start < wait && !TKarteiLockWaitCanceller::MustEndWait(start));
    return false;
}

bool TKarteiLockFile::TryLock(const TKarteiLockRange& range) {
    return FReadOnly || FFile.LockRegion(range.Offset, range.Length, true);
}

bool TKarteiLockFile::Lock(const TKarteiLockRange& range, int timeoutSeconds) {
    return TryFor(timeoutSeconds, [&] { return TryLock(range); });
}

// Locks one random byte of the range. Each attempt chooses another byte, so that two readers don't
// block each other for long.
bool TKarteiLockFile::LockSlot(const TKarteiLockRange& range, int timeoutSeconds,
                               TKarteiLockRange& slot) {
    static thread_local std::minstd_rand random(std::random_device{}());
    std::uniform_int_distribution<std::int64_t> place(0, range.Length - 2);
    return TryFor(timeoutSeconds, [&] {
        slot = {range.Offset + place(random), 1};
        return TryLock(slot);
    });
}

bool TKarteiLockFile::Unlock(const TKarteiLockRange& range) {
    return FReadOnly || FFile.LockRegion(range.Offset, range.Length, false);
}

void TKarteiLockFile::Raise(TKarteiErrorCode errorCode) const {
    RaiseError(errorCode, {.TableName = FEngine.LockFileName, .DatabaseName = FProperDatabaseName});
}

} // namespace kartei
