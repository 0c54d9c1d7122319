// Whether a folder answers at all: on a share that hangs a single call of the system takes minutes,
// so a thread asks first.
//
//     if (!DoesFolderAnswer(fileName)) … it has failed, as in any other outage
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
    // Of a file's folder, or of a folder with a slash at its end. It stays until the program ends.
    static TFolderAnswer& Of(const std::string& path);

    // After a pause the server itself is asked. The first silence is waited for; from then on the
    // answer comes at once, until the folder is back. An error is an answer too: the caller's own
    // call tells it.
    bool Get() { return TClock::now().time_since_epoch() < FRecentUntil.load() || Ask(); }

    // For what has to be done there at some time and can't fail, such as closing a file. While the
    // folder is silent the thread does it, before anybody is told that the folder is back.
    void WhenThere(std::function<void()> work);

    // An answer holds so long: a table takes many calls, and each question waits for the server.
    static constexpr std::chrono::milliseconds RecentTime{100};
    static inline std::chrono::milliseconds Patience{3000}; // shorter in tests

private:
    using TClock = std::chrono::steady_clock;

    explicit TFolderAnswer(std::string folder) : FFolder(std::move(folder)) {}
    bool Ask();
    bool StartThread();
    void AskSystem();

    const std::string FFolder;
    std::atomic<TClock::duration> FRecentUntil{};
    std::mutex FSection;
    std::condition_variable FHasAnswered;
    bool FIsAsking = false;
    bool FIsSilent = false;
    std::vector<std::function<void()>> FLeft;
};

inline bool DoesFolderAnswer(const std::string& path) {
    return TFolderAnswer::Of(path).Get();
}
