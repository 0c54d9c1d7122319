#include "platform/system/System.h"

#include <QDesktopServices>
#include <QDir>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <gtest/gtest.h>

TEST(System, FoldersExistAndNetworkPathsAreRecognised) {
    for (const QString& folder : {ProgramFolder(), RoamingAppDataFolder()}) {
        EXPECT_TRUE(folder.endsWith('/') && QDir(folder).exists()) << folder.toStdString();
    }
    EXPECT_FALSE(IsNetworkOrUnreachablePath(RoamingAppDataFolder() + "missing/folder"));
    EXPECT_TRUE(IsNetworkOrUnreachablePath("\\\\server\\events"));
}

TEST(System, FormatsAreGermanIfTheSystemDefinesNone) {
    const UserLocale& locale = GetUserLocale();
    if (QLocale::system().language() != QLocale::C) GTEST_SKIP();
    EXPECT_EQ(locale.ShortDateFormat, "dd.MM.yyyy");
    EXPECT_EQ(locale.ShortTimeFormat, "HH:mm");
    EXPECT_EQ(locale.DecimalSeparator, ",");
    EXPECT_EQ(locale.CurrencyString, "€");
    EXPECT_EQ(locale.CurrencyFormat, 3);
    EXPECT_EQ(locale.CurrencyDecimals, 2);
    EXPECT_EQ(locale.Language, 1031);
}

// A QTextBrowser replaces the desktop's programs.
TEST(System, OpensFilesAndAddresses) {
    QTextBrowser browser;
    for (const char* scheme : {"https", "file"}) {
        QDesktopServices::setUrlHandler(scheme, &browser, "setSource");
    }
    EXPECT_TRUE(OpenWithDesktop("https://example.org/a?b=c"));
    EXPECT_EQ(browser.source(), QUrl("https://example.org/a?b=c"));
    QTemporaryDir folder;
    EXPECT_TRUE(OpenWithDesktop(folder.path()));
    EXPECT_EQ(browser.source().toLocalFile(), folder.path());
    EXPECT_FALSE(OpenWithDesktop(folder.path() + "/missing"));
    for (const char* scheme : {"https", "file"}) QDesktopServices::unsetUrlHandler(scheme);
}
