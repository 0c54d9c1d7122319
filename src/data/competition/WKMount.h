// Competitions and archives are used only in folders where the PCs see each other's locks.
#pragma once

#include <QString>

// Returns whether PCs don't see each other's locks in this folder. Open no table there, not even
// for reading: that could undo what another PC is writing.
bool HasLocalLocksOnly(const QString& verz);

// Call this before using a folder. If the folder is unsafe, explains how to mount it and throws
// EAbort. If it is unsafe only while a program on the server itself uses it too, shows a warning
// once per program run.
void CheckMount(const QString& verz);
