#include "engine/files/FlushTogether.h"

#include <future>
#include <system_error>

namespace kartei {

void FlushTogether(const std::vector<TKarteiEngineFile*>& files) {
    std::vector<std::future<void>> others; // going they wait for their end
    for (TKarteiEngineFile* const file : files) {
        if (file->InMemory) continue;
        if (file != files.back()) {
            try {
                others.push_back(std::async(std::launch::async, [=] { file->Flush(); }));
                continue;
            } catch (const std::system_error&) {
                // There are too many threads: it has its turn here.
            }
        }
        file->Flush();
    }
    for (std::future<void>& other : others) other.get();
}

} // namespace kartei
