// Competitions and archives are used only in folders where PCs see each other's locks.
#pragma once

#include <QString>

// Returns whether PCs don't see each other's locks in this folder. Don't even read a table there:
// that could undo what another PC is writing.
bool HasLocalLocksOnly(const QString& verz);

// Call this before using a folder. If PCs don't see each other's locks there, explains how to mount
// it and throws EAbort. If only programs on the server don't see them, shows a warning once.
void CheckMount(const QString& verz);
