#include "platform/files/Mounts.h"

QString MountListFile;

// On Windows, reports no risk: shell/NetworkFileSettings.h checks how this PC treats all shared
// folders.
TMount MountOf(const QString&) {
    return {};
}

// Nothing to list: sticks and network folders have drive letters.
QStringList UserMounts() {
    return {};
}
