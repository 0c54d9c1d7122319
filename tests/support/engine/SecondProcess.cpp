#include "support/engine/SecondProcess.h"

#include "engine/support/EngineError.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fcntl.h>
#include <map>
#include <poll.h>
#include <spawn.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace {

const char* const PeerMark = "QV_SECOND_PROCESS";
const int PeerCommands = 0; // file numbers in the second process
const int PeerReplies = 3;
const char FieldEnd = '\x1f';
const char MessageEnd = '\n';
const int LongestWait = 120'000; // milliseconds

std::map<std::string, std::function<std::string(const TPeerArguments&)>>& Actions() {
    static std::map<std::string, std::function<std::string(const TPeerArguments&)>> actions;
    return actions;
}

// Throws when the other side has gone.
std::string ReadMessage(int file) {
    std::string message;
    for (char c = 0; read(file, &c, 1) == 1; message += c) {
        if (c == MessageEnd) return message;
    }
    throw std::runtime_error("the other process has ended");
}

void WriteMessage(int file, const std::string& message) {
    const std::string line = message + MessageEnd;
    if (write(file, line.data(), line.size()) != static_cast<ssize_t>(line.size())) {
        throw std::runtime_error("the other process has ended");
    }
}

std::string RunAction(const std::string& message) {
    TPeerArguments fields;
    for (std::size_t start = 0, end; start < message.size(); start = end + 1) {
        end = message.find(FieldEnd, start);
        fields.push_back(message.substr(start, end - start));
    }
    const std::string name = fields.front();
    fields.erase(fields.begin());
    try {
        return Actions().at(name)(fields);
    } catch (const kartei::EKarteiEngineError& e) {
        return "error " + std::to_string(e.ErrorCode);
    } catch (const std::exception& e) {
        return std::string("error ") + e.what();
    }
}

// Takes over a program that was started as a second process, before any test runs.
class TPeerEnvironment : public testing::Environment {
public:
    void SetUp() override {
        if (!getenv(PeerMark)) return;
        try {
            while (true) WriteMessage(PeerReplies, RunAction(ReadMessage(PeerCommands)));
        } catch (const std::exception&) {
            _exit(0);
        }
    }
};
testing::Environment* const peerEnvironment =
    testing::AddGlobalTestEnvironment(new TPeerEnvironment);

} // namespace

TPeerAction::TPeerAction(const std::string& name,
                         std::function<std::string(const TPeerArguments& arguments)> run) {
    Actions()[name] = std::move(run);
}

TSecondProcess::TSecondProcess() {
    signal(SIGPIPE, SIG_IGN); // a peer that has gone is an error, not the end of the tests
    int commands[2], replies[2];
    if (pipe2(commands, O_CLOEXEC) != 0 || pipe2(replies, O_CLOEXEC) != 0) {
        throw std::runtime_error("no pipe");
    }
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, commands[0], PeerCommands);
    posix_spawn_file_actions_adddup2(&files, replies[1], PeerReplies);
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);

    std::string mark = std::string(PeerMark) + "=1";
    std::vector<char*> environment = {mark.data()};
    for (char** variable = environ; *variable; ++variable) environment.push_back(*variable);
    environment.push_back(nullptr);
    char program[] = "/proc/self/exe", filter[] = "--gtest_filter=*";
    char* arguments[] = {program, filter, nullptr};
    const int error =
        posix_spawn(&FProcess, program, &files, nullptr, arguments, environment.data());
    posix_spawn_file_actions_destroy(&files);
    close(commands[0]);
    close(replies[1]);
    FCommands = commands[1];
    FReplies = replies[0];
    if (error) throw std::runtime_error("the second process doesn't start");
}

TSecondProcess::~TSecondProcess() {
    Wait();
}

void TSecondProcess::Wait() {
    if (!FProcess) return;
    close(FCommands);
    close(FReplies);
    waitpid(std::exchange(FProcess, 0), nullptr, 0);
}

void TSecondProcess::Kill() {
    kill(FProcess, SIGKILL);
    Wait();
}

std::string TSecondProcess::Call(const std::string& action, const TPeerArguments& arguments) {
    Start(action, arguments);
    return Result();
}

void TSecondProcess::Start(const std::string& action, const TPeerArguments& arguments) {
    std::string message = action + FieldEnd;
    for (const std::string& argument : arguments) message += argument + FieldEnd;
    WriteMessage(FCommands, message);
}

bool TSecondProcess::HasResult() const {
    pollfd reply = {FReplies, POLLIN, 0};
    return poll(&reply, 1, 0) == 1;
}

std::string TSecondProcess::Result() {
    pollfd reply = {FReplies, POLLIN, 0};
    if (poll(&reply, 1, LongestWait) != 1) {
        Kill();
        throw std::runtime_error("the second process doesn't answer");
    }
    return ReadMessage(FReplies);
}
