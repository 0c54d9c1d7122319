// The commands of report windows that give pages: printer and PDF, for reports and for labels, and
// the files that are e-mailed. Each asks, stores the choices, writes, and only then sets its flag
// in the window.
#pragma once

void InstallPrintOutputs(); // at program start
