// Whether several PCs can work in a folder, by the way in which this PC has mounted it.
#pragma once

#include <QString>

struct TMount {
    enum TRisk {
        None,       // a local disk, a share that is mounted well, or a system without mounts
        Leases,     // this PC may keep writes and locks from a program on the server itself
        LocalLocks, // no other PC sees this one's locks
    };

    QString Folder; // where it is mounted
    TRisk Risk = None;
};

// The folder needn't exist yet.
TMount MountOf(const QString& folder);

// The system's list of mounts; tests name one of their own.
extern QString MountListFile;
