// Shows which programs have a competition open, by a locked file in its folder. The tables alone
// don't show it: a program whose windows are all closed has no tables open.
#pragma once

#include <QStringList>

// Marks the competition as open in this program, and removes the mark of the former one. Pass an
// empty folder if none is open. The mark ends with the program, even after a crash. If the folder
// isn't writable, no mark is created and nothing is thrown.
void MarkAsOpen(const QString& verz);

QStringList PCsWithOpenWK(const QString& verz); // names of the PCs

// Returns the PCs that have a copy of the folder open on their own disk, or had it open when the
// program was killed. A synchronisation service keeps such copies alike. Each PC is named once.
QStringList PCsWithOpenCopy(const QString& verz);
