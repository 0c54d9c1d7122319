// Goes through a window by mouse, as somebody does who sees it for the first time: opens every
// drop-down menu, folds and unfolds every panel, shows what the toggles of its bars show, turns to
// every tab, and looks at the window after each step. It gives no command and types nothing.
#pragma once

#include "support/app/Looks.h"

// With QV_PICTURES a picture of each step is saved, named after the prefix.
void WalkThrough(QWidget* window, TLooks& looks, const QString& picturePrefix);

// By its close button, or as the system's frame would.
void CloseByMouse(QWidget* window);
