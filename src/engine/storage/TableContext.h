// What a table's files need to know of those above them: the table that they belong to, and the
// cursor for which a block is fetched.
#pragma once

#include "base/Digest.h"

#include <cstddef>
#include <functional>
#include <string>

namespace kartei {

// 0 none, 1 towards higher numbers, 2 towards lower ones.
enum TKarteiDirection : unsigned char { dirNone = 0, dirForward = 1, dirBackward = 2 };

// One line for each thing that a repair finds or mends.
using TKarteiLogEvent = std::function<void(const std::string& message)>;

// The table manager is one. It owns the files and outlives them, and it sees to it that only one
// thread uses them at a time.
class TKarteiTableContext {
public:
    virtual std::string ProperTableName() const = 0; // the names that errors show
    virtual std::string ProperDatabaseName() const = 0;

    virtual bool InTransaction() const = 0;
    virtual bool StrictChangeDetection() const = 0; // these two are settings of the session
    virtual bool ForceBufferFlush() const = 0;

    // Whether anything was written since the table was opened. The files set it.
    virtual bool WrittenTo() const = 0;
    virtual void SetWrittenTo(bool value) = 0;

    // Comes before all that changes a file past the journal. A failed write that is still to be
    // taken back would otherwise take that along.
    virtual void PrepareDirectWrite() = 0;

    // A reader, who has the table locked by now, needs a block that isn't in memory.
    virtual void CountMiss() {}

    // Finds the password of an enciphered table by the check value in its header, or raises
    // KARTEI_NOTSUFFTABLERIGHTS. Encrypt and Decrypt work in place with its key.
    virtual void VerifyDigest(const TMD5Digest& value) = 0;
    virtual void Encrypt(void* buffer, std::size_t size) = 0;
    virtual void Decrypt(void* buffer, std::size_t size) = 0;

protected:
    ~TKarteiTableContext() = default;
};

// A cursor is one. Whoever fetches a block without a cursor must hold the table's lock and gets no
// blocks read ahead.
class TKarteiBlockReader {
public:
    // Takes the table read lock. True when another user has changed the table meanwhile: the cached
    // blocks are gone, and the reader starts over. Asked only before blocks are read from the file.
    virtual bool ReadLockTableForChanges() = 0;

    // How many neighbouring records it will visit next, at most count, itself included.
    virtual int CalcReadAheadRecords(int count, TKarteiDirection direction) = 0;
    // How many blocks of the BLOB it still needs.
    virtual int ReadAheadBlocks() const = 0;

protected:
    ~TKarteiBlockReader() = default;
};

} // namespace kartei
