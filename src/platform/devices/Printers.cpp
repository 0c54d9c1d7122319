#include "platform/devices/Printers.h"

#include "platform/devices/PrinterParts.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"

#include <QCoreApplication>
#include <QFileDialog>
#include <QPageSize>
#include <QPainter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QSemaphore>
#include <QTemporaryDir>

#include <algorithm>
#include <chrono>
#include <map>
#include <memory>

const QString PdfPrinterName = "PDF-Datei";

namespace {

constexpr double MMPerInch = 25.4;

struct TNamedNumber {
    int Number;
    const char* Name;
};

// --- Papers ---

// Paper sizes without a Windows number, such as those of label printers, are numbered by their
// size: 1062100 is 62 x 100 mm.
constexpr int OwnPaper = 1000000;

int PaperNumber(const QPageSize& paper) {
    if (const int number = SystemPaperNumber(paper); number > 0) return number;
    const QSizeF size = paper.size(QPageSize::Millimeter);
    return OwnPaper + qRound(size.width()) * 1000 + qRound(size.height());
}

// --- Other choices ---

constexpr std::pair<QPrinter::DuplexMode, TNamedNumber> DuplexModes[] = {
    {QPrinter::DuplexNone, {1, "Einseitig"}},
    {QPrinter::DuplexLongSide, {2, "Beidseitig, lange Kante"}},
    {QPrinter::DuplexShortSide, {3, "Beidseitig, kurze Kante"}},
};
constexpr std::pair<QPrinter::ColorMode, TNamedNumber> ColorModes[] = {
    {QPrinter::GrayScale, {1, "Schwarzweiss"}},
    {QPrinter::Color, {2, "Farbe"}},
};
constexpr TNamedNumber Sources[] = {
    {1, "Oberes Fach"},      {2, "Unteres Fach"},     {3, "Mittleres Fach"},
    {4, "Manueller Einzug"}, {5, "Umschlagfach"},     {6, "Umschlag manuell"},
    {7, "Automatisch"},      {8, "Endlospapier"},     {9, "Kleine Formate"},
    {10, "Grosse Formate"},  {11, "Grosses Magazin"}, {14, "Kassette"},
    {15, "Formularfach"},    {256, "Mehrzweckfach"},
};

template <class Modes, class Mode>
std::vector<TPrinterChoice> ChoicesIfSeveral(const Modes& modes, const QList<Mode>& offered) {
    std::vector<TPrinterChoice> choices;
    for (const auto& [mode, choice] : modes) {
        if (offered.contains(mode)) choices.push_back({choice.Number, choice.Name});
    }
    return choices.size() > 1 ? choices : std::vector<TPrinterChoice>();
}

template <class Modes, class Mode>
Mode ModeOf(const Modes& modes, int number, const QList<Mode>& offered, Mode usual) {
    for (const auto& [mode, choice] : modes) {
        if (choice.Number == number && offered.contains(mode)) return mode;
    }
    return usual;
}

template <class Modes, class Mode>
int ChoiceNumberOf(const Modes& modes, Mode wanted) {
    for (const auto& [mode, choice] : modes) {
        if (mode == wanted) return choice.Number;
    }
    return -1;
}

// --- The printer in use ---

struct TOpenPrinter {
    std::unique_ptr<QPrinter> Printer;
    QList<QPageSize> Papers;
    QPageSize UsualPaper;
    QList<QPrinter::DuplexMode> DuplexModes;
    QList<QPrinter::ColorMode> ColorModes;
    QPrinter::DuplexMode UsualDuplex = QPrinter::DuplexNone;
    QPrinter::ColorMode UsualColor = QPrinter::Color;
};

// Printers stay open after use: each window may use another one, and opening a printer blocks while
// the print service doesn't answer.
std::map<QString, TOpenPrinter> openPrinters;
TOpenPrinter* used = nullptr; // one of openPrinters
QPrinter* printer = nullptr;  // used->Printer
QString printerName;

std::map<QString, TPrintService> ownPrinters;
TPdfFileChooser pdfFileChooser;

void ClosePrinters() {
    printer = nullptr;
    used = nullptr;
    printerName.clear();
    openPrinters.clear();
}

bool IsCurrentPrinterPdf() {
    return printerName == PdfPrinterName;
}

bool IsOwnPrinter(const QString& name) {
    return name == PdfPrinterName || ownPrinters.contains(name);
}

QStringList NamesOfOpenPrinters() {
    QStringList names;
    for (const auto& [name, open] : openPrinters) {
        if (!IsOwnPrinter(name)) names += name;
    }
    return names;
}

QList<QPageSize> PdfPapers() {
    QList<QPageSize> result;
    for (const auto id : {QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::A6,
                          QPageSize::Letter, QPageSize::Legal}) {
        result += QPageSize(id);
    }
    return result;
}

// May block. Returns nullptr if the printer is gone or doesn't answer.
std::unique_ptr<QPrinter> OpenInstalledPrinter(const QPrinterInfo& info) {
    if (info.isNull()) return nullptr;
    auto result = std::make_unique<QPrinter>(info, QPrinter::HighResolution);
    return result->isValid() ? std::move(result) : nullptr;
}

// Keeps Qt from looking for the default printer, which a PDF doesn't need.
std::unique_ptr<QPrinter> OpenPdfPrinter() {
    const TWithoutPrintService quick;
    auto result = std::make_unique<QPrinter>(QPrinter::HighResolution);
    result->setOutputFormat(QPrinter::PdfFormat);
    return result;
}

bool OpenPrinter(const QString& name) {
    TOpenPrinter newPrinter;
    if (!IsOwnPrinter(name)) {
        if (!DoesPrintServiceAnswer()) return false;
        const QPrinterInfo info = QPrinterInfo::printerInfo(name);
        newPrinter.Printer = OpenInstalledPrinter(info);
        if (!newPrinter.Printer) return false;
        newPrinter.Papers = info.supportedPageSizes();
        newPrinter.DuplexModes = info.supportedDuplexModes();
        newPrinter.ColorModes = info.supportedColorModes();
    } else {
        newPrinter.Printer = OpenPdfPrinter();
        newPrinter.Papers = PdfPapers();
    }
    newPrinter.UsualPaper = newPrinter.Printer->pageLayout().pageSize();
    newPrinter.UsualDuplex = newPrinter.Printer->duplex();
    newPrinter.UsualColor = newPrinter.Printer->colorMode();
    // The printers must not outlive the application object.
    if (openPrinters.empty()) qAddPostRoutine(ClosePrinters);
    openPrinters[name] = std::move(newPrinter);
    return true;
}

bool UsePrinter(const QString& name) {
    if (!openPrinters.contains(name) && !OpenPrinter(name)) return false;
    used = &openPrinters[name];
    printer = used->Printer.get();
    printerName = name;
    return true;
}

void SetPaper(int number) {
    const QList<QPageSize>& papers = used->Papers;
    const auto paper = std::find_if(papers.begin(), papers.end(), [&](const QPageSize& paper) {
        return PaperNumber(paper) == number;
    });
    printer->setPageSize(paper != papers.end() ? *paper : used->UsualPaper);
}

// Uses the whole printable area. The painting code adds its own margins.
void MinimizeMargins() {
    QPageLayout layout = printer->pageLayout();
    layout.setMargins(layout.minimumMargins());
    printer->setPageLayout(layout);
}

// --- Printing ---

QString AskForPdfFile(QWidget* owner, const QString& title) {
    QString name = title;
    for (const QChar c : QString("\\/:*?\"<>|")) name.replace(c, ' ');
    return QFileDialog::getSaveFileName(owner, title, name.trimmed() + ".pdf", "*.pdf");
}

using TPaint = std::function<void(QPainter& painter, int page)>;

bool PaintPages(QPrinter& target, int pageCount, const TPaint& paint) {
    QPainter painter;
    if (!painter.begin(&target)) return false;
    for (int page = 0; page < pageCount; ++page) {
        if (page > 0 && !target.newPage()) {
            target.abort();
            return false;
        }
        paint(painter, page);
    }
    return painter.end() && target.printerState() != QPrinter::Error;
}

// Prints into a temporary file, since Qt doesn't report a full disk. Returns an empty array if
// printing fails.
QByteArray PaintPdf(QPrinter& target, int pageCount, const TPaint& paint) {
    const QTemporaryDir folder;
    if (!folder.isValid()) return {};
    const QString file = target.outputFileName(), spool = folder.filePath("job.pdf");
    target.setOutputFileName(spool);
    QByteArray content;
    if (PaintPages(target, pageCount, paint)) content = ReadWholeFile(spool);
    target.setOutputFileName(file);
    return content.right(16).contains("%%EOF") ? content : QByteArray();
}

void WriteFileOfPdfPrinter(int pageCount, const TPaint& paint) {
    const QString file = printer->outputFileName();
    const QByteArray content = PaintPdf(*printer, pageCount, paint);
    if (content.isEmpty()) throw EFileError("Datei konnte nicht gespeichert werden", file);
    ReplaceFile(file, content);
}

} // namespace

