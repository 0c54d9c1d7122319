#include "engine/session/Journal.h"

#include "engine/session/EngineManager.h"
#include "engine/session/ScopeGuard.h"

#include <zlib.h>

#include <memory>

namespace kartei {

namespace {

struct THead {
    std::uint32_t Length = 0;
    std::uint32_t Checksum = 0;
};

// So much of its room the file keeps, so that records can still be changed on a full disk.
const std::size_t KeptBytes = 1 << 20;

std::uint32_t Checksum(std::span<const std::uint8_t> bytes) {
    return static_cast<std::uint32_t>(crc32_z(0, bytes.data(), bytes.size()));
}

} // namespace

template <class TWork>
void TKarteiJournal::Locked(TWork work) {
    FLocks.LockJournal();
    TKarteiScopeGuard unlock([&] { FLocks.UnlockJournal(); });
    work();
    unlock.Run();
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
        FFile.CloseFile(); // its creator has it exclusively
    }
    FFile.OpenFile();
}

// Writing and taking back

void TKarteiJournal::Write(bool flush,
                           const std::function<void(TKarteiWriteBatch& batch)>& collect) {
    WhileSettled([&] {
        Open();
        TKarteiWriteBatch batch;
        collect(batch);
        TKarteiScopeGuard takeBack([&] { TakeBack(); });
        Save(batch.UndoRecord());
        if (flush) Flush();
        batch.Apply(flush);
        Clear();
        takeBack.Dismiss();
        try {
            if (flush) Flush();
            Shrink();
        } catch (const EKarteiEngineError&) {
            // The write has happened. Who heard of a failure now would do it a second time.
        }
    });
}

void TKarteiJournal::Settle() {
    if (!FFile.IsOpen() || !IsEmpty()) WhileSettled([] {});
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
    Load().Restore([&](const std::string& name) {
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
