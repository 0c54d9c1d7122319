// Distinguishes competitions with the same name, such as copies, by their folders.
#pragma once

#include <QString>

// Returns an unused folder name in `datenVerz` for a competition with the name `bez`.
QString UnusedFolderName(const QString& datenVerz, const QString& bez);

// Returns the name for titles and lists: "Pokal [Pokal_2]". Leaves out the folder if it is named
// after the competition.
QString BezWithUnusualFolder(const QString& bez, const QString& wkVerz);
