// The grid sends this message after it has reloaded outdated rows. The window then refreshes
// everything else.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TRowsOutdatedMsg : TZNMessageOf<0x41a> {};
