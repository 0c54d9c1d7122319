// Sees each call by which this process changes, renames or flushes a file, before the system does,
// and decides what becomes of it: a disk that fails, or a program that dies at exactly this place.
#pragma once

#include <functional>
#include <string>

struct TFileCall {
    enum TKind { Write, Truncate, Flush, Rename, Read, Lock } Kind;
    std::string FileName; // without the folder
};

class TFileCalls {
public:
    // The last two get half of the bytes written first.
    enum TFate { Pass, Fail, FailHalfway, DieHalfway };

    enum TScope { Changes, WithReadsAndLocks };

    // As long as it lives.
    explicit TFileCalls(std::function<TFate(const TFileCall& call)> decide, TScope scope = Changes);
    ~TFileCalls();
    TFileCalls(const TFileCalls&) = delete;
    TFileCalls& operator=(const TFileCalls&) = delete;
};
