// What Printers.cpp takes from the file of the one system.
#pragma once

#include "platform/devices/Printers.h"

#include <QVariant>

TPrinterChoice PaperSource(int number); // with its name, as far as Windows has one for it

std::vector<TPrinterChoice> SourcesOf(const QPrinter& printer);
// The last thing to be set before a job. A source that the printer lacks changes nothing.
void UseSource(QPrinter& printer, int number);
// What UseSource has chosen, to be set for another job.
QVariant SourceInUse(const QPrinter& printer);
void SetSourceInUse(QPrinter& printer, const QVariant& source);
bool WasJobRefused(); // this thread's last one, though Qt took it

// While it lives this thread finds no print service, and so doesn't wait for one.
class TWithoutPrintService {
public:
    TWithoutPrintService();
    ~TWithoutPrintService();
};
