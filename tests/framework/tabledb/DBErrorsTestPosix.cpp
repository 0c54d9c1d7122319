#include "framework/tabledb/DBErrors.h"
#include "tables/engine/KarteiTable.h"

#include <cerrno>
#include <gtest/gtest.h>

namespace {

// The engine's error code doesn't say whether the file is damaged, the disk is full or the network
// folder is unavailable.
TEST(DBErrors, OnlyDamagedFilesNeedARepair) {
    constexpr std::uint16_t read = 9217, write = 9218;
    const struct {
        std::uint16_t Code;
        int SystemError;
        const char* Text;
        bool NeedsRepair;
    } cases[] = {
        {read, EIO, "nicht erreichbar", false},
        {read, EHOSTDOWN, "nicht erreichbar", false},
        {write, EIO, "nicht erreichbar", false},
        {write, ENOSPC, "Platten-Speicher zu klein", false},
        {write, EFBIG, "Platten-Speicher zu klein", false},
        {read, 0, "Fehlercode 9217", true}, // the file ends too early
    };
    for (const auto& [code, systemError, text, needsRepair] : cases) {
        const EKarteiEngineError error(code, {.TableName = "Kat"}, systemError);
        EXPECT_TRUE(KarteiErrorText(error).contains(text)) << text;
        EXPECT_EQ(NeedsRepair(error), needsRepair) << text;
    }
}

} // namespace
