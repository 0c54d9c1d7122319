// Makes the controls of a menu from its table.
#pragma once

#include "shell/MainMenu.h"

#include <functional>

// Makes the sub-menu that the item opens. Called for each entry with its control: a TZNMenuItem, or
// a TZNCheckbox for a web portal. Headings aren't entries.
void BuildSubMenu(TZNMenuItem* item, const TMenu& menu,
                  const std::function<void(const TMenuEntry& entry, QWidget* control)>& added);
