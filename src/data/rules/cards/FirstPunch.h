// At a control the first punch of a leg's run counts, and not a second one on the way back.
//
// Who waits for his handover may try his chip there. As long as nobody knows when he started, any
// of his punches may be the first one of his run: all are stored, and whoever reads them chooses
// anew.
#pragma once

#include "framework/basics/WKZeit.h"

// Of two punches at one control, does this one go before the other? Zeit::Keine is an unknown
// begin.
constexpr bool IsFirstPunch(int zeit, int other, int begin) {
    const bool isOfRun = begin >= Zeit::Keine || zeit > begin;
    const bool isOtherOfRun = begin >= Zeit::Keine || other > begin;
    return isOfRun == isOtherOfRun ? zeit < other : isOfRun;
}
