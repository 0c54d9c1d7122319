// Interfaces through which TKarteiBufferedFile calls its table and the table's cursors.
#pragma once

#include "base/Digest.h"

#include <cstddef>
#include <functional>
#include <string>

namespace kartei {

// Forward is towards higher block numbers.
enum TKarteiDirection : unsigned char { dirNone = 0, dirForward = 1, dirBackward = 2 };

// Gets one line for each error that a repair finds or corrects.
using TKarteiLogEvent = std::function<void(const std::string& message)>;

// The table manager implements this class, and ensures that only one thread at a time uses the
// files.
class TKarteiTableContext {
public:
    virtual std::string ProperTableName() const = 0; // the names that errors show
    virtual std::string ProperDatabaseName() const = 0;

    virtual bool InTransaction() const = 0;
    // Settings of the session:
    virtual bool StrictChangeDetection() const = 0;
    virtual bool ForceBufferFlush() const = 0;

    // Whether anything was written since the table was opened.
    virtual bool WrittenTo() const = 0;
    virtual void SetWrittenTo(bool value) = 0;

    // Undoes the last write if it has failed. Call this before each change that bypasses the
    // journal: a later undo would discard that change too.
    virtual void PrepareUnjournaledWrite() = 0;

    // Called when a reader needs a block that isn't in memory. The table is locked then.
    virtual void HandleCacheMiss() {}

    // Finds the password of an encrypted table by the check value in its header. Throws
    // KARTEI_NOTSUFFTABLERIGHTS if there is none. Encrypt() and Decrypt() work in place with this
    // password's key.
    virtual void VerifyDigest(const TMD5Digest& value) = 0;
    virtual void Encrypt(void* buffer, std::size_t size) = 0;
    virtual void Decrypt(void* buffer, std::size_t size) = 0;

protected:
    ~TKarteiTableContext() = default;
};

// The cursor that needs a block. Callers without a cursor pass nullptr, and must hold the table's
// lock.
class TKarteiBlockReader {
public:
    // Takes the table read lock before blocks are read from the file. If another user has changed
    // the table since the last lock, discards the cached blocks and returns true. Then the cursor
    // must start over.
    virtual bool ReadLockTableForChanges() = 0;

    // Returns how many records the cursor will visit in this direction, including the current one,
    // but at most `count`.
    virtual int CalcReadAheadRecords(int count, TKarteiDirection direction) = 0;
    // Returns how many blocks of the BLOB are still needed.
    virtual int ReadAheadBlocks() const = 0;

protected:
    ~TKarteiBlockReader() = default;
};

} // namespace kartei
