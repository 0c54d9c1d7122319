// The test program started once more, and two pipes to it: what TSecondProcess takes from the file of
// the one system.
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

TPeer StartPeer(); // raises when that fails
void KillPeer(const TPeer& peer);
void AwaitEnd(const TPeer& peer); // closes the pipes, which ends it

std::optional<TPeerPipes> PipesOfThisPeer(); // none in the first process

bool ReadByte(TPipe pipe, char& byte); // false when the other side has gone
bool WriteBytes(TPipe pipe, const std::string& bytes);
bool AwaitBytes(TPipe pipe, int milliseconds); // true also when the other side has gone
