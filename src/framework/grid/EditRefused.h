// The grid tells its window that a record couldn't be changed. People have been told why.
#pragma once

#include "framework/controls/forms/Messages.h"
#include "framework/grid/GridView.h"

struct TEditRefusedMsg : TZNMessageOf<0x419> {
    explicit TEditRefusedMsg(TZNGridColumn& column) : Column(column) {}

    TZNGridColumn& Column; // in which they typed
};
