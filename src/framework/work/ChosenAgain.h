// Sent to an open window when the user chooses it in the menu again. Lists then show the current
// state.
#pragma once

#include "framework/controls/forms/Messages.h"

struct TChosenAgainMsg : TZNMessageOf<0x41b> {};
