// Locked files in a competition's folder show which programs have it open. Open tables don't show
// that, since a program has none while it shows only its main window.
#pragma once

#include <QStringList>

// Marks the competition in the folder `verz` as open in this program. If `verz` is empty, no
// competition is marked. The mark ends with the program, even after a crash. Ignores errors.
void SetOpenMark(const QString& verz);

QStringList PCsOfOtherUsersOfWK(const QString& verz); // names of the PCs

// Deletes mark files that a synchronisation service has copied from other PCs, and returns these
// PCs. They have a copy of the folder open, or the program was killed there.
QStringList DeleteCopiedOpenMarksAndListPCs(const QString& verz);
