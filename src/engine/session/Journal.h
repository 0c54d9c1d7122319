// The journal of a data folder, through which changes reach its tables whole or not at all.
//
// A write first puts there what it is going to overwrite, then changes the tables, and at last
// empties the journal: only with that has it happened. What a failure or a program that died has
// left in the journal is taken back by whoever comes next, on any PC.
//
// A flushed write waits for the disk three times: for the journal with the new stamps of the
// tables, for all their files side by side, and for the empty journal. While it does the last,
// others may write their tables.
//
// The renamings that put a table in another one's place go through it in the same way.
//
// One write at a time uses it, under a lock of its own. That lock is the last one taken, and its
// holder waits for nobody. Taking back needs no table locks: the writer had them all, whoever gets
// one afterwards finds a new stamp and comes here before reading on, and a table with the old stamp
// is as it should be.
//
// The file lies beside the lock file, under its name with ".jnl" behind, and goes with the folder's
// last user. It holds the length of an undo record (0: there is none), its CRC-32, and the record.
#pragma once

#include "engine/session/LockManager.h"
#include "engine/storage/WriteBatch.h"

#include <functional>
#include <string>
#include <vector>

namespace kartei {

class TKarteiJournal {
public:
    // In a folder where nobody here may write, nothing is taken back either.
    TKarteiJournal(TKarteiEngineManager& engine, TKarteiDatabaseLockManager& locks,
                   std::string directory, bool inMemory);
    ~TKarteiJournal();
    TKarteiJournal(const TKarteiJournal&) = delete;
    TKarteiJournal& operator=(const TKarteiJournal&) = delete;

    // Writes what collect puts into the batch; the caller has these tables locked for writing.
    // After a failure they are as before, or will be once the journal is settled.
    // With flush all this holds for a power cut too, unless IsEndFlushed says no.
    void Write(bool flush, const std::function<void(TKarteiWriteBatch& batch)>& collect);

    // Renames what plan adds, all or nothing. Nobody opens a table meanwhile. The names are those
    // that errors show. Renamings into another folder are taken back after a failure only, not
    // after a crash.
    void Rename(bool flush, const TKarteiErrorNames& names,
                const std::function<void(TKarteiRenames& renames)>& plan);

    // Takes an unfinished write back. One short read when there is none.
    void Settle();
    // The same, and no other write begins before the work is done.
    void WhileSettled(const std::function<void()>& work);

    // False when the last flush of a write has failed: a power cut could bring its record back, and
    // so take the write back. That is no error, since who heard of one would write a second time.
    // Before the first write nobody knows how the last user has left the file.
    bool IsEndFlushed() const { return FIsEndFlushed; }
    // Empties it anew and flushes that. Belongs to flushing a table, too. Somebody else may have
    // taken the write back before: isThere tells.
    void FlushEnd(const std::function<bool()>& isThere = [] { return true; });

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
    void Flush(std::vector<TKarteiEngineFile*> others = {}); // side by side
    void TakeBack();
    void TakeBackOwn(const TKarteiUndoRecord& record, bool isApplied);
    void FlushFolder();

    TKarteiFileRegistry& FRegistry;
    TKarteiDatabaseLockManager& FLocks;
    const std::string FDirectory;
    TKarteiEngineFile FFile;
    TKarteiBytes FBytes; // of the last record saved
    bool FIsNameFlushed = false;
    bool FIsEndFlushed = false;
};

} // namespace kartei
