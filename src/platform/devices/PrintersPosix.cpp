// Qt supports the printers of CUPS, but not their paper sources. These are read with the CUPS
// library that Qt has loaded.
#include "platform/devices/PrinterParts.h"

#include <QLibrary>
#include <QPageSize>
#include <QPrintEngine>
#include <QPrinter>
#include <QRegularExpression>

#include <map>

namespace {

template <class Function>
Function* ResolveCups(const char* name) {
    constexpr int LibraryVersion = 2;
    return reinterpret_cast<Function*>(QLibrary::resolve("cups", LibraryVersion, name));
}

// Returns the standard keywords of the paper sources. printerName is "name" or "name/instance".
QStringList ReadPaperSourceKeywords(const QString& printerName) {
    struct TDest;
    struct TInfo;
    struct TValues;
    static const auto getDest =
        ResolveCups<TDest*(void*, const char*, const char*)>("cupsGetNamedDest");
    static const auto freeDests = ResolveCups<void(int, TDest*)>("cupsFreeDests");
    static const auto copyInfo = ResolveCups<TInfo*(void*, TDest*)>("cupsCopyDestInfo");
    static const auto freeInfo = ResolveCups<void(TInfo*)>("cupsFreeDestInfo");
    static const auto findSupported =
        ResolveCups<TValues*(void*, TDest*, TInfo*, const char*)>("cupsFindDestSupported");
    static const auto getCount = ResolveCups<int(TValues*)>("ippGetCount");
    static const auto getString =
        ResolveCups<const char*(TValues*, int, const char**)>("ippGetString");
    if (!getDest || !freeDests || !copyInfo || !freeInfo || !findSupported || !getCount ||
        !getString) {
        return {};
    }

    const QByteArray name = printerName.section('/', 0, 0).toUtf8();
    const QByteArray instance = printerName.section('/', 1).toUtf8();
    TDest* const dest = getDest(nullptr, name, instance.isEmpty() ? nullptr : instance.data());
    if (!dest) return {};
    QStringList names;
    if (TInfo* const info = copyInfo(nullptr, dest)) {
        TValues* const values = findSupported(nullptr, dest, info, "media-source");
        for (int i = 0; values && i < getCount(values); ++i) names += getString(values, i, nullptr);
        freeInfo(info);
    }
    freeDests(1, dest);
    // Keeps only plain words: names become part of a job's options, where other characters have a
    // meaning.
    return names.filter(QRegularExpression("^[\\w.-]+$"));
}

TPrinterChoice PaperSourceOf(const QString& keyword) {
    static const std::map<QString, int> numbers{
        {"top", 1},  {"bottom", 2},          {"middle", 3}, {"manual", 4},         {"envelope", 5},
        {"auto", 7}, {"large-capacity", 11}, {"main", 14},  {"by-pass-tray", 256},
    };
    constexpr int FirstTray = 256, FirstOther = 1000;
    if (const auto known = numbers.find(keyword); known != numbers.end())
        return PaperSource(known->second);
    if (const int tray = keyword.startsWith("tray-") ? keyword.mid(5).toInt() : 0; tray > 0)
        return PaperSource(FirstTray + tray);
    return {FirstOther + qChecksum(keyword.toLatin1()), keyword};
}

constexpr int Automatic = 7;

// The property of Qt's print engine for job options that have no function in Qt: a list of names
// and values.
constexpr auto JobOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);

// The keywords of known paper sources, by printer and number.
std::map<QString, std::map<int, QString>> knownSources;

} // namespace

// In Qt, all papers without a number of their own have the same one.
int SystemPaperNumber(const QPageSize& paper) {
    return paper.id() == QPageSize::Custom ? 0 : paper.windowsId();
}

std::vector<TPrinterChoice> PaperSourcesOf(const QPrinter& printer) {
    // Offers the paper source "Automatic" even if the printer doesn't list it.
    std::vector<TPrinterChoice> sources{PaperSource(Automatic)};
    std::map<int, QString>& known = knownSources[printer.printerName()];
    known.clear();
    for (const QString& keyword : ReadPaperSourceKeywords(printer.printerName())) {
        const TPrinterChoice source = PaperSourceOf(keyword);
        const bool isNew = known.emplace(source.Number, keyword).second;
        if (isNew && source.Number != Automatic) sources.push_back(source);
    }
    return sources.size() > 1 ? sources : std::vector<TPrinterChoice>();
}

void SelectPaperSource(QPrinter& printer, int number) {
    QStringList options;
    if (printer.colorMode() == QPrinter::GrayScale) options += {"print-color-mode", "monochrome"};
    if (number >= 0 && number != Automatic) {
        if (!knownSources.contains(printer.printerName())) PaperSourcesOf(printer);
        const std::map<int, QString>& known = knownSources[printer.printerName()];
        if (const auto source = known.find(number); source != known.end())
            options += {"media-col", "{media-source=" + source->second + '}'};
    }
    SetPaperSourceState(printer, options);
}

QVariant PaperSourceState(const QPrinter& printer) {
    return printer.printEngine()->property(JobOptions);
}

void SetPaperSourceState(QPrinter& printer, const QVariant& source) {
    printer.printEngine()->setProperty(JobOptions, source);
}

// Asks CUPS about this thread's last job, since Qt doesn't report refusals.
bool WasJobRefused() {
    constexpr int FirstIppError = 0x400;
    static const auto lastError = ResolveCups<int()>("cupsLastError");
    return lastError && lastError() >= FirstIppError;
}

static void SetCupsServer(const char* address) {
    static const auto setServer = ResolveCups<void(const char*)>("cupsSetServer");
    if (setServer) setServer(address);
}

TWithoutPrintService::TWithoutPrintService() {
    SetCupsServer("/nowhere");
}

TWithoutPrintService::~TWithoutPrintService() {
    SetCupsServer(nullptr); // the default server
}
