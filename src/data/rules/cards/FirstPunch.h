// At a control the first punch of a leg's run counts, and not a second one on the way back.
//
// A runner who waits for the handover may try the card at a control. The start of the leg may only
// become known later. So all punches are stored, and the one that counts is chosen when they are
// read.
#pragma once

#include "framework/basics/WKZeit.h"

// Returns whether the punch at the time `zeit` counts, and not the one at the time `other`. Both
// are at the same control. `begin` is the start of the run, or Zeit::Keine.
constexpr bool IsFirstPunch(int zeit, int other, int begin) {
    const bool isOfRun = begin >= Zeit::Keine || zeit > begin;
    const bool isOtherOfRun = begin >= Zeit::Keine || other > begin;
    return isOfRun == isOtherOfRun ? zeit < other : isOfRun;
}
