// Simulates a full disk: while the object lives, no file of this process can exceed the given size.
#pragma once

#include <cstdint>

class TDiskLimit {
public:
    explicit TDiskLimit(std::uint64_t bytes);
    ~TDiskLimit();
    TDiskLimit(const TDiskLimit&) = delete;
    TDiskLimit& operator=(const TDiskLimit&) = delete;

private:
    std::uint64_t FBefore = 0;
};
