// Tests a share that was unreachable and has closed its open files, and a stick that was pulled
// out.

#include "SampleWork.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/SessionRestart.h"
#include "support/framework/Eventually.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

namespace {

// Lets the descriptors of the folder's open files lead to another file. By default they become
// unreadable.
void CloseFilesOf(const QString& folder, const char* other = "/dev/null", int access = O_WRONLY) {
    const int dead = open(other, access | O_CLOEXEC);
    for (const QFileInfo& file : QDir("/proc/self/fd").entryInfoList(QDir::Files | QDir::System)) {
        if (!file.symLinkTarget().startsWith(folder)) continue;
        dup3(dead, file.fileName().toInt(), O_CLOEXEC);
    }
    close(dead);
}

TEST_F(WorkTest, AfterAnOutageErrorsNameTheWindowWithUnsavedData) {
    AddTeams();
    Open();
    Press(window, "7");
    TKarteiTable other(Path(), "Teiln");
    other.Open();
    CloseFilesOf(Path());
    const auto read = [&] {
        return RunUnattended(LockWait, [&] {
            other.Close();
            OpenTable(other);
        });
    };
    EXPECT_FALSE(read());
    ASSERT_TRUE(Eventually([] { return !WindowDelayingRestart().isEmpty(); }));
    EXPECT_THAT(read().Error.toStdString(),
                testing::StartsWith("In 'Staffeln' ist etwas nicht gespeichert."));

    Press(window, "Esc");
    EXPECT_TRUE(Eventually([&] { return window->WorkDB.Active() && read(); }));
    EXPECT_EQ(WindowDelayingRestart(), "");
}

// The system's cache still answers reads of files on the stick that was pulled out.
TEST_F(WorkTest, FilesAreOpenedAgainAfterTheirStickWasPutInAgain) {
    AddTeams();
    Open();
    EXPECT_FALSE(NeedsSessionRestart());
    CloseFilesOf(Path(), "/proc/version", O_RDONLY); // a readable file on another disk
    EXPECT_TRUE(NeedsSessionRestart());

    RestartSessionWhenOutageEnds();
    EXPECT_TRUE(Eventually([&] { return !NeedsSessionRestart() && window->WorkDB.Active(); }));
}

} // namespace
