#include "platform/system/System.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Calls IsAlreadyRunning() in its own process, which runs until it is killed.
struct Instance {
    pid_t Process;
    bool WasRunning = false;

    Instance() {
        int ends[2];
        if (pipe(ends) != 0) std::abort();
        Process = fork();
        if (Process == 0) {
            const char answer = IsAlreadyRunning();
            if (write(ends[1], &answer, 1) != 1) _exit(1);
            for (;;) pause();
        }
        char answer = 0;
        EXPECT_EQ(read(ends[0], &answer, 1), 1);
        WasRunning = answer;
        close(ends[0]);
        close(ends[1]);
    }
    ~Instance() {
        kill(Process, SIGKILL);
        waitpid(Process, nullptr, 0);
    }
};

} // namespace

TEST(System, SecondInstanceIsSeenUntilTheFirstDies) {
    {
        Instance first, second;
        EXPECT_FALSE(first.WasRunning);
        EXPECT_TRUE(second.WasRunning);
    }
    EXPECT_FALSE(Instance().WasRunning);
}
