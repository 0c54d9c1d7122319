// A competition or archive that can't be opened until it is repaired.
#pragma once

#include "base/Abort.h"
#include "framework/controls/forms/Messages.h"

#include <QString>

// Thrown to stop opening damaged data. The user was already told which table is damaged and what to
// do.
struct EDamagedData : EAbort {};

// Sent to the main window after a repair: the competition can be opened now.
struct TWKRepairedMsg : TZNMessageOf<0x430> {};

// Remembers the damaged competition that the user tried to open last. Pass an empty folder if there
// is none.
void SetDamagedWKVerz(const QString& wkVerz);
// Returns the folder on which the command "Reparieren" works: that of the open competition, or else
// that of the damaged one. Empty if there is neither.
QString WKVerzToRepair();
