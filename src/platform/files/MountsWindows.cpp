#include "platform/files/Mounts.h"

QString MountListFile;

// On Windows, the risk depends on the PC's settings, which shell/NetworkFileSettings.h checks.
TMount MountOf(const QString&) {
    return {};
}

// Nothing to list: sticks and network folders have drive letters.
QStringList UserMounts() {
    return {};
}
