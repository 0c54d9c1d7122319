// Starts the test program again, with two pipes to it. The system-specific part of TSecondProcess.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

using TPipe = std::intptr_t;

struct TPeerPipes {
    TPipe Commands, Replies;
};
struct TPeer : TPeerPipes {
    std::intptr_t Process;
};

TPeer StartPeer(); // throws on failure
void KillPeer(const TPeer& peer);
void AwaitEnd(const TPeer& peer); // closes the pipes, so that the peer ends

std::optional<TPeerPipes> PipesOfThisPeer(); // std::nullopt in the first process

bool ReadByte(TPipe pipe, char& byte); // false if the other side has ended
bool WriteBytes(TPipe pipe, const std::string& bytes);
bool AwaitBytes(TPipe pipe, int milliseconds); // true also if the other side has ended
