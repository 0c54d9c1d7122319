// The disks and other computers' folders that this PC has mounted, and whether several PCs can work
// in them.
#pragma once

#include <QStringList>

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

// Sticks and other computers' folders, where the system mounts them for people. None of them is
// asked for anything: one that doesn't answer would hold up the caller.
QStringList MountsForPeople();

// The system's list of mounts; tests name one of their own.
extern QString MountListFile;
