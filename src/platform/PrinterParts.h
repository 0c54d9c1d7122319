// What Printers.cpp takes from the file of the one system.
#pragma once

#include "platform/Printers.h"

TPrinterChoice PaperSource(int number); // with its name, as far as Windows has one for it

std::vector<TPrinterChoice> SourcesOf(const QPrinter& printer);
// The last thing to be set before a job. A source that the printer lacks changes nothing.
void UseSource(QPrinter& printer, int number);
bool WasJobRefused(); // the last one, though Qt took it