bool DoesPrintServiceAnswer() {
    using namespace std::chrono_literals;
    constexpr auto Patience = 3s; // some networks are slow
    constexpr auto Recent = 1s;   // how long an answer is valid
    struct TAnswer {
        QSemaphore Given;
        bool IsKnown = false; // set by the main thread
        std::chrono::steady_clock::time_point At;
    };
    static std::shared_ptr<TAnswer> answer;
    const bool isWaiting = answer && !answer->IsKnown;
    if (!isWaiting) {
        if (answer && std::chrono::steady_clock::now() - answer->At < Recent) return true;
        answer = std::make_shared<TAnswer>();
        auto* const worker = new TDetachedWorker([to = answer] {
            (void)QPrinterInfo::availablePrinterNames();
            to->Given.release();
        });
        worker->start();
    }
    answer->IsKnown =
        isWaiting ? answer->Given.tryAcquire() : answer->Given.tryAcquire(1, Patience);
    answer->At = std::chrono::steady_clock::now();
    return answer->IsKnown;
}

QStringList ReadPrinterNames() {
    const bool isAnswering = DoesPrintServiceAnswer();
    QStringList names = isAnswering ? QPrinterInfo::availablePrinterNames() : NamesOfOpenPrinters();
    for (const auto& [name, service] : ownPrinters) names += name;
    names += PdfPrinterName;
    std::erase_if(openPrinters, [&](const auto& open) {
        return &open.second != used && !names.contains(open.first);
    });
    return names;
}

