#include "support/engine/Peer.h"

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

extern char** environ;

namespace {

const char* const Mark = "QV_SECOND_PROCESS";
const TPeerPipes PipesThere = {0, 3}; // file descriptors in the second process

int File(TPipe pipe) {
    return static_cast<int>(pipe);
}

} // namespace

TPeer StartPeer() {
    signal(SIGPIPE, SIG_IGN); // writing to an ended peer then fails without ending the tests
    int commands[2], replies[2];
    if (pipe2(commands, O_CLOEXEC) != 0 || pipe2(replies, O_CLOEXEC) != 0) {
        throw std::runtime_error("no pipe");
    }
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, commands[0], File(PipesThere.Commands));
    posix_spawn_file_actions_adddup2(&files, replies[1], File(PipesThere.Replies));
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);

    std::string mark = std::string(Mark) + "=1";
    std::vector<char*> environment = {mark.data()};
    for (char** variable = environ; *variable; ++variable) environment.push_back(*variable);
    environment.push_back(nullptr);
    char program[] = "/proc/self/exe", filter[] = "--gtest_filter=*";
    char* arguments[] = {program, filter, nullptr};
    pid_t process = 0;
    const int error =
        posix_spawn(&process, program, &files, nullptr, arguments, environment.data());
    posix_spawn_file_actions_destroy(&files);
    close(commands[0]);
    close(replies[1]);
    if (error) throw std::runtime_error("the second process doesn't start");
    return {{commands[1], replies[0]}, process};
}

void KillPeer(const TPeer& peer) {
    kill(static_cast<pid_t>(peer.Process), SIGKILL);
}

void AwaitEnd(const TPeer& peer) {
    close(File(peer.Commands));
    close(File(peer.Replies));
    waitpid(static_cast<pid_t>(peer.Process), nullptr, 0);
}

std::optional<TPeerPipes> PipesOfThisPeer() {
    return std::getenv(Mark) ? std::optional(PipesThere) : std::nullopt;
}

bool ReadByte(TPipe pipe, char& byte) {
    return read(File(pipe), &byte, 1) == 1;
}

bool WriteBytes(TPipe pipe, const std::string& bytes) {
    return write(File(pipe), bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
}

bool AwaitBytes(TPipe pipe, int milliseconds) {
    pollfd wanted = {File(pipe), POLLIN, 0};
    return poll(&wanted, 1, milliseconds) == 1;
}
