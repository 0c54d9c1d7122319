/*
 * Tests the services of the engine manager on a running instance: digests, compression, custom
 * functions, trigger handlers and version names. The tests plug their own handlers into
 * Engine.Events and then call the engine directly. Definitions of custom functions are fetched at
 * each start, so that test stops and restarts the instance, while the handlers that do the work
 * can be set as it runs.
 */
#include "engine/support/errors/EngineError.h"
#include "support/engine/EngineFixture.h"

using namespace kartei;

class EngineManager : public EngineFixture {};

TEST_F(EngineManager, SignatureIsADigest) {
    TMD5Digest digest;
    MD5String("NOMUVP_YLK", digest);
    EXPECT_EQ(Engine.SignatureDigest(), digest);
}

TEST_F(EngineManager, CompressionFailuresAreEngineErrors) {
    const TKarteiBytes bytes(1000, 7);
    const TKarteiBytes compressed = Engine.Compress(bytes, 6);
    EXPECT_EQ(Engine.Decompress(compressed), bytes);
    try {
        // A thousand equal bytes that were never compressed aren't a valid stream, so this must
        // throw.
        Engine.Decompress(bytes);
        // Without this line, the test would also pass if nothing was thrown.
        FAIL();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_UNCOMPRESS);
    }
}

TEST_F(EngineManager, CustomFunctionsAreReadAtEveryStart) {
    Instance.SetActive(false);
    Engine.Events.OnGetCustomFunctions = [] {
        return std::vector<TKarteiFunctionDefinition>{{"Rang", dtInteger, subNone, {}},
                                                      {"Zeit", dtString, subNone, {{dtInteger}}}};
    };
    Instance.SetActive(true);
    // Names are compared without regard to case but in full, so "Zei" finds nothing. Positions
    // start at 1: "Zeit" is number 2, and 0 and 3 give a null pointer.
    EXPECT_EQ(Engine.GetFunctionDefinitionByName("ZEIT"), Engine.GetFunctionDefinitionByPos(2));
    EXPECT_EQ(Engine.GetFunctionDefinitionByName("Zei"), nullptr);
    EXPECT_EQ(Engine.GetFunctionDefinitionByPos(0), nullptr);
    EXPECT_EQ(Engine.GetFunctionDefinitionByPos(3), nullptr);
    Engine.Events.OnGetCustomFunctions = nullptr;
}

TEST_F(EngineManager, ExpressionsCallCustomFunctionsWhileItRuns) {
    // Without a handler, the result is empty instead of an error.
    EXPECT_TRUE(FunctionHost()->CustomFunction("RANG", {}, nullptr, {}, dtString, 0).empty());
    Engine.Events.OnCustomFunction = [](std::string_view, std::span<const TKarteiFieldDefinition>,
                                        const std::uint8_t*, const TKarteiParamBlobs& blobs, int,
                                        int) { return blobs.at(0); };
    const TKarteiBytes text = {'l', 'a', 'n', 'g', 0};
    EXPECT_EQ(FunctionHost()->CustomFunction("RANG", {}, nullptr, {text}, dtString, 0), text);
    Instance.SetActive(false);
    // The host exists only while the engine runs, so a pointer to it must not be kept beyond a
    // stop.
    EXPECT_EQ(FunctionHost(), nullptr);
}

TEST_F(EngineManager, HandlersRunInsideTheEngine) {
    TKarteiDatabaseManager& database = Session->OpenDatabase("Memory", "", false, false);
    Engine.TransactionTrigger(ttStart, database); // there is no handler

    bool asked = false;
    Session->OnPassword = [&] { return asked = true; };
    // The handler runs twice, nested: ttStart triggers ttCommit from within. The session must
    // still be inside the engine when the inner call returns, so leaving it restores the former
    // state instead of clearing it.
    Engine.Events.OnTransactionTrigger = [&](TKarteiTransactionType type, TKarteiDatabaseManager&,
                                             const std::vector<std::string>&) {
        EXPECT_TRUE(Session->InsideEngine());
        if (type == ttStart) Engine.TransactionTrigger(ttCommit, database);
        EXPECT_TRUE(Session->InsideEngine());
        Session->OnPassword = nullptr;
        if (type == ttStart) throw EDatabaseError("no");
    };
    EXPECT_THROW(Engine.TransactionTrigger(ttStart, database), EDatabaseError);
    EXPECT_FALSE(Session->InsideEngine());
    // The handler removed OnPassword and then threw, yet the session asks through the old one: its
    // handlers are restored even after an exception.
    EXPECT_TRUE(Session->AskForPassword());
    EXPECT_TRUE(asked);
}

TEST_F(EngineManager, VersionsOfTableFiles) {
    // Versions are indexes from 0 to 6. The first one beyond, 7, gives an empty string and no
    // exception.
    EXPECT_EQ(TKarteiEngineManager::VersionToStr(0), "1.00");
    EXPECT_EQ(TKarteiEngineManager::VersionToStr(6), "4.00");
    EXPECT_EQ(TKarteiEngineManager::VersionToStr(7), "");
    EXPECT_FALSE(TKarteiEngineManager::ValidVersion(7));
}
