// Keyboard control of the main menu. F10 moves the focus to the menu and back, Enter selects an
// entry, and Esc goes back one level.
#pragma once

#include "framework/controls/ZNToolBar.h"

class TZNMenuItem;

class TMenuKeys {
public:
    // `title` are the menus of the title bar. The arrow keys reach them after the menus of `bar`.
    TMenuKeys(TZNMenuBar& bar, std::initializer_list<TZNMenuItem*> title)
        : bar_(bar), title_(title) {}

    // Call this before a control gets a key. Returns false if the key isn't for the menu.
    bool HandleKey(const QKeyEvent& e);

private:
    std::vector<TZNMenuItem*> AvailableMenus() const; // visible and enabled menus
    void FocusMenu(TZNMenuItem* menu);
    void FocusNeighbourMenu(TZNMenuItem* from, int step, bool opensMenu);
    void Open(TZNMenuItem* menu);
    bool HandleMenuKey(TZNMenuItem* menu, int key);
    bool HandleEntryKey(TZNMenuItem* menu, QWidget* entry, int key);

    TZNMenuBar& bar_;
    const std::vector<TZNMenuItem*> title_;
};
