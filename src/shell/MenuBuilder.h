#pragma once

#include "shell/MainMenu.h"

#include <functional>

// Creates the sub-menu of `item`. Calls `added` for each entry, except headings, with its control:
// a TZNMenuItem, or a TZNCheckbox for a web portal.
void BuildSubMenu(TZNMenuItem* item, const TMenu& menu,
                  const std::function<void(const TMenuEntry& entry, QWidget* control)>& added);
