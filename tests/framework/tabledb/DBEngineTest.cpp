#include "framework/tabledb/DBEngine.h"

#include "engine/support/text/Locales.h"
#include "platform/system/System.h"
#include "support/framework/Tables.h"

using DBEngine = TableTest;

// Other PCs find locks by the name of the lock file, so a restart must not change it.
TEST_F(DBEngine, RestartsWithTheSameSettings) {
    TKarteiTable& table = Create("Teiln", {{"IdNr", ftInteger}});
    InitDBEngine();
    EXPECT_FALSE(table.Active());
    table.Open();
    EXPECT_TRUE(QFile::exists(Path() + "tessari.znlc"));
    EXPECT_FALSE(QFile::exists(Path() + "kartei.lck"));
    DoneDBEngine();
    EXPECT_FALSE(Engine.Active());
}

TEST_F(DBEngine, OrderOfNewTablesDoesNotFollowTheUsersLanguage) {
    const UserLocale before = GetUserLocale();
    UserLocale swedish = before;
    swedish.Language = 1053;
    SetUserLocaleForTests(swedish);
    DBLocaleId = 0;
    InitDBEngine();
    EXPECT_EQ(DBLocaleId, kartei::DefaultLocaleID());
    SetUserLocaleForTests(before);
}
