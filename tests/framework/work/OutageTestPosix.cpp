// Tests a share that was unreachable and has closed its open files.

#include "SampleWork.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/SessionRestart.h"
#include "support/framework/Eventually.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

namespace {

// Makes the folder's open files unreadable, but keeps their file descriptors.
void CloseFilesOf(const QString& folder) {
    const int dead = open("/dev/null", O_WRONLY | O_CLOEXEC);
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

} // namespace
