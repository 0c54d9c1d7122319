#include "platform/files/OpenFiles.h"

bool AreFilesScarce() {
    return false; // only memory limits their number
}