void AddOwnPrinter(const QString& name, TPrintService service) {
    ownPrinters[name] = std::move(service);
}

void SetPrinterOptions(const QString& name, bool landscape, int paper, int source, int duplex,
                       int color) {
    if (name.isEmpty() || !UsePrinter(name)) {
        const QString defaultName =
            DoesPrintServiceAnswer() ? QPrinterInfo::defaultPrinterName() : QString();
        if (defaultName.isEmpty() || !UsePrinter(defaultName)) UsePrinter(PdfPrinterName);
    }
    printer->setCopyCount(1);
    // Set the orientation before the paper, whose unprintable margins depend on it.
    printer->setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    SetPaper(paper);
    printer->setDuplex(ModeOf(DuplexModes, duplex, used->DuplexModes, used->UsualDuplex));
    printer->setColorMode(ModeOf(ColorModes, color, used->ColorModes, used->UsualColor));
    if (!IsOwnPrinter(printerName)) SelectPaperSource(*printer, source);
    MinimizeMargins();
}

QPrinter& CurrentPrinter() {
    if (!printer) SetPrinterOptions({}, false);
    return *printer;
}

QString CurrentPrinterName() {
    CurrentPrinter();
    return printerName;
}

TPrinterPage GetPrinterPage() {
    const QPrinter& current = CurrentPrinter();
    return {.HorzFaktor = current.logicalDpiX() / MMPerInch,
            .VertFaktor = current.logicalDpiY() / MMPerInch,
            .Paper = current.paperRect(QPrinter::DevicePixel).size().toSize(),
            .Printable = current.pageRect(QPrinter::DevicePixel).toRect()};
}

