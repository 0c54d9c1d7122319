// The disks and network folders that this PC has mounted, and whether several PCs can share them.
#pragma once

#include <QStringList>

struct TMount {
    enum TRisk {
        None,       // a local disk, a correctly mounted share, or a system without mounts
        Leases,     // programs on the server itself may not see this PC's writes and locks
        LocalLocks, // other PCs don't see this PC's locks
    };

    QString Folder; // the mount point
    TRisk Risk = None;
};

// The folder needn't exist yet.
TMount MountOf(const QString& folder);

// Returns USB sticks and network folders that are mounted for users. Doesn't access them, since a
// folder that doesn't answer would block the caller.
QStringList UserMounts();

// The file with the system's list of mounts. Tests replace it.
extern QString MountListFile;
