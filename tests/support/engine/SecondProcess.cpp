#include "support/engine/SecondProcess.h"

#include "engine/support/errors/EngineError.h"
#include "support/engine/Peer.h"

#include <gtest/gtest.h>

#include <iostream>
#include <map>
#include <stdexcept>

namespace {

const char FieldEnd = '\x1f';
const char MessageEnd = '\n';
const int LongestWait = 120'000; // milliseconds

std::map<std::string, std::function<std::string(const TPeerArguments&)>>& Actions() {
    static std::map<std::string, std::function<std::string(const TPeerArguments&)>> actions;
    return actions;
}

// Throws if the other side has ended.
std::string ReadMessage(TPipe pipe) {
    std::string message;
    for (char c = 0; ReadByte(pipe, c); message += c) {
        if (c == MessageEnd) return message;
    }
    throw std::runtime_error("the other process has ended");
}

void WriteMessage(TPipe pipe, const std::string& message) {
    if (!WriteBytes(pipe, message + MessageEnd)) {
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
        std::cerr << e.what() << " (system error " << e.OSErrorCode << ")\n";
        return "error " + std::to_string(e.ErrorCode);
    } catch (const std::exception& e) {
        return std::string("error ") + e.what();
    }
}

// If this program was started as the second process, serves requests instead of running tests.
class TPeerEnvironment : public testing::Environment {
public:
    void SetUp() override {
        const std::optional<TPeerPipes> pipes = PipesOfThisPeer();
        if (!pipes) return;
        try {
            while (true) WriteMessage(pipes->Replies, RunAction(ReadMessage(pipes->Commands)));
        } catch (const std::exception&) {
            std::_Exit(0);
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

TSecondProcess::TSecondProcess() : FPeer(StartPeer()) {}

TSecondProcess::~TSecondProcess() {
    Wait();
}

void TSecondProcess::Wait() {
    if (!FIsRunning) return;
    FIsRunning = false;
    AwaitEnd(FPeer);
}

void TSecondProcess::Kill() {
    KillPeer(FPeer);
    Wait();
}

std::string TSecondProcess::Call(const std::string& action, const TPeerArguments& arguments) {
    Start(action, arguments);
    return Result();
}

void TSecondProcess::Start(const std::string& action, const TPeerArguments& arguments) {
    std::string message = action + FieldEnd;
    for (const std::string& argument : arguments) message += argument + FieldEnd;
    WriteMessage(FPeer.Commands, message);
}

bool TSecondProcess::HasResult() const {
    return AwaitBytes(FPeer.Replies, 0);
}

std::string TSecondProcess::Result() {
    if (!AwaitBytes(FPeer.Replies, LongestWait)) {
        Kill();
        throw std::runtime_error("the second process doesn't answer");
    }
    return ReadMessage(FPeer.Replies);
}
