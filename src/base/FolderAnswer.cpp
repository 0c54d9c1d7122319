#include "base/FolderAnswer.h"

#include "base/SystemCalls.h"

#include <algorithm>
#include <map>
#include <memory>
#include <system_error>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

// The timeout if another folder is already silent: both are probably on the same server.
static constexpr auto ShortPatience = 500ms;
static constexpr auto RetryTime = 500ms;

static std::atomic<int> silentFolders = 0;

TFolderAnswer& TFolderAnswer::Of(const std::string& path) {
    static std::mutex section;
    // Never freed: a thread may still wait for an answer when the program ends.
    static auto& folders = *new std::map<std::string, std::unique_ptr<TFolderAnswer>, std::less<>>;
    const std::string_view folder(path.data(), path.find_last_of("/\\") + 1);
    const std::lock_guard lock(section);
    // If `path` is "//server/share", its folder is "//server/share/": "//server/" is no folder.
    auto found = folders.find(path + '/');
    if (found == folders.end()) found = folders.find(folder);
    if (found == folders.end()) {
        std::unique_ptr<TFolderAnswer> answer(new TFolderAnswer(std::string(folder)));
        found = folders.emplace(folder, std::move(answer)).first;
    }
    return *found->second;
}

bool TFolderAnswer::WaitForAnswer() {
    std::unique_lock lock(FSection);
    if (FIsSilent) return false;
    if (!FIsAsking && !StartThread()) return true;
    const auto patience = silentFolders > 0 ? std::min(Patience, ShortPatience) : Patience;
    if (FHasAnswered.wait_for(lock, patience, [this] { return !FIsAsking; })) return true;
    if (!std::exchange(FIsSilent, true)) ++silentFolders;
    return false;
}

bool TFolderAnswer::StartThread() {
    try {
        std::thread([this] { PollAndRunPendingWork(); }).detach();
        return FIsAsking = true;
    } catch (const std::system_error&) {
        return false; // too many threads
    }
}

// Tests whether the folder's server answers. If the folder was silent, repeats the test until the
// server answers, and then runs the pending work.
void TFolderAnswer::PollAndRunPendingWork() {
    bool isReached = WaitForStorageAnswer(FFolder);
    std::unique_lock lock(FSection);
    while (FIsSilent && (!isReached || !FPendingWork.empty())) {
        const auto pendingWork =
            isReached ? std::exchange(FPendingWork, {}) : std::vector<std::function<void()>>();
        lock.unlock();
        for (const auto& work : pendingWork) work();
        if (!isReached) std::this_thread::sleep_for(RetryTime);
        isReached = WaitForStorageAnswer(FFolder);
        lock.lock();
    }
    if (std::exchange(FIsSilent, false)) --silentFolders;
    FIsAsking = false;
    FRecentUntil = (TClock::now() + RecentTime).time_since_epoch();
    FHasAnswered.notify_all();
}

void TFolderAnswer::RunWhenAnswering(std::function<void()> work) {
    if (!Answers()) {
        const std::lock_guard lock(FSection);
        if (FIsSilent) return FPendingWork.push_back(std::move(work));
    }
    work();
}
