/*
 * Translates between Qt's paper sources and the numbers that the rest of the program uses.
 * SourcesOf turns what the driver offers into numbered choices, which PaperSource names, and
 * UseSource goes the other way. Both use one table, so a source without an entry is neither listed
 * nor set.
 */
#include "platform/PrinterParts.h"

#include <QPrinter>

static const struct {
    QPrinter::PaperSource Source;
    int Number;
} SourceNumbers[] = {
    {QPrinter::OnlyOne, 1},      {QPrinter::Lower, 2},          {QPrinter::Middle, 3},
    {QPrinter::Manual, 4},       {QPrinter::Envelope, 5},       {QPrinter::EnvelopeManual, 6},
    {QPrinter::Auto, 7},         {QPrinter::Tractor, 8},        {QPrinter::SmallFormat, 9},
    {QPrinter::LargeFormat, 10}, {QPrinter::LargeCapacity, 11}, {QPrinter::Cassette, 14},
    {QPrinter::FormSource, 15},
};

std::vector<TPrinterChoice> SourcesOf(const QPrinter& printer) {
    const QList<QPrinter::PaperSource> offered = printer.supportedPaperSources();
    std::vector<TPrinterChoice> sources;
    for (const auto& source : SourceNumbers) {
        if (offered.contains(source.Source)) sources.push_back(PaperSource(source.Number));
    }
    return sources;
}

// A number without an entry, such as -1, leaves the source as it is.
void UseSource(QPrinter& printer, int number) {
    for (const auto& source : SourceNumbers) {
        if (source.Number == number) printer.setPaperSource(source.Source);
    }
}

bool WasJobRefused() {
    return false; // Qt tells it
}
