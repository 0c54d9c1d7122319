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

// So much of its room the file keeps, so that records can still be changed on a full disk.
const std::size_t KeptBytes = 1 << 20;

// A server can take a dead program's locks away before it has carried out that program's last
// write, which would then land on what has been taken back.
const std::chrono::milliseconds LastWriteTime(500);

std::uint32_t Checksum(std::span<const std::uint8_t> bytes) {
    return static_cast<std::uint32_t>(crc32_z(0, bytes.data(), bytes.size()));
}

// The write has happened. Who heard of a failure now would do it a second time.
template <class TWork>
void AfterWrite(TWork work) {
    try {
        work();
    } catch (const EKarteiEngineError&) {
    }
}

} // namespace

template <class TWork>
void TKarteiJournal::Locked(TWork work) {
    FLocks.LockJournal();
    const TKarteiScopeGuard unlock([&] { FLocks.UnlockJournal(); });
    work();
}

// It is made at once and not with the first write: on a network share a PC that has once looked for
// a file in vain may not see it for some time.
TKarteiJournal::TKarteiJournal(TKarteiEngineManager& engine, TKarteiDatabaseLockManager& locks,
                               std::string directory, bool inMemory)
    : FRegistry(engine.Files), FLocks(locks), FDirectory(std::move(directory)), FFile(FRegistry) {
    FFile.FileName = FDirectory + engine.LockFileName + ".jnl";
    FFile.InMemory = inMemory;
    try {
        if (!FLocks.ReadOnly()) Locked([&] { Open(); });
    } catch (const EKarteiEngineError&) {
        // The tables can be read without it. The first write tries again, and tells why it can't.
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
        // Others still have it open.
    }
}

// Under the lock, as all that makes, changes or deletes the file.
void TKarteiJournal::Open() {
    if (FFile.IsOpen()) return;
    if (!FFile.Exists()) {
        FFile.CreateFile();
        if (!FFile.InMemory)
            SysTakeRights(FFile.FileName, {RemoveFileExtension(FFile.FileName)}, false);
        FFile.CloseFile(); // its creator has it exclusively
    }
    FFile.OpenFile();
}

// Writing and taking back

void TKarteiJournal::Write(bool flush,
                           const std::function<void(TKarteiWriteBatch& batch)>& collect) {
    TKarteiWriteBatch batch;
    bool isSaved = false;
    TKarteiScopeGuard takeBack([&] { TakeBackOwn(batch.UndoRecord(), isSaved); });
    WhileSettled([&] {
        Open();
        collect(batch);
        Save(batch.UndoRecord());
        isSaved = true;
        if (flush) {
            batch.ApplyStamps();
            Flush(batch.DataFiles());
        }
        batch.Apply();
        if (flush) FlushTogether(batch.Files());
        // A connection that was cut and has come back by itself was without locks in between, and
        // another PC may have taken the first half back.
        if (!HoldsSaved()) RaiseError(KARTEI_WRITEERR, {.TableName = FFile.ProperFileName()});
        Clear();
        takeBack.Dismiss();
        AfterWrite([&] { Shrink(); });
    });
    // Others may write their own tables meanwhile: their record takes the place of this one, and
    // so ends it on the disk as well.
    if (flush) AfterWrite([&] { Flush(); });
}

// Under a new lock: what made the write fail may have cost the old one.
void TKarteiJournal::TakeBackOwn(const TKarteiUndoRecord& record, bool isApplied) {
    if (record.Tables.empty()) return;
    Locked([&] {
        if (isApplied && !HoldsSaved()) {
            TakeBack();
            Save(record);
            Flush();
        }
        TakeBack();
    });
}

void TKarteiJournal::Rename(bool flush, const TKarteiErrorNames& names,
                            const std::function<void(TKarteiRenames& renames)>& plan) {
    WhileSettled([&] {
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
            renames.TakeBack();
            if (flush) FlushFolder();
            Clear();
        });
        if (staysHere) Save(record);
        if (flush) Flush();
        renames.Apply();
        takeBack.Dismiss();
        try {
            if (flush) FlushFolder();
            Clear();
            if (flush) Flush();
        } catch (const EKarteiEngineError&) {
            // Whoever finds the record sees that all of it is done.
        }
    });
}

