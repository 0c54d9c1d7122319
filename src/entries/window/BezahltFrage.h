// The questions when teams owe another sum than before.
#pragma once

#include "entries/rules/Zahlungen.h"

class QWidget;

// Asks once for all of them whether the difference is paid too. Until then, and with "No", it is
// open. Nothing without teams. Owner is the window that has changed them.
void FrageBezahlt(QWidget* owner, const TStaffelSummen& teams);
// Their class asks for another fee now: whether they pay it too. No without teams.
bool FrageStartgelder(QWidget* owner, const TNeueStartgelder& teams);
