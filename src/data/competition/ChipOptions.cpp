#include "data/competition/ChipOptions.h"

#include <algorithm>

static bool IsZielCodeOfTyp(const TChipOptions& options, int code, int zielpostenTyp) {
    return options.PunchZielzeit && options.ZielpostenTyp == zielpostenTyp &&
           std::ranges::count(options.DazeZielCodeNr, code) > 0;
}

bool TChipOptions::IsDazeZielCode(int code) const {
    return IsZielCodeOfTyp(*this, code, 0);
}

bool TChipOptions::IsDazeZielCode1(int code) const {
    return IsZielCodeOfTyp(*this, code, 1);
}

bool TChipOptions::IsDazeZielPosten(int code, TChipSystem chipSystem) const {
    constexpr int finish = 248; // of every Daze finish station
    return chipSystem == TChipSystem::Daze &&
           (code == finish || IsDazeZielCode(code) || IsDazeZielCode1(code));
}

bool TChipOptions::HasDazeZielCode() const {
    return PunchZielzeit && DazeZielCodeNr[0] > 0;
}
