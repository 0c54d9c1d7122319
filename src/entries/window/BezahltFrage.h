// The question when teams that are marked as paid owe another sum than before.
#pragma once

#include "entries/rules/Bezahlt.h"

class QWidget;

// Asks once for all of them whether the difference is paid too, and books it to their clubs when it
// isn't. Nothing without differences. Owner is the window that has changed them.
void FrageBezahlt(QWidget* owner, const TUnterschiede& unterschiede);
