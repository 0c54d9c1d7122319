#include "imports/LastLines.h"
#include "tables/engine/SharedFiles.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <thread>

TEST(LastLines, DesksThatSaveAtOnceLoseNothing) {
    constexpr int command = 1, teams = 20;
    const QTemporaryDir folder;
    std::vector<std::jthread> desks;
    for (int desk = 0; desk < 2; ++desk) {
        desks.emplace_back([&, desk] {
            for (int team = desk + 1; team <= teams; team += 2) {
                TLastLines::Change(folder.path(), command,
                                   [=](TLastLines& lines) { lines.Keep(team, {"paid"}); });
            }
        });
    }
    desks.clear();
    EXPECT_EQ(TLastLines(folder.path(), command).All().size(), teams);
    TLastLines::LongestTurn = 10;
    const TFileLock another(folder.filePath("Importe.txt.lck"));
    EXPECT_THROW(TLastLines(folder.path(), command).Save(), EError);
}
