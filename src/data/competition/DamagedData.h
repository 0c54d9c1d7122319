// A competition or archive that can't be opened until it is repaired.
#pragma once

#include "base/Abort.h"
#include "framework/controls/forms/Messages.h"

#include <QString>

// Ends the opening; the user has been told which table it is and what to do.
struct EDamagedData : EAbort {};

// Sent to the main window: the damaged competition can be opened now.
struct TWKRepairedMsg : TZNMessageOf<0x430> {};

// The competition that was chosen or to be opened last and is damaged; empty when there is none.
void SetDamagedWKVerz(const QString& wkVerz);
// What "Reparieren" works on: the folder of the open competition, else that of the damaged one,
// else empty.
QString WKVerzToRepair();
