// Explores a window by mouse like a first-time user: opens each drop-down menu, folds and unfolds
// each panel, clicks each toggle and tab, and checks the window after each step. Chooses no command
// and types nothing.
#pragma once

#include "support/app/Looks.h"

// Saves a picture of each step if QV_PICTURES is set. The files' names begin with the prefix.
void WalkThrough(QWidget* window, TLooks& looks, const QString& picturePrefix);

// Clicks the window's close button. Without one, closes the window as the system's frame would.
void CloseByMouse(QWidget* window);
