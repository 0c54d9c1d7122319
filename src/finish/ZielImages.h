// Button images of the timing and transfer windows.
#pragma once

#include "framework/controls/AddControls.h"

// Numbers of the images in imlWorkZiel.
enum class TZielImage {
    First = 20,
    Last,
    ShiftUp,
    ShiftDown,
    SwapUp,
    SwapDown,
    Cancel,
    Duplicate,
    Delete,
    Refresh,
    Connect,
    Disconnect,
    Send,
    Close,
};

inline TControlImage ZielImage(TZielImage image) {
    return {ImageModul().imlWorkZiel, static_cast<int>(image)};
}
