// Explores a window by mouse: opens drop-down menus, folds and unfolds panels, clicks toggles and
// tabs, and checks the window after each step. Chooses no command and types nothing.
#pragma once

#include "support/app/Looks.h"

// Saves a picture of each step if QV_PICTURES is set. The files' names begin with the prefix.
void WalkThrough(QWidget* window, TLooks& looks, const QString& picturePrefix);

// Clicks the close button, or closes the window directly if it has none.
void CloseByMouse(QWidget* window);
