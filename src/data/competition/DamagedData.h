// A competition or archive that can't be opened until it is repaired.
#pragma once

#include "base/Abort.h"
#include "framework/controls/forms/Messages.h"

#include <QString>

// Thrown to stop opening damaged data, after the user was told which table is damaged.
struct EDamagedData : EAbort {};

// Tells the main window after a repair that the competition can be opened.
struct TWKRepairedMsg : TZNMessageOf<0x430> {};

// `wkVerz` is the damaged competition that the user tried to open last, or empty.
void SetDamagedWKVerz(const QString& wkVerz);
// Returns the folder for the command "Reparieren": the open competition's, else the damaged one's,
// or empty.
QString OpenOrDamagedWKVerz();
