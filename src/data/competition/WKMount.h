// Competitions and archives are used only in folders where the PCs see each other's locks.
#pragma once

#include <QString>

// No table there may be opened, not even for a look: that could undo what another PC is writing.
bool HasLocalLocksOnly(const QString& verz);

// Before a folder is used. Says how to mount a refused one, and aborts. Of a share that is unsafe
// only beside a program on the server itself it warns, once while the program runs.
void CheckMount(const QString& verz);
