#include "platform/PrinterParts.h"

#include <QPrinter>

static const struct {
    QPrinter::PaperSource Source;
    int Number;
    const char* Name;
} SourceNames[] = {
    {QPrinter::OnlyOne, 1, "1"},          {QPrinter::Lower, 2, "2"},
    {QPrinter::Middle, 3, "3"},           {QPrinter::Manual, 4, "Manual"},
    {QPrinter::Envelope, 5, "Envelope"},  {QPrinter::EnvelopeManual, 6, "Envelope manual"},
    {QPrinter::Auto, 7, "Auto"},          {QPrinter::Tractor, 8, "Tractor"},
    {QPrinter::SmallFormat, 9, "Small"},  {QPrinter::LargeFormat, 10, "Large"},
    {QPrinter::LargeCapacity, 11, "Max"}, {QPrinter::Cassette, 14, "Cassette"},
    {QPrinter::FormSource, 15, "Form"},
};

std::vector<TPaperSource> SourcesOf(const QPrinter& printer) {
    const QList<QPrinter::PaperSource> offered = printer.supportedPaperSources();
    std::vector<TPaperSource> sources;
    for (const auto& source : SourceNames) {
        if (offered.contains(source.Source)) sources.push_back({source.Number, source.Name});
    }
    return sources;
}

void UseSource(QPrinter& printer, int number) {
    for (const auto& source : SourceNames) {
        if (source.Number == number) printer.setPaperSource(source.Source);
    }
}

bool WasJobRefused() {
    return false; // Qt tells it
}
