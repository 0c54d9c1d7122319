// The grid tells its window that what people type reaches no record: it couldn't be changed, and
// they have been told why, or they have typed on without a look (GridTypingHold.h).
#pragma once

#include "framework/controls/forms/Messages.h"
#include "framework/grid/GridView.h"

struct TEditRefusedMsg : TZNMessageOf<0x419> {
    explicit TEditRefusedMsg(TZNGridColumn* column) : Column(column) {}

    TZNGridColumn* const Column; // in which they typed; null: they go on
};
