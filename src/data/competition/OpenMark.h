// Locked files in a competition's folder show which programs have it open. Open tables don't show
// that, since a program has none while it shows only its main window.
#pragma once

#include <QStringList>

// Marks the competition in the folder `verz` as open in this program. If `verz` is empty, no
// competition is marked. The mark ends with the program, even after a crash. Ignores errors.
void SetOpenMark(const QString& verz);

QStringList PCsOfOtherWKUsers(const QString& verz); // names of the PCs

// Returns the PCs that have a synchronised copy of the folder open on their own disk, or had it
// open when the program was killed.
QStringList DeleteCopyMarksAndListPCs(const QString& verz);
