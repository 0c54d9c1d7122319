// What the files of all tables need from the engine: its settings, open files, compression, and the
// positions of locks.
#pragma once

#include "base/Digest.h"
#include "engine/files/FileRegistry.h"
#include "engine/support/EngineSettings.h"

#include <cstdint>

namespace kartei {

class TKarteiEngineFiles : public TKarteiEngineSettings {
public:
    TKarteiFileRegistry Files;

    TMD5Digest SignatureDigest() const;
    bool AcceptsSignature(const TMD5Digest& digest) const; // the engine's own or the default one

    // Throw KARTEI_COMPRESS and KARTEI_UNCOMPRESS if they fail.
    TKarteiBytes Compress(std::span<const std::uint8_t> buffer, int level) const;
    TKarteiBytes Decompress(std::span<const std::uint8_t> buffer,
                            std::size_t maxSize = MaxInflatedSize) const;

    static constexpr std::int64_t MaximumFileSize() { return 128'000'000'000; }
    static constexpr int MaximumNumRecords() { return 1'000'000'000; }

    // The ranges of bytes that PCs lock to coordinate their work. Each begins at its LockByte and
    // extends downwards. Record and semaphore locks are in a table's data file, all others in the
    // folder's lock file.
    static constexpr std::int64_t FileLockByte() { return INT64_MAX; }
    static constexpr std::int64_t FileLockRange() { return 65535; }
    static constexpr std::int64_t TransLockByte() { return FileLockByte() - FileLockRange(); }
    static constexpr std::int64_t TransLockRange() { return 4096; }
    static constexpr std::int64_t ReadLockByte() { return TransLockByte() - TransLockRange(); }
    static constexpr std::int64_t WriteLockByte() { return ReadLockByte(); }
    static constexpr std::int64_t WriteLockRange() { return 65535; }
    static constexpr std::int64_t TransWriteLockByte() { return ReadLockByte(); }
    static constexpr std::int64_t TransWriteLockRange() { return 4096 * 65535; }
    static constexpr std::int64_t JournalLockByte() {
        return TransWriteLockByte() - TransWriteLockRange();
    }
    static constexpr std::int64_t RecordLockByte() { return INT64_MAX; }
    static constexpr std::int64_t RecordLockRange() { return MaximumNumRecords(); }
    static constexpr std::int64_t SemaphoreLockByte() {
        return RecordLockByte() - RecordLockRange();
    }
    static constexpr std::int64_t SemaphoreLockRange() { return 1024; }
};

} // namespace kartei
