/*
 * Tests how an engine instance starts and stops, which handlers it calls on the way, and which
 * settings it accepts or corrects. Every test builds its own instance as a local variable, since
 * only one can exist at a time and GetEngineManager throws when there is none. An instance that
 * outlived its test would therefore break the tests after it.
 */
#include "engine/session/EngineInstance.h"

#include "base/Errors.h"

#include <gmock/gmock.h>

using namespace kartei;
using testing::ElementsAre;

namespace {

// Returns the engine's settings after one of them was set to this value.
template <typename TValue>
TKarteiEngineSettings After(TValue TKarteiEngineSettings::*setting, TValue value) {
    // This instance is gone when the function returns, so one test can call After repeatedly
    // without being refused a second instance.
    TKarteiEngineInstance engine;
    TKarteiEngineSettings settings;
    settings.*setting = std::move(value);
    engine.SetSettings(settings);
    return engine.Settings();
}

} // namespace

TEST(EngineInstance, StartsStopsAndStartsAgain) {
    // The log is declared before the engine and so outlives it. The engine is still active when
    // the test ends, and its handlers refer to the log.
    std::vector<std::string> log;
    TKarteiEngineInstance engine;
    // A handler that runs in the wrong state logs an empty string, which fails the comparison
    // below. Sessions are closed while the engine still counts as active; the other two handlers
    // run while it doesn't.
    engine.OnStartup = [&] { log.push_back(engine.Active() ? "" : "start"); };
    engine.OnCloseSessions = [&] { log.push_back(engine.Active() ? "close" : ""); };
    engine.OnShutdown = [&] { log.push_back(engine.Active() ? "" : "stop"); };
    // Setting the state it already has calls no handler, so these five calls give only four
    // entries: start, nothing, close and stop, nothing, start.
    for (const bool active : {true, true, false, false, true}) engine.SetActive(active);
    EXPECT_THAT(log, ElementsAre("start", "close", "stop", "start"));
}

TEST(EngineInstance, FailedStartLeavesItStopped) {
    TKarteiEngineInstance engine;
    engine.OnStartup = [] { throw EDatabaseError("no"); };
    EXPECT_THROW(engine.SetActive(true), EDatabaseError);
    EXPECT_FALSE(engine.Active());
    engine.OnStartup = nullptr;
    engine.SetActive(true);
    EXPECT_TRUE(engine.Active());
}

TEST(EngineInstance, SettingsAreFixedWhileItRuns) {
    TKarteiEngineInstance engine;
    engine.SetActive(true);
    TKarteiEngineSettings settings = engine.Settings();
    // Equal settings are accepted even while the engine runs; only a difference is refused, and
    // then the old value stays.
    EXPECT_NO_THROW(engine.SetSettings(settings));
    settings.LockFileName = "tessari.znlc";
    EXPECT_THROW(engine.SetSettings(settings), EDatabaseError);
    EXPECT_EQ(engine.Settings().LockFileName, "kartei.lck");

    engine.SetActive(false);
    engine.SetSettings(settings);
    engine.SetActive(true);
    EXPECT_EQ(GetEngineManager().LockFileName, "tessari.znlc");
}

TEST(EngineInstance, UnsuitableSettingsAreCorrected) {
    using TSettings = TKarteiEngineSettings;
    EXPECT_EQ(After(&TSettings::MaxDataBufferSize, 0).MaxDataBufferSize, 8192);
    EXPECT_EQ(After(&TSettings::MaxIndexBufferSize, 131072).MaxIndexBufferSize, 131072);
    EXPECT_EQ(After(&TSettings::MaxIndexBufferSize, 100).MaxIndexBufferSize, 32768);
    EXPECT_EQ(After(&TSettings::MaxBlobBufferCount, 1).MaxBlobBufferCount, 32);
    EXPECT_EQ(After(&TSettings::FilterIndexThreshhold, 100).FilterIndexThreshhold, 100);
    // A value above the range isn't cut to the upper limit: 100 is kept, but 101 becomes 1.
    EXPECT_EQ(After(&TSettings::FilterIndexThreshhold, 101).FilterIndexThreshhold, 1);
    EXPECT_EQ(After(&TSettings::MaxReadLockCount, 0).MaxReadLockCount, 100);
    EXPECT_EQ(After(&TSettings::DataExtension, std::string("tab")).DataExtension, ".tab");
    EXPECT_EQ(After(&TSettings::DataExtension, std::string()).DataExtension, ".dat");
}

TEST(EngineInstance, ASecondInstanceIsRefused) {
    EXPECT_THROW(GetEngineManager(), EDatabaseError);
    TKarteiEngineInstance engine;
    EXPECT_EQ(&GetEngineManager(), &engine.Handle());
    EXPECT_THROW(TKarteiEngineInstance(), EDatabaseError);
    // The refused constructor must not have unregistered the first instance.
    EXPECT_EQ(&GetEngineManager(), &engine.Handle());
}
