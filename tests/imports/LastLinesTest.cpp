#include "imports/LastLines.h"
#include "tables/engine/SharedFiles.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <thread>

TEST(LastLines, CommandsThatSaveAtOnceLoseNothing) {
    constexpr int teams = 20;
    const QTemporaryDir folder;
    std::vector<std::jthread> desks;
    for (const int command : {1, 2}) {
        desks.emplace_back([&, command] {
            for (int team = 1; team <= teams; ++team) {
                TLastLines lines(folder.path(), command);
                lines.Keep(team, {"paid"});
                lines.Save();
            }
        });
    }
    desks.clear();
    for (const int command : {1, 2}) {
        EXPECT_EQ(TLastLines(folder.path(), command).All().size(), teams);
    }
    TLastLines::LongestTurn = 10;
    const TFileLock another(folder.filePath("Importe.txt.lck"));
    EXPECT_THROW(TLastLines(folder.path(), 1).Save(), EError);
}
