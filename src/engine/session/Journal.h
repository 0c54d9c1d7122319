// The journal of a data folder. It ensures that changes to tables are written completely or not at
// all.
//
// A write first saves in the journal what it is going to overwrite, then changes the tables, and
// finally empties the journal. Only then is the write complete. If a write fails or its program
// crashes, the next user of the folder, on any PC, undoes it.
//
// A flushed write waits for the disk three times: for the journal with the new stamps of the
// tables, for all files of the tables at the same time, and for the empty journal. During the last
// wait, other users can already write.
//
// Renamings that replace a table by another one use the journal in the same way.
//
// Only one write at a time can use the journal, which has a lock of its own. This lock is always
// taken last, and its holder never waits for other locks. Undoing a write needs no table locks,
// since the writer had them all. A user who gets one of them afterwards finds a new stamp in the
// table, and undoes the write before reading on. A table with the old stamp is unchanged.
//
// The file is beside the lock file, has the same name with ".jnl" appended, and is deleted by the
// folder's last user. It contains the length of an undo record (0: there is none), its CRC-32, and
// the record.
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
    // these tables. If the write fails, the tables are unchanged, at the latest when the next user
    // has undone it.
    //
    // With `flush`, a power cut can't leave a part of the changes either. A completed write
    // survives the power cut unless its last flush has failed: see IsLastWriteFlushed().
    void Write(bool flush, const std::function<void(TKarteiWriteBatch& batch)>& collect);

    // Does all renamings that `plan` adds, or none of them. No table can be opened at this time.
    // Error messages show `names`. Renamings into another folder are undone after a failure, but
    // not after a crash.
    void Rename(bool flush, const TKarteiErrorNames& names,
                const std::function<void(TKarteiRenames& renames)>& plan);

    // Undoes an unfinished write. If there is none, this costs only one short read.
    void UndoUnfinishedWrite();
    // Undoes an unfinished write and then calls `work`. No other write can begin before `work`
    // returns.
    void RunBetweenWrites(const std::function<void()>& work);

    // Returns false if the last flush of a write has failed. After a power cut, the journal could
    // then contain the undo record again, and the write would be undone. Write() doesn't throw for
    // this reason, since its caller would write a second time. Also returns false before the first
    // write, since the state of the file is unknown then.
    bool IsLastWriteFlushed() const { return FIsLastWriteFlushed; }
    // Empties the journal again and flushes it. Also call this when a table is flushed. isThere()
    // must return false if another user has already undone the last write.
    void ClearAndFlush(const std::function<bool()>& isThere = [] { return true; });

private:
    template <class TWork>
    void Locked(TWork work);
    void Open();
    bool IsEmpty();
    void Save(const TKarteiUndoRecord& record);
    bool HoldsSaved();
    TKarteiUndoRecord Load();
    void Clear();
    void Shrink();
    void Flush(std::vector<TKarteiEngineFile*> others = {}); // all files at the same time
    void UndoWrite();
    void UndoOwnWrite(const TKarteiUndoRecord& record, bool isApplied);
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
