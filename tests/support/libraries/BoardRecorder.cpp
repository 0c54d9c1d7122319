// A display-board library that records its calls, one on each line. ShowList is missing, and
// ListPgUp throws.
#include <stdexcept>
#include <string>
#include <utility>

static std::string calls;
static void (*duringCall)() = nullptr;

template <class... Texts>
static void Note(std::string line, const Texts&... texts) {
    ((line += '|', line += texts), ...);
    calls += line + '\n';
    if (const auto run = std::exchange(duringCall, nullptr)) run();
}

using Text = const char*;
using Byte = unsigned char;

extern "C" {

// Returns the calls since TakeCalls() was last called. A real library doesn't have this function.
Text TakeCalls() {
    static std::string taken;
    taken = std::exchange(calls, {});
    return taken.c_str();
}
// Runs a function of the test during the next call of the library.
void DuringNextCall(void (*run)()) {
    duringCall = run;
}

// clang-format off
void InitDevice() { Note(__func__); }
void CloseDevice() { Note(__func__); }
void DrawDisplay(Byte mode) { Note(__func__, std::to_string(mode)); }
void ClearDisplay(Byte mode) { Note(__func__, std::to_string(mode)); }
void ShowDescription(Text kat, Text leg, Text point, Byte kind) { Note(__func__, kat, leg, point, std::to_string(kind)); }
void StartRunnerTime(Text, Text, Byte format) { Note(__func__, std::to_string(format)); }
void StartClockTime(Text) { Note(__func__); }
void ClearClock() { Note(__func__); }
void ShowFinishedNumber(Text kat, Text leg, Text count) { Note(__func__, kat, leg, count); }
void ShowLeadingRunner(Text pl, Text nr, Text time, Text gap, Text name, Text team, Text nat) { Note(__func__, pl, nr, time, gap, name, team, nat); }
void ShowRunnerPrewarning(Text nr, Text leg, Text time, Text name, Text team) { Note(__func__, nr, leg, time, name, team); }
void ShowCurrentList(Text file, Byte mode) { Note(__func__, file, std::to_string(mode)); }
void ListPgUp() { throw std::runtime_error("no list"); }
// clang-format on
}
