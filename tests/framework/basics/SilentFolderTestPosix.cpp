// Access to files on a hanging share must fail instead of waiting.

#include "base/FolderAnswer.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/TextWriter.h"
#include "framework/controls/forms/Guard.h"
#include "platform/files/IniFile.h"
#include "platform/files/SilentFolder.h"
#include "support/engine/SilentFolder.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>

namespace {

using namespace std::chrono_literals;

class SilentFolder : public testing::Test {
protected:
    SilentFolder() { TFolderAnswer::Patience = 300ms; }
    ~SilentFolder() override { TFolderAnswer::Patience = 3s; }

    // Returns the error message for the user.
    static QString FailureOf(const std::function<void()>& work) {
        try {
            work();
        } catch (...) {
            return ErrorText(std::current_exception());
        }
        return {};
    }

    QTemporaryDir Share;
    const QString Folder = Share.path() + '/';
    const QString File = Folder + "Ergebnis.txt";
};

TEST_F(SilentFolder, IsNamedInTheErrorAndWorksAgainOnceItAnswers) {
    TTextWriter list(File, teAnsi);
    list.WriteLine("old");
    list.Save();
    list.Text = "new";
    QThread::msleep(TFolderAnswer::RecentTime.count());
    {
        const TSilentFolder silent(Folder.toStdString());
        QElapsedTimer clock;
        clock.start();
        const QString text = "Der Ordner antwortet nicht: ";
        EXPECT_EQ(FailureOf([&] { list.Save(); }), text + File);
        EXPECT_EQ(FailureOf([&] { IniFile(Folder + "a.ini"); }), text + Folder + "a.ini");
        // The folder must also be recognised by a path without a slash at the end.
        EXPECT_EQ(FailureOf([&] { PathAsOnDisk(Share.path()); }), text + Share.path());
        EXPECT_TRUE(FailureOf([&] { GetTempVerz(Folder); }).startsWith(text + Folder));
        EXPECT_FALSE(IsFolder(Share.path()));
        EXPECT_STREQ(MissingFolderText(Share.path()), ESilentFolder::Message);
        for (int i = 0; i < 100; ++i) EXPECT_FALSE(IsFolder(Share.path()));
        EXPECT_LT(clock.elapsed(), 100 * TFolderAnswer::Patience.count()); // waits only once
    }
    for (const QDeadlineTimer end(60000); !IsFolder(Share.path()) && !end.hasExpired();)
        QThread::msleep(50);
    EXPECT_EQ(ReadWholeFile(File), "old\r\n");
    list.Save();
    EXPECT_EQ(ReadWholeFile(File), "new");
    EXPECT_STREQ(MissingFolderText(Folder + "fehlt"), "Ordner nicht gefunden");
}

} // namespace