std::vector<TPaperInfo> GetPaperList() {
    CurrentPrinter();
    std::vector<TPaperInfo> result;
    for (const QPageSize& paper : used->Papers) {
        const QSizeF size = paper.size(QPageSize::Millimeter) * 10;
        result.push_back({PaperNumber(paper), paper.name(), size.toSize()});
    }
    return result;
}

TPrinterChoice PaperSource(int number) {
    constexpr int FirstTray = 256; // higher numbers are defined by the driver
    for (const TNamedNumber& source : Sources) {
        if (source.Number == number) return {number, source.Name};
    }
    return {number, "Fach", number > FirstTray ? number - FirstTray : number};
}

std::vector<TPrinterChoice> GetBinList() {
    const QPrinter& current = CurrentPrinter();
    return !IsOwnPrinter(printerName) && DoesPrintServiceAnswer() ? PaperSourcesOf(current)
                                                                  : std::vector<TPrinterChoice>();
}

std::vector<TPrinterChoice> GetDuplexList() {
    CurrentPrinter();
    return ChoicesIfSeveral(DuplexModes, used->DuplexModes);
}

std::vector<TPrinterChoice> GetColorModeList() {
    CurrentPrinter();
    return ChoicesIfSeveral(ColorModes, used->ColorModes);
}

int CurrentDuplexNumber() {
    return ChoiceNumberOf(DuplexModes, CurrentPrinter().duplex());
}

int CurrentColorModeNumber() {
    return ChoiceNumberOf(ColorModes, CurrentPrinter().colorMode());
}

QString GetPrinterPort() {
    const QString name = CurrentPrinterName();
    return !IsOwnPrinter(name) && DoesPrintServiceAnswer()
               ? QPrinterInfo::printerInfo(name).location()
               : QString();
}

bool PreparePrintJob(QWidget* owner, const QString& title) {
    CurrentPrinter().setDocName(title);
    if (!IsCurrentPrinterPdf()) return true;
    const QPageLayout layout = printer->pageLayout();
    QString file = pdfFileChooser ? pdfFileChooser(owner, title) : AskForPdfFile(owner, title);
    if (file.isEmpty()) return false;
    if (!file.endsWith(".pdf", Qt::CaseInsensitive)) file += ".pdf";
    // Selects the PDF printer again: another window may have printed while the user was asked.
    UsePrinter(PdfPrinterName);
    printer->setPageLayout(layout);
    printer->setDocName(title);
    printer->setOutputFileName(ToForwardSlashes(file));
    return true;
}

bool RunPrintJob(QWidget* owner, const QString& title, int pageCount, const TPaint& paint) {
    if (!PreparePrintJob(owner, title)) return false;
    if (IsCurrentPrinterPdf()) {
        WriteFileOfPdfPrinter(pageCount, paint);
    } else if (IsOwnPrinter(printerName)) {
        CreatePrintJob(title, pageCount, paint)();
    } else if (!DoesPrintServiceAnswer() || QPrinterInfo::printerInfo(printerName).isNull() ||
               !PaintPages(*printer, pageCount, paint) || WasJobRefused()) {
        throw EPrinterError(printerName.toStdString());
    }
    return true;
}

std::function<void()> CreatePrintJob(const QString& title, int pageCount, const TPaint& paint) {
    const auto ownPrinter = ownPrinters.find(printerName);
    const TPrintService service = ownPrinter != ownPrinters.end() ? ownPrinter->second : nullptr;
    return [=, name = printerName, layout = printer->pageLayout(), duplex = printer->duplex(),
            color = printer->colorMode(), source = PaperSourceState(*printer)] {
        const std::unique_ptr<QPrinter> target =
            service ? OpenPdfPrinter() : OpenInstalledPrinter(QPrinterInfo::printerInfo(name));
        if (!target) throw EPrinterError(name.toStdString());
        target->setDocName(title);
        target->setPageLayout(layout);
        target->setDuplex(duplex);
        target->setColorMode(color);
        if (service) return service(PaintPdf(*target, pageCount, paint));
        SetPaperSourceState(*target, source);
        if (!PaintPages(*target, pageCount, paint) || WasJobRefused()) {
            throw EPrinterError(name.toStdString());
        }
    };
}

void SetPdfFileChooser(TPdfFileChooser chooser) {
    pdfFileChooser = std::move(chooser);
}
