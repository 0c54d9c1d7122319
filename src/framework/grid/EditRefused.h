// The grid tells its window that what people type reaches no record: it couldn't be changed, and
// they have been told why, or they have typed on without a look (TTypingHold).
#pragma once

#include "framework/controls/forms/Messages.h"
#include "framework/grid/GridView.h"

struct TEditRefusedMsg : TZNMessageOf<0x419> {
    explicit TEditRefusedMsg(TZNGridColumn& column, bool isHeld = false)
        : Column(column), IsHeld(isHeld) {}

    TZNGridColumn& Column; // in which they typed
    const bool IsHeld;
};
