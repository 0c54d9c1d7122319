// Competitions and archives are used only in folders where PCs see each other's locks.
#pragma once

#include <QString>

// Returns whether PCs don't see each other's locks in this folder. Don't even read a table there:
// this could undo another PC's changes.
bool HasLocalLocksOnly(const QString& verz);

// Call this before using a folder. If PCs don't see each other's locks there, explains how to mount
// it and throws EAbort. Shows a warning once if programs on the server may miss the locks.
void CheckMount(const QString& verz);
