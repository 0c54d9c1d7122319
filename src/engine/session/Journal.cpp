#include "engine/session/Journal.h"

#include "base/Text.h"
#include "engine/files/FlushTogether.h"
#include "engine/session/EngineManager.h"
#include "engine/support/ScopeGuard.h"

#include <zlib.h>

#include <chrono>
#include <memory>
#include <thread>

namespace kartei {

namespace {

struct THead {
    std::uint32_t Length = 0;
    std::uint32_t Checksum = 0;
};

// The file isn't cut below this size, so that there is room for undo records even on a full disk.
const std::size_t KeptBytes = 1 << 20;

// Waiting time before a write on a server is undone. The server may release a crashed program's
// locks before it carries out the program's last write, which would overwrite the restored bytes.
const std::chrono::milliseconds LastWriteTime(500);

std::uint32_t Checksum(std::span<const std::uint8_t> bytes) {
    return static_cast<std::uint32_t>(crc32_z(0, bytes.data(), bytes.size()));
}

// Ignores errors: the write is complete, and after an exception the caller would repeat it.
template <class TWork>
void AfterWrite(TWork work) {
    try {
        work();
    } catch (const EKarteiEngineError&) {
    }
}

} // namespace

template <class TWork>
void TKarteiJournal::RunLocked(TWork work) {
    FLocks.LockJournal();
    const TKarteiScopeGuard unlock([&] { FLocks.UnlockJournal(); });
    work();
}

// Creates the journal file before other PCs look for it. On a network share, a PC remembers for
// some time that a file was missing.
TKarteiJournal::TKarteiJournal(TKarteiEngineManager& engine, TKarteiDatabaseLockManager& locks,
                               std::string directory, bool inMemory)
    : FRegistry(engine.Files), FLocks(locks), FDirectory(std::move(directory)), FFile(FRegistry) {
    FFile.FileName = FDirectory + engine.LockFileName + ".jnl";
    FFile.InMemory = inMemory;
    try {
        if (!FLocks.ReadOnly()) RunLocked([&] { Open(); });
    } catch (const EKarteiEngineError&) {
        // The tables can be read without the journal. The first write tries again to create it.
    }
}

TKarteiJournal::~TKarteiJournal() {
    if (!FFile.IsOpen() || !FLocks.TryLockJournal()) return;
    try {
        const TKarteiScopeGuard unlock([&] { FLocks.UnlockJournal(); });
        if (!IsEmpty()) return;
        FFile.CloseFile();
        FFile.DeleteFile();
    } catch (const EKarteiEngineError&) {
        // The file stays if other users have it open.
    }
}

// The caller must hold the journal's lock.
void TKarteiJournal::Open() {
    if (FFile.IsOpen()) return;
    if (!FFile.Exists()) {
        FFile.CreateFile();
        if (!FFile.InMemory)
            SysCopyMergedRights(FFile.FileName, {RemoveFileExtension(FFile.FileName)}, false);
        FFile.CloseFile(); // CreateFile() has opened it exclusively
    }
    FFile.OpenFile();
}

// Writing and undoing

void TKarteiJournal::Write(bool flush,
                           const std::function<void(TKarteiWriteBatch& batch)>& collect) {
    TKarteiWriteBatch batch;
    bool isSaved = false;
    TKarteiScopeGuard takeBack([&] { UndoOwnWrite(batch.UndoRecord(), isSaved); });
    UndoUnfinishedWriteAndRun([&] {
        Open();
        collect(batch);
        WriteUndoRecord(batch.UndoRecord());
        isSaved = true;
        if (flush) {
            batch.ApplyStamps();
            Flush(batch.DataFiles());
        }
        batch.Apply();
        if (flush) FlushTogether(batch.Files());
        // If the connection to the server was interrupted, our locks were released, and another PC
        // may have undone the first part of the write.
        if (!StillHoldsOwnRecord())
            RaiseError(KARTEI_WRITEERR, {.TableName = FFile.ProperFileName()});
        Clear();
        takeBack.Dismiss();
        AfterWrite([&] { Shrink(); });
    });
    // Flush the emptied journal. Otherwise another PC could find this write's undo record after a
    // power cut, and undo the write. The flush needs no lock: another user's write could only
    // replace this undo record, which isn't needed any more.
    if (flush) AfterWrite([&] { Flush(); });
}

// Undoes a failed write. Takes the journal's lock again, since the failure may have released it.
void TKarteiJournal::UndoOwnWrite(const TKarteiUndoRecord& record, bool isRecordSaved) {
    if (record.Tables.empty()) return;
    RunLocked([&] {
        if (isRecordSaved && !StillHoldsOwnRecord()) {
            UndoRecordedWrite();
            WriteUndoRecord(record);
            Flush();
        }
        UndoRecordedWrite();
    });
}

void TKarteiJournal::Rename(bool flush, const TKarteiErrorNames& names,
                            const std::function<void(TKarteiRenames& renames)>& plan) {
    UndoUnfinishedWriteAndRun([&] {
        Open();
        TKarteiRenames renames(FRegistry, FFile.InMemory, names);
        plan(renames);
        TKarteiUndoRecord record;
        for (const auto& [from, to] : renames.Steps())
            record.Renames.push_back({ExtractFileName(from), ExtractFileName(to)});
        const bool staysHere = std::ranges::all_of(renames.Steps(), [&](const auto& step) {
            return FileNameKey(ExtractFilePath(step.To)) == FileNameKey(FDirectory);
        });

        TKarteiScopeGuard takeBack([&] {
            renames.Undo();
            if (flush) FlushFolder();
            Clear();
        });
        if (staysHere) WriteUndoRecord(record);
        if (flush) Flush();
        renames.Apply();
        takeBack.Dismiss();
        try {
            if (flush) FlushFolder();
            Clear();
            if (flush) Flush();
        } catch (const EKarteiEngineError&) {
            // Ignore errors: all renamings are done. If the undo record remains, the next user sees
            // from the file names that there is nothing to undo.
        }
    });
}

void TKarteiJournal::UndoUnfinishedWrite() {
    if (!FFile.IsOpen() || !IsEmpty()) UndoUnfinishedWriteAndRun([] {});
}

void TKarteiJournal::UndoUnfinishedAndFlush(const std::function<bool()>& isLastWriteThere) {
    RunLocked([&] {
        Open();
        // A finished write deletes its undo record, but a power cut on the server can restore the
        // record. Then the write is undone here.
        const bool wasEmpty = IsEmpty();
        UndoRecordedWrite();
        // Write the empty journal again: after a failed flush, the system doesn't flush the same
        // data a second time.
        Clear();
        Flush();
        FIsLastWriteFlushed = false; // in case that isLastWriteThere throws
        FIsLastWriteFlushed = wasEmpty && isLastWriteThere();
    });
}

void TKarteiJournal::UndoUnfinishedWriteAndRun(const std::function<void()>& work) {
    if (FLocks.ReadOnly()) return work();
    RunLocked([&] {
        if (!FFile.IsOpen() && FFile.Exists()) Open();
        if (FFile.IsOpen()) UndoRecordedWrite();
        work();
    });
}

void TKarteiJournal::UndoRecordedWrite() {
    if (IsEmpty()) return;
    if (!FFile.InMemory && SysIsOnNetwork(FDirectory)) std::this_thread::sleep_for(LastWriteTime);
    TKarteiUndoRecord record = ReadUndoRecord();
    if (!record.Renames.empty()) {
        for (auto& step : record.Renames) step = {FDirectory + step.From, FDirectory + step.To};
        const TKarteiErrorNames names = {.TableName = Utf8ToAnsi(record.Renames.back().To)};
        TKarteiRenames(FRegistry, FFile.InMemory, names, record.Renames).Undo();
        FlushFolder();
    }
    record.Restore([&](const std::string& name) {
        auto file = std::make_unique<TKarteiEngineFile>(FRegistry);
        file->FileName = FDirectory + name;
        file->InMemory = FFile.InMemory;
        // The failed write may be to a table that this program has open exclusively.
        file->IgnoresExclusive = true;
        try {
            file->OpenFile();
        } catch (const EKarteiEngineError& e) {
            // Ignore only a missing file. A file that can't be reached now must be restored later.
            if (e.ErrorCode != KARTEI_OSENOENT) throw;
            file.reset();
        }
        return file;
    });
    Clear();
    Flush();
}

// The file

// The first call also flushes the folder: otherwise a power cut could remove the journal's name.
void TKarteiJournal::Flush(std::vector<TKarteiEngineFile*> others) {
    FIsLastWriteFlushed = false;
    others.push_back(&FFile);
    FlushTogether(others);
    if (!FIsNameFlushed && FFile.IsOpen()) {
        FlushFolder();
        FIsNameFlushed = true;
    }
    FIsLastWriteFlushed = true;
}

void TKarteiJournal::FlushFolder() {
    if (FFile.InMemory || SysFlushFolder(FDirectory)) return;
    OSError();
    RaiseError(KARTEI_WRITEERR, {.TableName = FFile.ProperFileName()});
}

bool TKarteiJournal::IsEmpty() {
    THead head;
    FFile.Seek(0);
    FFile.Read(&head, sizeof head, true);
    return head.Length == 0;
}

void TKarteiJournal::WriteUndoRecord(const TKarteiUndoRecord& record) {
    FBytes.resize(sizeof(THead));
    record.AppendTo(FBytes);
    const auto packed = std::span(FBytes).subspan(sizeof(THead));
    StoreValue(FBytes.data(), THead{static_cast<std::uint32_t>(packed.size()), Checksum(packed)});
    FFile.Seek(0);
    FFile.Write(FBytes.data(), static_cast<int>(FBytes.size()));
}

bool TKarteiJournal::StillHoldsOwnRecord() {
    std::uint8_t head[sizeof(THead)] = {};
    FFile.Seek(0);
    FFile.Read(head, sizeof head, true);
    return std::equal(head, head + sizeof head, FBytes.begin());
}

// Returns an empty record if the stored one is incomplete, since no table has been changed then.
TKarteiUndoRecord TKarteiJournal::ReadUndoRecord() {
    THead head;
    FFile.Seek(0);
    FFile.Read(&head, sizeof head, true);
    if (head.Length > std::min<std::int64_t>(FFile.GetSize() - FFile.GetPos(), INT32_MAX))
        return {};
    TKarteiBytes packed(head.Length);
    FFile.Read(packed.data(), static_cast<int>(packed.size()));
    return Checksum(packed) == head.Checksum ? TKarteiUndoRecord::From(packed)
                                             : TKarteiUndoRecord();
}

void TKarteiJournal::Clear() {
    const THead empty;
    FFile.Seek(0);
    try {
        FFile.Write(&empty, sizeof empty);
    } catch (const EKarteiEngineError&) {
        if (!IsEmpty()) throw; // if it is empty, only the server's answer was lost
    }
}

void TKarteiJournal::Shrink() {
    if (FBytes.size() <= KeptBytes) return;
    FBytes = TKarteiBytes();
    FFile.Seek(KeptBytes);
    FFile.Truncate();
}

} // namespace kartei
