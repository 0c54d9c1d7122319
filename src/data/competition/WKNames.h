// Competitions of one name are told apart by their folders: a backup that was restored beside the
// original, or a copy.
#pragma once

#include <QString>

// A name for the folder of a further competition, made of its own; none in the root has it yet.
QString UnusedFolderName(const QString& datenVerz, const QString& bez);

// As title and lists show it: "Pokal [Pokal_2]". Without the folder where the name gives it anyway,
// as at most one of them has that.
QString BezWithFolderName(const QString& bez, const QString& wkVerz);
