// Tells the window that the grid has read outdated rows again, so that it refreshes everything
// else.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TRowsOutdatedMsg : TZNMessageOf<0x41a> {};
