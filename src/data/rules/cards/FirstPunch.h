// Chooses the punch that counts at a control: the first one after the start of the leg.
//
// A runner who waits for the handover may try his card at a control. Such a punch doesn't count.
// The start may become known only after the punches, so all punches are stored.
#pragma once

#include "framework/basics/WKZeit.h"

// Returns whether the punch at the time `zeit` counts, and not the one at the time `other`. Both
// are at the same control. `begin` is the start of the run, or Zeit::Keine.
constexpr bool IsFirstPunch(int zeit, int other, int begin) {
    const bool isOfRun = begin >= Zeit::Keine || zeit > begin;
    const bool isOtherOfRun = begin >= Zeit::Keine || other > begin;
    return isOfRun == isOtherOfRun ? zeit < other : isOfRun;
}
