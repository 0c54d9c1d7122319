#include "platform/PrinterParts.h"

#include <QLibrary>

// Printers choose their source by themselves.
std::vector<TPaperSource> SourcesOf(const QPrinter&) {
    return {};
}

void UseSource(QPrinter&, int) {}

// Qt hands the job to CUPS and drops the answer, but the library still has it for this thread.
bool WasJobRefused() {
    constexpr int LibraryVersion = 2, FirstIppError = 0x400;
    using TLastError = int (*)();
    static const auto lastError =
        reinterpret_cast<TLastError>(QLibrary::resolve("cups", LibraryVersion, "cupsLastError"));
    return lastError && lastError() >= FirstIppError;
}
