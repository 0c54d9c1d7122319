// What Printers.cpp needs from PrintersPosix.cpp or PrintersWindows.cpp.
#pragma once

#include "platform/devices/Printers.h"

#include <QVariant>

TPrinterChoice PaperSource(int number); // with its name, if Windows has one for this number

std::vector<TPrinterChoice> PaperSourcesOf(const QPrinter& printer);
// Call it after all other settings of a job. If the printer lacks the source, its own choice
// applies.
void SelectPaperSource(QPrinter& printer, int number);
// Returns the selected source, to be set for another job.
QVariant SelectedPaperSource(const QPrinter& printer);
void SetSelectedPaperSource(QPrinter& printer, const QVariant& source);
bool WasJobRefused(); // the last job of this thread, even if Qt has accepted it

// While the object exists, this thread finds no print service, and so doesn't wait for one.
class TWithoutPrintService {
public:
    TWithoutPrintService();
    ~TWithoutPrintService();
};
