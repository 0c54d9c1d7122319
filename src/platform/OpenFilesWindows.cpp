#include "platform/OpenFiles.h"

bool AreFilesScarce() {
    return false; // only memory limits them
}
