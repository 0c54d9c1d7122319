// Finds out whether a folder answers. On a share that hangs, each system call takes minutes, so a
// separate thread tries it first.
//
//     if (!DoesFolderAnswer(fileName)) … treat the file as unreachable
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

class TFolderAnswer {
public:
    // Returns the object for a file's folder, or for a folder whose path ends with a slash. It
    // exists until the program ends.
    static TFolderAnswer& Of(const std::string& path);

    // Returns whether the folder's server answers. Asks it if the last answer is older than
    // RecentTime. If it is silent, the first call waits up to Patience, and later calls return
    // false at once until the folder is back. An error counts as an answer.
    bool Answers() {
        return TClock::now().time_since_epoch() < FRecentUntil.load() || WaitForAnswer();
    }

    // If the folder answers, runs `work` at once. Otherwise a thread runs `work` when the folder
    // answers again. Answers() returns false until `work` is done. `work` must not throw.
    void RunWhenAnswering(std::function<void()> work);

    // How long Answers() relies on the last answer. Asking before each file call would be slow.
    static constexpr std::chrono::milliseconds RecentTime{100};
    static inline std::chrono::milliseconds Patience{3000}; // shorter in tests

private:
    using TClock = std::chrono::steady_clock;

    explicit TFolderAnswer(std::string folder) : FFolder(std::move(folder)) {}
    bool WaitForAnswer();
    bool StartThread();
    void PollAndRunPendingWork();

    const std::string FFolder;
    std::atomic<TClock::duration> FRecentUntil{};
    std::mutex FSection;
    std::condition_variable FHasAnswered;
    bool FIsAsking = false;
    bool FIsSilent = false;
    std::vector<std::function<void()>> FPendingWork;
};

inline bool DoesFolderAnswer(const std::string& path) {
    return TFolderAnswer::Of(path).Answers();
}
