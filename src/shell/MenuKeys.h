// The main menu without a mouse. F10 goes into it and out again; the arrows go through the menus
// and their entries, Enter chooses, and Esc goes one step back.
#pragma once

#include "framework/controls/ZNToolBar.h"

class TZNMenuItem;

class TMenuKeys {
public:
    // Behind the menus of the bar come those of the title bar.
    TMenuKeys(TZNMenuBar& bar, std::initializer_list<TZNMenuItem*> title)
        : bar_(bar), title_(title) {}

    // To be asked before the key goes to its control. False: it is none of the menu's.
    bool HandleKey(const QKeyEvent& e);

private:
    std::vector<TZNMenuItem*> AvailableMenus() const; // that can be opened now
    void FocusMenu(TZNMenuItem* menu);
    void FocusNeighbourMenu(TZNMenuItem* from, int step, bool open);
    void Open(TZNMenuItem* menu);
    bool HandleMenuKey(TZNMenuItem* menu, int key);
    bool HandleEntryKey(TZNMenuItem* menu, QWidget* entry, int key);

    TZNMenuBar& bar_;
    const std::vector<TZNMenuItem*> title_;
};
