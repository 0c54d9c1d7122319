#include "platform/devices/PrinterParts.h"

#include <QPageSize>
#include <QPrinter>

#include <map>
#include <windows.h>
#include <winspool.h>

int SystemPaperNumber(const QPageSize& paper) {
    return paper.windowsId();
}

// Returns the printer's paper sources with the driver's names. Sources with numbers from 256 on
// exist only in this driver.
std::vector<TPrinterChoice> PaperSourcesOf(const QPrinter& printer) {
    constexpr int NameSize = 24; // letters; a name of this length has no terminating zero
    const std::wstring printerName = printer.printerName().toStdWString();
    const auto ask = [&](WORD question, void* answers) {
        return DeviceCapabilitiesW(printerName.c_str(), nullptr, question,
                                   static_cast<wchar_t*>(answers), nullptr);
    };
    const int count = ask(DC_BINS, nullptr);
    if (count < 2 || ask(DC_BINNAMES, nullptr) != count) return {};
    std::vector<WORD> numbers(count);
    std::vector<wchar_t> names(count * NameSize);
    if (ask(DC_BINS, numbers.data()) != count || ask(DC_BINNAMES, names.data()) != count) return {};

    std::vector<TPrinterChoice> sources;
    for (int i = 0; i < count; ++i) {
        const wchar_t* const name = &names[i * NameSize];
        sources.push_back(
            {numbers[i], QString::fromWCharArray(name, qsizetype(wcsnlen(name, NameSize)))});
    }
    return sources;
}

// Qt and Windows have different numbers for the standard paper sources.
static int QtPaperSourceOf(int number) {
    static const std::map<int, QPrinter::PaperSource> sources{
        {DMBIN_UPPER, QPrinter::Upper},
        {DMBIN_LOWER, QPrinter::Lower},
        {DMBIN_MIDDLE, QPrinter::Middle},
        {DMBIN_MANUAL, QPrinter::Manual},
        {DMBIN_ENVELOPE, QPrinter::Envelope},
        {DMBIN_ENVMANUAL, QPrinter::EnvelopeManual},
        {DMBIN_AUTO, QPrinter::Auto},
        {DMBIN_TRACTOR, QPrinter::Tractor},
        {DMBIN_SMALLFMT, QPrinter::SmallFormat},
        {DMBIN_LARGEFMT, QPrinter::LargeFormat},
        {DMBIN_LARGECAPACITY, QPrinter::LargeCapacity},
        {DMBIN_CASSETTE, QPrinter::Cassette},
        {DMBIN_FORMSOURCE, QPrinter::FormSource},
    };
    const auto known = sources.find(number);
    return known != sources.end() ? known->second : number;
}

void SelectPaperSource(QPrinter& printer, int number) {
    // The default paper source of each printer, read before its first job.
    static std::map<QString, QPrinter::PaperSource> usual;
    const auto own = usual.try_emplace(printer.printerName(), printer.paperSource()).first->second;
    const auto wanted = QPrinter::PaperSource(QtPaperSourceOf(number));
    const bool isOffered = number >= 0 && printer.supportedPaperSources().contains(wanted);
    printer.setPaperSource(isOffered ? wanted : own);
}

QVariant PaperSourceState(const QPrinter& printer) {
    return int(printer.paperSource());
}

void SetPaperSourceState(QPrinter& printer, const QVariant& source) {
    printer.setPaperSource(QPrinter::PaperSource(source.toInt()));
}

bool WasJobRefused() {
    return false; // Qt reports refused jobs
}

// Nothing to do: Windows finds the default printer without a print service.
TWithoutPrintService::TWithoutPrintService() = default;
TWithoutPrintService::~TWithoutPrintService() = default;
