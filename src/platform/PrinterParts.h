// What Printers.cpp takes from the file of the one system.
#pragma once

#include "platform/Printers.h"

std::vector<TPaperSource> SourcesOf(const QPrinter& printer);
void UseSource(QPrinter& printer, int number); // one that it lacks changes nothing
bool WasJobRefused();                          // the last one, though Qt took it
