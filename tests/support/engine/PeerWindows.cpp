#include "support/engine/Peer.h"

#include <cstdlib>
#include <mutex>
#include <stdexcept>
#include <windows.h>

namespace {

const char* const Mark = "QV_SECOND_PROCESS"; // pipe handles: "120,124"

HANDLE Handle(std::intptr_t value) {
    return reinterpret_cast<HANDLE>(value);
}

std::intptr_t Value(HANDLE handle) {
    return reinterpret_cast<std::intptr_t>(handle);
}

} // namespace

TPeer StartPeer() {
    static std::mutex section; // processes share the environment and inherit all pipes
    const std::lock_guard lock(section);
    SECURITY_ATTRIBUTES inherited = {sizeof inherited, nullptr, TRUE};
    HANDLE commandsHere, commandsThere, repliesHere, repliesThere;
    if (!CreatePipe(&commandsThere, &commandsHere, &inherited, 0) ||
        !CreatePipe(&repliesHere, &repliesThere, &inherited, 0)) {
        throw std::runtime_error("no pipe");
    }
    for (HANDLE own : {commandsHere, repliesHere})
        SetHandleInformation(own, HANDLE_FLAG_INHERIT, 0);

    wchar_t program[MAX_PATH];
    GetModuleFileNameW(nullptr, program, MAX_PATH);
    std::wstring line = L"\"" + std::wstring(program) + L"\" --gtest_filter=*";
    const std::string pipes =
        std::to_string(Value(commandsThere)) + "," + std::to_string(Value(repliesThere));
    SetEnvironmentVariableA(Mark, pipes.c_str());
    STARTUPINFOW start = {};
    start.cb = sizeof start;
    PROCESS_INFORMATION process;
    const bool isStarted = CreateProcessW(nullptr, line.data(), nullptr, nullptr, TRUE, 0, nullptr,
                                          nullptr, &start, &process);
    SetEnvironmentVariableA(Mark, nullptr);
    CloseHandle(commandsThere);
    CloseHandle(repliesThere);
    if (!isStarted) throw std::runtime_error("the second process doesn't start");
    CloseHandle(process.hThread);
    return {{Value(commandsHere), Value(repliesHere)}, Value(process.hProcess)};
}

void KillPeer(const TPeer& peer) {
    TerminateProcess(Handle(peer.Process), 9);
}

void AwaitEnd(const TPeer& peer) {
    CloseHandle(Handle(peer.Commands));
    CloseHandle(Handle(peer.Replies));
    WaitForSingleObject(Handle(peer.Process), INFINITE);
    CloseHandle(Handle(peer.Process));
}

std::optional<TPeerPipes> PipesOfThisPeer() {
    const char* const mark = std::getenv(Mark);
    if (!mark) return std::nullopt;
    char* next = nullptr;
    const TPipe commands = std::strtoll(mark, &next, 10);
    return TPeerPipes{commands, std::strtoll(next + 1, nullptr, 10)};
}

bool ReadByte(TPipe pipe, char& byte) {
    DWORD count = 0;
    return ReadFile(Handle(pipe), &byte, 1, &count, nullptr) && count == 1;
}

bool WriteBytes(TPipe pipe, const std::string& bytes) {
    DWORD count = 0;
    return WriteFile(Handle(pipe), bytes.data(), static_cast<DWORD>(bytes.size()), &count,
                     nullptr) &&
           count == bytes.size();
}

bool AwaitBytes(TPipe pipe, int milliseconds) {
    for (;; --milliseconds) {
        DWORD count = 0;
        if (!PeekNamedPipe(Handle(pipe), nullptr, 0, nullptr, &count, nullptr) || count > 0)
            return true;
        if (milliseconds <= 0) return false;
        Sleep(1);
    }
}
