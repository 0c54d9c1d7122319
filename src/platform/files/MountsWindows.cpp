#include "platform/files/Mounts.h"

QString MountListFile;

// How Windows treats shared folders is set for the whole PC: see shell/NetworkFileSettings.h.
TMount MountOf(const QString&) {
    return {};
}

// Nothing to list: sticks and network folders have drive letters.
QStringList UserMounts() {
    return {};
}
