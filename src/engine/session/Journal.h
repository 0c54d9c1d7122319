// The journal of a data folder, by which changes to tables are written completely or not at all.
//
// A write first saves in the journal what it is going to overwrite, then changes the tables, and
// finally empties the journal. If a write fails or its program crashes, the next user of the
// folder, on any PC, undoes it. Renamings that replace a table use the journal in the same way.
//
// Each write gives the tables a new stamp, a number in the data file by which other users notice
// the change. A write that must survive a power cut waits for the disk three times: for the journal
// and the stamps, for all files of the tables at once, and for the empty journal.
//
// The journal has its own lock, which is always taken last; its holder never waits for other locks.
// Undoing a crashed program's write needs no table locks. A user who locks one of the tables
// meanwhile sees its new stamp, and waits until the write is undone.
//
// The file has the lock file's name with ".jnl" appended, and is deleted by the folder's last user.
#pragma once

#include "engine/session/LockManager.h"
#include "engine/storage/WriteBatch.h"

#include <functional>
#include <string>
#include <vector>

namespace kartei {

class TKarteiJournal {
public:
    // If this user may only read the folder, unfinished writes aren't undone.
    TKarteiJournal(TKarteiEngineManager& engine, TKarteiDatabaseLockManager& locks,
                   std::string directory, bool inMemory);
    ~TKarteiJournal();
    TKarteiJournal(const TKarteiJournal&) = delete;
    TKarteiJournal& operator=(const TKarteiJournal&) = delete;

    // Writes the changes that `collect` adds to the batch. The caller must hold the write locks of
    // the changed tables.
    //
    // With `flush`, either all changes or none remain even after a power cut.
    void Write(bool flush, const std::function<void(TKarteiWriteBatch& batch)>& collect);

    // Does all renamings that `plan` adds, or none of them. No table can be opened meanwhile. Error
    // messages show `names`. After a crash, renamings into another folder aren't undone.
    void Rename(bool flush, const TKarteiErrorNames& names,
                const std::function<void(TKarteiRenames& renames)>& plan);

    // Undoes an unfinished write. If there is none, this costs only one short read.
    void UndoUnfinishedWrite();
    // Undoes an unfinished write, then calls `work`. No other write can begin before this returns.
    void UndoUnfinishedWriteAndRun(const std::function<void()>& work);

    // Returns whether the last write with `flush` would survive a power cut. Check this after
    // Write(), which doesn't throw if only its last flush fails.
    bool IsLastWriteFlushed() const { return FIsLastWriteFlushed; }
    // Undoes an unfinished write, and flushes the emptied journal. Call this after flushing a
    // table, or if IsLastWriteFlushed() returns false. isLastWriteThere() must return false if
    // another user has already undone the last write.
    void UndoUnfinishedAndFlush(const std::function<bool()>& isLastWriteThere = [] {
        return true;
    });

private:
    template <class TWork>
    void RunLocked(TWork work);
    void Open();
    bool IsEmpty();
    void WriteUndoRecord(const TKarteiUndoRecord& record);
    bool StillHoldsOwnRecord();
    TKarteiUndoRecord ReadUndoRecord();
    void Clear();
    void Shrink();
    void Flush(std::vector<TKarteiEngineFile*> others = {}); // all files at the same time
    void UndoRecordedWrite();
    void UndoOwnWrite(const TKarteiUndoRecord& record, bool isRecordSaved);
    void FlushFolder();

    TKarteiFileRegistry& FRegistry;
    TKarteiDatabaseLockManager& FLocks;
    const std::string FDirectory;
    TKarteiEngineFile FFile;
    TKarteiBytes FBytes; // bytes of the last saved record
    bool FIsNameFlushed = false;
    bool FIsLastWriteFlushed = false;
};

} // namespace kartei
