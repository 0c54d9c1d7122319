// Tells the window that the grid has read outdated rows again. The window should refresh everything
// else that it shows.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TRowsOutdatedMsg : TZNMessageOf<0x41a> {};
