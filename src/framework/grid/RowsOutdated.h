// The grid tells its window that its rows weren't what is stored any more. It has read them again:
// so should be what else the window shows.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TRowsOutdatedMsg : TZNMessageOf<0x41a> {};
