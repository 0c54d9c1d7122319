// Intercepts each call by which this process changes, renames or flushes a file, and decides its
// result. Simulates a disk that fails or a program that dies at exactly this call.
#pragma once

#include <functional>
#include <string>

struct TFileCall {
    enum TKind { Write, Truncate, Flush, Rename, Read, Lock } Kind;
    std::string FileName; // without the folder
};

class TFileCalls {
public:
    // FailHalfway and DieHalfway first write half of the bytes.
    enum TFate { Pass, Fail, FailHalfway, DieHalfway };

    enum TScope { Changes, WithReadsAndLocks };

    // Intercepts calls while the object lives.
    explicit TFileCalls(std::function<TFate(const TFileCall& call)> decide, TScope scope = Changes);
    ~TFileCalls();
    TFileCalls(const TFileCalls&) = delete;
    TFileCalls& operator=(const TFileCalls&) = delete;
};
