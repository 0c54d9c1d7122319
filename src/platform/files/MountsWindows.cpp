#include "platform/files/Mounts.h"

QString MountListFile;

// Reports no risk, since shell/NetworkFileSettings.h checks whether shared files are safe.
TMount MountOf(const QString&) {
    return {};
}

// Nothing to list: sticks and network folders have drive letters.
QStringList UserMounts() {
    return {};
}
