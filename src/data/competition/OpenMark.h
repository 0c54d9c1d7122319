// Shows by locked files in a competition's folder which programs have it open. A program whose
// windows are all closed has no tables open.
#pragma once

#include <QStringList>

// Marks the competition as open in this program, and removes the former mark. Pass an empty folder
// if none is open. The mark ends with the program, even after a crash. Doesn't throw if the folder
// isn't writable.
void MarkAsOpen(const QString& verz);

QStringList PCsWithOpenWK(const QString& verz); // names of the PCs

// Returns the PCs that have a copy of the folder open on their own disk, or had it open when the
// program was killed. A synchronisation service keeps such copies alike.
QStringList PCsWithOpenCopy(const QString& verz);
