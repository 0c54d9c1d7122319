// The functions that differ between PrintersPosix.cpp and PrintersWindows.cpp.
#pragma once

#include "platform/devices/Printers.h"

#include <QVariant>

class QPageSize;

int SystemPaperNumber(const QPageSize& paper); // a Windows number; 0 if the paper has none

TPrinterChoice PaperSource(int number); // has the standard name, or "Fach" and a number

std::vector<TPrinterChoice> PaperSourcesOf(const QPrinter& printer);
// Call it after all other settings of a job. If the printer lacks the source, it chooses another.
void SelectPaperSource(QPrinter& printer, int number);
// Returns the selected source, to set it for another job.
QVariant PaperSourceState(const QPrinter& printer);
void SetPaperSourceState(QPrinter& printer, const QVariant& source);
bool WasJobRefused(); // this thread's last job; Qt doesn't report the refusal

// While the object exists, this thread doesn't wait for the print service.
class TWithoutPrintService {
public:
    TWithoutPrintService();
    ~TWithoutPrintService();
};