void TKarteiJournal::Settle() {
    if (!FFile.IsOpen() || !IsEmpty()) WhileSettled([] {});
}

// The system takes what it couldn't flush for flushed, so it has to be written once more. Where
// there is a write to take back, a server may have lost its power, and it may be the last one here.
void TKarteiJournal::FlushEnd(const std::function<bool()>& isThere) {
    Locked([&] {
        Open();
        const bool wasEmpty = IsEmpty();
        TakeBack();
        Clear();
        Flush();
        FIsEndFlushed = false; // should asking fail
        FIsEndFlushed = wasEmpty && isThere();
    });
}

void TKarteiJournal::WhileSettled(const std::function<void()>& work) {
    if (FLocks.ReadOnly()) return work();
    Locked([&] {
        if (!FFile.IsOpen() && FFile.Exists()) Open();
        if (FFile.IsOpen()) TakeBack();
        work();
    });
}

void TKarteiJournal::TakeBack() {
    if (IsEmpty()) return;
    if (!FFile.InMemory && SysIsOnNetwork(FDirectory)) std::this_thread::sleep_for(LastWriteTime);
    TKarteiUndoRecord record = Load();
    if (!record.Renames.empty()) {
        for (auto& step : record.Renames) step = {FDirectory + step.From, FDirectory + step.To};
        const TKarteiErrorNames names = {.TableName = Utf8ToAnsi(record.Renames.back().To)};
        TKarteiRenames(FRegistry, FFile.InMemory, names, record.Renames).TakeBack();
        FlushFolder();
    }
    record.Restore([&](const std::string& name) {
        auto file = std::make_unique<TKarteiEngineFile>(FRegistry);
        file->FileName = FDirectory + name;
        file->InMemory = FFile.InMemory;
        file->Joins = true; // the failed write may be one of a table that is open exclusively
        try {
            file->OpenFile();
        } catch (const EKarteiEngineError& e) {
            // One that only can't be reached at the moment still has to be taken back.
            if (e.ErrorCode != KARTEI_OSENOENT) throw;
            file.reset();
        }
        return file;
    });
    Clear();
    Flush();
}

// The file

// A file whose name isn't on the disk yet is gone after a power cut, however often it was flushed.
void TKarteiJournal::Flush(std::vector<TKarteiEngineFile*> others) {
    FIsEndFlushed = false;
    others.push_back(&FFile);
    FlushTogether(others);
    if (!FIsNameFlushed && FFile.IsOpen()) {
        FlushFolder();
        FIsNameFlushed = true;
    }
    FIsEndFlushed = true;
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

void TKarteiJournal::Save(const TKarteiUndoRecord& record) {
    FBytes.resize(sizeof(THead));
    record.AppendTo(FBytes);
    const auto packed = std::span(FBytes).subspan(sizeof(THead));
    StoreValue(FBytes.data(), THead{static_cast<std::uint32_t>(packed.size()), Checksum(packed)});
    FFile.Seek(0);
    FFile.Write(FBytes.data(), static_cast<int>(FBytes.size()));
}

bool TKarteiJournal::HoldsSaved() {
    std::uint8_t head[sizeof(THead)] = {};
    FFile.Seek(0);
    FFile.Read(head, sizeof head, true);
    return std::equal(head, head + sizeof head, FBytes.begin());
}

// A record that isn't complete has no tables: its write hasn't begun.
TKarteiUndoRecord TKarteiJournal::Load() {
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
        if (!IsEmpty()) throw; // else only the answer of the server was lost
    }
}

void TKarteiJournal::Shrink() {
    if (FBytes.size() <= KeptBytes) return;
    FBytes = TKarteiBytes();
    FFile.Seek(KeptBytes);
    FFile.Truncate();
}

} // namespace kartei
