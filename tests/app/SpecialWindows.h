// Special treatment of windows in EveryWindowTest.cpp. Most windows need none.
#pragma once

#include "support/app/Program.h"

// A box or dialog that is expected while the window opens, is explored or closes.
struct TExpectedBox {
    const char* Text;              // German; its translation is in the box's text or title
    const char* Button = "btn_OK"; // btn_Yes, btn_No, btn_Cancel
};

struct TSpecialWindow {
    const char* Window = "";
    const char* Entry = "";                  // menu entry, if MainMenu.cpp doesn't name the window
    void (*Prepare)(ProgramTest&) = nullptr; // before the program starts
    std::vector<TExpectedBox> Boxes;
    const char* Words = ""; // visible words that the program's texts lack
};

TSpecialWindow SpecialOf(const QString& window);
