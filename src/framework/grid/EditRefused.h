// Tells the window that the grid refuses what the user types: another PC has changed or locked the
// record, or typing is on hold (GridTypingHold.h).
#pragma once

#include "framework/controls/forms/Messages.h"
#include "framework/grid/GridView.h"

struct TEditRefusedMsg : TZNMessageOf<0x419> {
    explicit TEditRefusedMsg(TZNGridColumn* column) : Column(column) {}

    TZNGridColumn* const Column; // where the user types; nullptr: the hold has ended
};
