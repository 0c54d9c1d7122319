// What EveryWindowTest.cpp can't find out by itself. Most windows have no line in this table.
#pragma once

#include "support/app/Program.h"

// A box or dialog that rightly comes up while the window opens, is walked through or closes.
struct TExpectedBox {
    const char* Text;              // native; its translation is a part of the box's text or title
    const char* Button = "btn_OK"; // btn_Yes, btn_No, btn_Cancel
};

struct TSpecialWindow {
    const char* Window = "";
    const char* Entry = ""; // of the menu, where MainMenu.cpp doesn't name the window
    void (*Prepare)(ProgramTest&) = nullptr; // before the program starts
    std::vector<TExpectedBox> Boxes;
    const char* Words = ""; // that it shows and that are no texts of the program
};

TSpecialWindow SpecialOf(const QString& window);
