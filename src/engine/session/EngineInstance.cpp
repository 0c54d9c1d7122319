/*
 * Keeps the program's one engine behind a global pointer and switches it on and off. The
 * constructor registers the object, EngineInstance() and GetEngineManager() hand it out, and the
 * destructor stops the engine and unregisters it. SetActive() runs the application's handlers
 * around the manager's Initialize() and Reset(). New settings pass through CorrectSettings() and
 * can change only while the engine is inactive.
 */
#include "engine/session/EngineInstance.h"

#include "base/Errors.h"

namespace kartei {

namespace {

TKarteiEngineInstance* theInstance = nullptr;

void CompleteExtension(std::string& extension, const std::string& fallback) {
    if (extension.empty()) extension = fallback;
    if (extension[0] != '.') extension.insert(0, ".");
}

// Buffer limits that are too small are raised to their minimum, so a MaxDataBufferCount of 4
// becomes 16. The other numbers keep the present setting if they are out of range: a
// FilterIndexThreshhold of 101 is dropped, while 0 and 100 pass.
void CorrectSettings(TKarteiEngineSettings& settings, const TKarteiEngineSettings& present) {
    using TSettings = TKarteiEngineSettings;
    static const struct {
        int TSettings::*Setting;
        int Minimum;
    } minimums[] = {
        {&TSettings::MaxDataBufferSize, 8192},   {&TSettings::MaxDataBufferCount, 16},
        {&TSettings::MaxIndexBufferSize, 32768}, {&TSettings::MaxIndexBufferCount, 8},
        {&TSettings::MaxBlobBufferSize, 8192},   {&TSettings::MaxBlobBufferCount, 32},
    };
    for (const auto& entry : minimums) {
        settings.*entry.Setting = std::max(settings.*entry.Setting, entry.Minimum);
    }

    for (const auto extension : TSettings::Extensions) {
        CompleteExtension(settings.*extension, present.*extension);
    }

    if (settings.FilterIndexThreshhold < 0 || settings.FilterIndexThreshhold > 100) {
        settings.FilterIndexThreshhold = present.FilterIndexThreshhold;
    }
    if (settings.MaxReadLockCount < 1) settings.MaxReadLockCount = present.MaxReadLockCount;
}

} // namespace

TKarteiEngineInstance::TKarteiEngineInstance() {
    if (theInstance) throw EDatabaseError("The program has a table engine already");
    theInstance = this;
}

TKarteiEngineInstance::~TKarteiEngineInstance() {
    try {
        SetActive(false);
    } catch (...) {
        // OnCloseSessions or OnShutdown has thrown. FManager's destructor closes what is open.
    }
    // Cleared after SetActive(), so that the handlers it runs can still call EngineInstance().
    theInstance = nullptr;
}

bool TKarteiEngineInstance::Active() const {
    return FManager.Initialized();
}

void TKarteiEngineInstance::SetActive(bool value) {
    if (value && Active()) return; // no lock here: its holder may be waiting for this thread
    const std::lock_guard lock(FSection);
    // Another thread may have switched the engine while this one waited for the lock.
    if (value == FManager.Initialized()) return;
    if (value) {
        // If OnStartup throws, nothing has been started yet and the engine stays inactive.
        if (OnStartup) OnStartup();
        FManager.Initialize();
        if (TKarteiEngineServer* server = FManager.Server()) {
            server->StartAdminServer();
            server->StartMainServer();
        }
    } else {
        if (TKarteiEngineServer* server = FManager.Server()) server->Close();
        if (OnCloseSessions) OnCloseSessions();
        FManager.Reset();
        if (OnShutdown) OnShutdown();
    }
}

void TKarteiEngineInstance::CheckActive() const {
    if (!Active()) {
        throw EDatabaseError("Cannot perform this operation when the engine is not active");
    }
}

void TKarteiEngineInstance::CheckInactive() const {
    if (Active()) throw EDatabaseError("Cannot perform this operation when the engine is active");
}

void TKarteiEngineInstance::SetSettings(TKarteiEngineSettings settings) {
    if (settings == Settings()) return;
    CheckInactive();
    CorrectSettings(settings, Settings());
    // Replaces only the settings part of the manager; its other state stays.
    static_cast<TKarteiEngineSettings&>(FManager) = std::move(settings);
}

TKarteiEngineInstance& EngineInstance() {
    if (!theInstance) throw EDatabaseError("The program has no table engine");
    return *theInstance;
}

TKarteiEngineManager& GetEngineManager() {
    return EngineInstance().Handle();
}

} // namespace kartei
