// Tells the window that the rows of the grid were outdated. The grid has read them again; the
// window should refresh what else it shows.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TRowsOutdatedMsg : TZNMessageOf<0x41a> {};
