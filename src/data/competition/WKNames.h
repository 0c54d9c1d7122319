// Competitions of one name are told apart by their folders: a backup that was restored beside the
// original, or a copy.
#pragma once

#include <QString>

// A name for the folder of a further competition, made of its own; none in the root has it yet.
QString FreeWKOrdner(const QString& datenVerz, const QString& bez);

// "Pokal [Pokal_2]".
QString BezMitOrdner(const QString& bez, const QString& wkVerz);
// The same only where the folder beside it is the one that the name would have given.
QString BezInTitle(const QString& bez, const QString& wkVerz);
