// The user has chosen a window in the menu that is open already. Lists show how things stand now.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TChosenAgainMsg : TZNMessageOf<0x41b> {};
