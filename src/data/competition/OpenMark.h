// While a competition is open, a file in its folder is locked. So other PCs see that the
// competition is in use, even if no table is open.
#pragma once

#include <QStringList>

// Marks the competition in the folder `verz` as open in this program. If `verz` is empty, no
// competition is marked. The mark ends with the program, even after a crash. Ignores errors.
void SetOpenMark(const QString& verz);

QStringList PCsOfOtherUsersOfWK(const QString& verz); // names of the PCs

// Deletes files of SetOpenMark() that a synchronisation service has copied from other PCs. Returns
// the names of these PCs, which may have a copy of the competition open.
QStringList DeleteOpenMarksAndListTheirPCs(const QString& verz);
