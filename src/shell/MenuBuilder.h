// Creates the controls of a menu from its table.
#pragma once

#include "shell/MainMenu.h"

#include <functional>

// Creates the sub-menu of `item`. Calls `added` for each entry with its control, which is a
// TZNMenuItem, or a TZNCheckbox for a web portal. It is not called for headings.
void BuildSubMenu(TZNMenuItem* item, const TMenu& menu,
                  const std::function<void(const TMenuEntry& entry, QWidget* control)>& added);
