#include "platform/system/AwakeScope.h"

#include <windows.h>

// Keeps the screen on too: with a dark screen, many laptops fall asleep all the same.
void TAwakeScope::SetStaysAwake(bool awake) {
    SetThreadExecutionState(awake ? ES_CONTINUOUS | ES_SYSTEM_REQUIRED | ES_DISPLAY_REQUIRED
                                  : ES_CONTINUOUS);
}
