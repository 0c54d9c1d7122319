// The question when teams that are marked as paid owe another sum than before.
#pragma once

#include "entries/rules/Zahlungen.h"

class QWidget;

// Asks once for all of them whether the difference is paid too. Until then, and with "No", it is
// open. Nothing without differences. Owner is the window that has changed them.
void FrageBezahlt(QWidget* owner, const TUnterschiede& unterschiede);
