// The settings by which a competition evaluates read cards. Each evaluation gets its own copy.
#pragma once

#include "data/competition/ChipSystem.h"
#include "framework/basics/WKZeit.h"

#include <array>

// The value of TChipOptions::WKDauerSI if the competition lasts longer than a day.
constexpr int WKDauerUeber24h = 24;

struct TChipOptions {
    bool IsNoCodeChecking = false; // isn't stored
    int WKDauerSI = 0;
    bool PunchStartzeit = false;             // the start time comes from a start punch
    bool PunchZielzeit = true;               // the finish time comes from a finish punch
    int ZielpostenTyp = 0;                   // 1: a radio control, whose punches are in SpPunch
    TWKZeitFormat WKCalcZeitFormat = SSMMSS; // also the precision of calculated times
    bool StPAlleKat = true;
    bool ChipOptionsOK = false;                    // the user has confirmed the chip settings
    std::array<int, 3> DazeZielCodeNr{-1, -1, -1}; // codes of Daze finish stations; -1 is none

    bool IsDazeZielCode(int code) const;  // of a finish station whose punches are read from cards
    bool IsDazeZielCode1(int code) const; // of a finish station that sends its punches by radio
    // Returns whether any finish station has this code. Always false with SportIdent.
    bool IsDazeZielPosten(int code, TChipSystem chipSystem) const;
    bool HasDazeZielCode() const;

    bool operator==(const TChipOptions&) const = default;
};
