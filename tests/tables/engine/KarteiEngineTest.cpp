/*
 * Checks the life of the engine and its sessions. The engine starts on demand, when a session or
 * database is opened, and stopping it closes its sessions and makes clients let go of their
 * databases. Services such as the locales are available only in between.
 */
#include "EngineComponents.h"

using testing::ElementsAre;

class KarteiEngine : public EngineComponents {};

TEST_F(KarteiEngine, StartsWithTheFirstSessionAndClosesAllWhenItStops) {
    EXPECT_FALSE(Engine.Active());
    // Opening a second session starts the engine, which also opens the default session.
    TKarteiSession& other = Engine.OpenSession("Export");
    EXPECT_TRUE(Engine.Active());
    EXPECT_TRUE(Session.Active());
    EXPECT_EQ(&Engine.OpenSession("EXPORT"), &other);
    EXPECT_EQ(Engine.GetSessionNames(), QStringList({"Default", "Export"}));

    TTestClient table(Path());
    // Stopping calls Disconnect of the client, which sets its pointer to nullptr. Opening a
    // database later starts the engine again.
    Engine.SetActive(false);
    EXPECT_EQ(table.Database, nullptr);
    EXPECT_FALSE(Session.Active() || other.Active());
    table.Open(Path());
    EXPECT_TRUE(Engine.Active());
}

TEST_F(KarteiEngine, FindsSessionsByName) {
    EXPECT_EQ(Engine.FindSession(""), &Session);
    EXPECT_EQ(Engine.FindSession("default"), &Session);
    EXPECT_EQ(Engine.FindSession("Export"), nullptr);
    EXPECT_EQ(ErrorOf([&] { Engine.GetSessionByName("Export"); }),
              "Session name 'Export' is not valid");
}

TEST_F(KarteiEngine, NothingOpensWhileItStops) {
    Session.Open();
    std::string error;
    // Opening a database would otherwise start the engine, as usual. During the shutdown it must
    // fail, or the session would be open again afterwards.
    Session.OnShutdown = [&] { error = ErrorOf([&] { Session.OpenDatabase(Path()); }); };
    Engine.SetActive(false);
    EXPECT_EQ(error, "Cannot perform this operation when the engine is not active");
    EXPECT_FALSE(Session.Active());
    // The handler refers to a local variable, but the session lives longer than the test body.
    Session.OnShutdown = nullptr;
}

TEST_F(KarteiEngine, LocalesNeedARunningEngine) {
    EXPECT_EQ(ErrorOf([&] { Engine.GetLocaleNames(); }),
              "Cannot perform this operation when the engine is not active");
    Engine.SetActive(true);
    // The name of a locale depends on the engine, so the test gets it from the number and converts
    // it back instead of expecting a fixed text.
    const QString german = Engine.ConvertIDToLocaleConstant(1031);
    EXPECT_TRUE(Engine.GetLocaleNames().contains(german));
    EXPECT_TRUE(Engine.IsValidLocale(Engine.ConvertLocaleConstantToID(german)));
    EXPECT_FALSE(Engine.IsValidLocaleConstant("Klingonisch"));
}
