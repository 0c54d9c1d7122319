#include "platform/files/OpenFiles.h"

bool AreFileHandlesScarce() {
    return false; // only memory limits their number
}
