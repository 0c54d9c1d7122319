#include "platform/files/Mounts.h"

QString MountListFile;

// How Windows treats shared folders is set for the whole PC: see shell/NetworkFileSettings.h.
TMount MountOf(const QString&) {
    return {};
}

// Network folders and sticks have drive letters on Windows.
QStringList MountsForPeople() {
    return {};
}
