// Distinguishes competitions with the same name by their folders. Such competitions are copies, or
// backups that were restored beside the original.
#pragma once

#include <QString>

// Returns a folder name for a further competition, made from its name `bez`. No folder in
// `datenVerz` has it yet.
QString UnusedFolderName(const QString& datenVerz, const QString& bez);

// Returns the name as titles and lists show it: "Pokal [Pokal_2]". Leaves out the folder if it is
// named after the competition, which at most one of them can be.
QString BezWithFolderName(const QString& bez, const QString& wkVerz);
