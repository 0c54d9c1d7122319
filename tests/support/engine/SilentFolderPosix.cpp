// The test program calls the statx() defined here instead of the system's function.

#include "support/engine/SilentFolder.h"

#include <condition_variable>
#include <dlfcn.h>
#include <mutex>
#include <sys/stat.h>

static std::mutex section;
static std::condition_variable isBack;
static std::string silentFolder;

TSilentFolder::TSilentFolder(const std::string& folder) {
    const std::lock_guard lock(section);
    silentFolder = folder;
}

TSilentFolder::~TSilentFolder() {
    const std::lock_guard lock(section);
    silentFolder.clear();
    isBack.notify_all();
}

extern "C" int statx(int folder, const char* name, int flags, unsigned mask, struct statx* info) {
    static const auto ask = reinterpret_cast<decltype(&statx)>(dlsym(RTLD_NEXT, "statx"));
    {
        std::unique_lock lock(section);
        isBack.wait(lock, [&] { return silentFolder.empty() || silentFolder != name; });
    }
    return ask(folder, name, flags, mask, info);
}
