#include "engine/files/FlushTogether.h"

#include <future>
#include <system_error>

namespace kartei {

void FlushTogether(const std::vector<std::function<void()>>& flushes) {
    std::vector<std::future<void>> others; // their destructors wait for the flushes
    for (const std::function<void()>& flush : flushes) {
        if (&flush != &flushes.back()) {
            try {
                others.push_back(std::async(std::launch::async, flush));
                continue;
            } catch (const std::system_error&) {
                // There are too many threads, so this thread flushes the file itself.
            }
        }
        flush();
    }
    for (std::future<void>& other : others) other.get();
}

void FlushTogether(const std::vector<TKarteiEngineFile*>& files) {
    std::vector<std::function<void()>> flushes;
    for (TKarteiEngineFile* const file : files) {
        if (!file->InMemory) flushes.push_back([=] { file->Flush(); });
    }
    FlushTogether(flushes);
}

} // namespace kartei
