/*
 * Keeps one QPrinter for the whole program, together with the name, papers and modes that belong
 * to it. SetPrinterOptions picks the printer through UsePrinter, which refills this shared state,
 * and then sets up the page; the lists and current values are read from the same state later.
 * CurrentPrinter sets up a default one if none is in use yet. A job goes through RunPrintJob:
 * PreparePrintJob gives it a title and, for the PDF printer, a file, then the pages are painted,
 * and a failure is thrown.
 */
#include "platform/Printers.h"

#include "platform/Files.h"
#include "platform/PrinterParts.h"

#include <QCoreApplication>
#include <QFileDialog>
#include <QPageSize>
#include <QPainter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QTemporaryDir>

#include <algorithm>
#include <memory>

const QString PdfPrinterName = "PDF-Datei";

namespace {

constexpr double MMPerInch = 25.4;

struct TNamedNumber {
    int Number;
    const char* Name;
};

// --- Papers ---

// Papers that Windows has no number for, such as those of label printers, are numbered by their
// size: 1062100 is 62 x 100 mm.
constexpr int OwnPaper = 1000000;

// Sizes are rounded to whole millimetres before they are packed: a label of 102 x 152 mm gives
// 1000000 + 102000 + 152 = 1102152. The height has three digits, so it must stay below 1000 mm to
// keep out of the width.
int PaperNumber(const QPageSize& paper) {
    if (paper.windowsId() > 0) return paper.windowsId();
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

// Lists the modes that the printer offers, in the order of the table and not of the driver. A
// single mode leaves nothing to choose, so it gives an empty list just as none does.
template <class Modes, class Mode>
std::vector<TPrinterChoice> Choices(const Modes& modes, const QList<Mode>& offered) {
    std::vector<TPrinterChoice> choices;
    for (const auto& [mode, choice] : modes) {
        if (offered.contains(mode)) choices.push_back({choice.Number, choice.Name});
    }
    return choices.size() > 1 ? choices : std::vector<TPrinterChoice>();
}

// The way back from a number to Qt's mode. -1, an unknown number or a mode that isn't offered
// gives the usual one, and so does an empty offer, as the PDF printer has it.
template <class Modes, class Mode>
Mode ModeOf(const Modes& modes, int number, const QList<Mode>& offered, Mode usual) {
    for (const auto& [mode, choice] : modes) {
        if (choice.Number == number && offered.contains(mode)) return mode;
    }
    return usual;
}

// A mode without an entry, such as QPrinter::DuplexAuto, gives -1, which ModeOf in turn answers
// with the usual mode.
template <class Modes, class Mode>
int NumberOf(const Modes& modes, Mode wanted) {
    for (const auto& [mode, choice] : modes) {
        if (mode == wanted) return choice.Number;
    }
    return -1;
}

// --- The printer in use ---

std::unique_ptr<QPrinter> printer;
// These describe the printer above and change only together with it. The usual values are read
// right after it is made, before any option is set on it.
QString printerName;
QList<QPageSize> papers;
QPageSize usualPaper;
QList<QPrinter::DuplexMode> duplexModes;
QList<QPrinter::ColorMode> colorModes;
QPrinter::DuplexMode usualDuplex = QPrinter::DuplexNone;
QPrinter::ColorMode usualColor = QPrinter::Color;
TPdfFileChooser pdfFileChooser;

// Runs while the application object is being destroyed. The name goes too, so that IsPdfPrinter
// doesn't answer for a printer that is gone.
void FreePrinter() {
    printer.reset();
    printerName.clear();
}

bool IsPdfPrinter() {
    return printerName == PdfPrinterName;
}

QList<QPageSize> PdfPapers() {
    QList<QPageSize> result;
    for (const auto id : {QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::A6,
                          QPageSize::Letter, QPageSize::Legal}) {
        result += QPageSize(id);
    }
    return result;
}

// False when the printer is gone or doesn't answer.
bool UsePrinter(const QString& name) {
    // The same name keeps the printer with all that was set on it, without asking the system
    // again. RunPrintJob therefore looks once more whether an installed one is still there.
    if (printer && printerName == name) return true;
    // Built aside and moved in only when it is valid: on false the printer in use stays, with its
    // name and lists.
    std::unique_ptr<QPrinter> next;
    const QPrinterInfo info = QPrinterInfo::printerInfo(name);
    if (name == PdfPrinterName) {
        next = std::make_unique<QPrinter>(QPrinter::HighResolution);
        next->setOutputFormat(QPrinter::PdfFormat);
    } else {
        if (info.isNull()) return false;
        next = std::make_unique<QPrinter>(info, QPrinter::HighResolution);
        if (!next->isValid()) return false;
    }
    if (!printer) qAddPostRoutine(FreePrinter); // a printer must not outlive the application
    printer = std::move(next);
    printerName = name;
    // IsPdfPrinter compares printerName, so the new name must be set before these lists are
    // filled.
    papers = IsPdfPrinter() ? PdfPapers() : info.supportedPageSizes();
    usualPaper = printer->pageLayout().pageSize();
    duplexModes = IsPdfPrinter() ? QList<QPrinter::DuplexMode>() : info.supportedDuplexModes();
    colorModes = IsPdfPrinter() ? QList<QPrinter::ColorMode>() : info.supportedColorModes();
    usualDuplex = printer->duplex();
    usualColor = printer->colorMode();
    return true;
}

// A number that this printer has no paper for, such as -1 or one from another printer's list,
// gives the paper it came with.
void SetPaper(int number) {
    const auto paper = std::find_if(papers.begin(), papers.end(), [&](const QPageSize& paper) {
        return PaperNumber(paper) == number;
    });
    printer->setPageSize(paper != papers.end() ? *paper : usualPaper);
}

// As wide as the printer reaches; margins are the business of the outputs.
void UseWholePage() {
    QPageLayout layout = printer->pageLayout();
    layout.setMargins(layout.minimumMargins());
    printer->setPageLayout(layout);
}

// --- Printing ---

QString AskForFile(QWidget* owner, const QString& title) {
    QString name = title;
    // Characters that Windows forbids in file names become spaces: the title "Lauf 3: 50/100 m" is
    // proposed as "Lauf 3  50 100 m.pdf".
    for (const QChar c : QString("\\/:*?\"<>|")) name.replace(c, ' ');
    return QFileDialog::getSaveFileName(owner, title, name.trimmed() + ".pdf", "*.pdf");
}

// Paints the whole job with one painter. False when the printer can't start, a further page can't
// be had or the job ends in an error.
bool PaintPages(int pageCount, const std::function<void(QPainter&, int)>& paint) {
    QPainter painter;
    if (!painter.begin(printer.get())) return false;
    for (int page = 0; page < pageCount; ++page) {
        // begin has opened the first page already, so a new one is asked for only from the second
        // on.
        if (page > 0 && !printer->newPage()) {
            printer->abort();
            return false;
        }
        paint(painter, page);
    }
    // The state is asked after end, because the job is finished only there.
    return painter.end() && printer->printerState() != QPrinter::Error;
}

// Qt writes over the old file and says nothing of a full disk, so it gets one of its own.
void PaintFile(int pageCount, const std::function<void(QPainter&, int)>& paint) {
    const QString file = printer->outputFileName();
    const QTemporaryDir folder;
    const QString spool = folder.filePath("job.pdf");
    // Stays empty when the folder can't be made or the painting fails, so that the check below
    // throws before the old file is touched.
    QByteArray content;
    if (folder.isValid()) {
        printer->setOutputFileName(spool);
        if (PaintPages(pageCount, paint)) content = ReadWholeFile(spool);
        // Set back after a failure too, or the printer would go on pointing into a folder that is
        // deleted on return.
        printer->setOutputFileName(file);
    }
    // A complete PDF closes with this mark, and one cut short lacks it. Sixteen bytes leave room
    // for line ends behind it.
    if (!content.right(16).contains("%%EOF")) {
        throw EFileError("Datei konnte nicht gespeichert werden", file);
    }
    ReplaceFile(file, content);
}

} // namespace

// The PDF printer is always added at the end, so the list is never empty.
QStringList PrinterNames() {
    return QPrinterInfo::availablePrinterNames() + QStringList(PdfPrinterName);
}

// Tries the wanted printer, then the system's usual one, then the PDF printer, which needs no
// driver. The options are set anew on each call, since UsePrinter may have kept the printer with
// those of an earlier one.
void SetPrinterOptions(const QString& name, bool landscape, int paper, int source, int duplex,
                       int color) {
    if (name.isEmpty() || !UsePrinter(name)) {
        const QString usual = QPrinterInfo::defaultPrinterName();
        if (usual.isEmpty() || !UsePrinter(usual)) UsePrinter(PdfPrinterName);
    }
    printer->setCopyCount(1);
    // Before the paper, whose unreachable edges depend on it.
    printer->setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    // Paper, duplex and colour are matched against the lists that UsePrinter has just filled, so
    // they can't be set before it.
    SetPaper(paper);
    printer->setDuplex(ModeOf(DuplexModes, duplex, duplexModes, usualDuplex));
    printer->setColorMode(ModeOf(ColorModes, color, colorModes, usualColor));
    if (!IsPdfPrinter()) UseSource(*printer, source);
    // The smallest margins are read from the layout, so paper and orientation must be settled by
    // now.
    UseWholePage();
}

// On first use an empty name brings the system's usual printer, upright. The reference holds only
// until another printer is taken into use, as that destroys this one.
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
    // Dots per inch become dots per millimetre: 600 dpi give 600 / 25.4, about 23.6.
    return {.HorzFaktor = current.logicalDpiX() / MMPerInch,
            .VertFaktor = current.logicalDpiY() / MMPerInch,
            .Paper = current.paperRect(QPrinter::DevicePixel).size().toSize(),
            .Printable = current.pageRect(QPrinter::DevicePixel).toRect()};
}

std::vector<TPaperInfo> GetPaperList() {
    CurrentPrinter();
    std::vector<TPaperInfo> result;
    for (const QPageSize& paper : papers) {
        // Millimetres become tenths: A4 with 210 x 297 mm is listed as 2100 x 2970.
        const QSizeF size = paper.size(QPageSize::Millimeter) * 10;
        result.push_back({PaperNumber(paper), paper.name(), size.toSize()});
    }
    return result;
}

// Numbers outside the table share the name "Fach" and get a count of their own, which starts again
// after 256: 259 gives 3, while 12 stays 12.
TPrinterChoice PaperSource(int number) {
    constexpr int FirstTray = 256; // from here on numbers are the driver's own
    for (const TNamedNumber& source : Sources) {
        if (source.Number == number) return {number, source.Name};
    }
    return {number, "Fach", number > FirstTray ? number - FirstTray : number};
}

std::vector<TPrinterChoice> GetBinList() {
    // Has to come before IsPdfPrinter, which looks only at the name, and that is empty until a
    // printer is in use.
    const QPrinter& current = CurrentPrinter();
    return IsPdfPrinter() ? std::vector<TPrinterChoice>() : SourcesOf(current);
}

std::vector<TPrinterChoice> GetDuplexList() {
    CurrentPrinter();
    return Choices(DuplexModes, duplexModes);
}

std::vector<TPrinterChoice> GetColorList() {
    CurrentPrinter();
    return Choices(ColorModes, colorModes);
}

int CurrentDuplex() {
    return NumberOf(DuplexModes, CurrentPrinter().duplex());
}

int CurrentColor() {
    return NumberOf(ColorModes, CurrentPrinter().colorMode());
}

QString GetPrinterPort() {
    return QPrinterInfo::printerInfo(CurrentPrinterName()).location();
}

bool PreparePrintJob(QWidget* owner, const QString& title) {
    CurrentPrinter().setDocName(title);
    if (!IsPdfPrinter()) return true;
    // Kept because asking for the file can let other windows work, and they may change the printer
    // or its page meanwhile.
    const QPageLayout layout = printer->pageLayout();
    QString file = pdfFileChooser ? pdfFileChooser(owner, title) : AskForFile(owner, title);
    if (file.isEmpty()) return false;
    // "Ergebnis" becomes "Ergebnis.pdf", while "Ergebnis.PDF" stays as it is.
    if (!file.endsWith(".pdf", Qt::CaseInsensitive)) file += ".pdf";
    // Another window may have printed while the user was asked.
    UsePrinter(PdfPrinterName);
    // The printer may be a new one by now, or the same with another page, so layout and title are
    // set once more.
    printer->setPageLayout(layout);
    printer->setDocName(title);
    printer->setOutputFileName(NormalizePath(file));
    return true;
}

// False means only that no file was given. A job that fails raises EFileError for a PDF and
// EPrinterError with the printer's name for an installed one.
bool RunPrintJob(QWidget* owner, const QString& title, int pageCount,
                 const std::function<void(QPainter& painter, int page)>& paint) {
    if (!PreparePrintJob(owner, title)) return false;
    // For an installed printer the order of the checks counts: one that has been removed isn't
    // painted on, and WasJobRefused speaks of the last job, so it is asked after the pages.
    if (IsPdfPrinter()) {
        PaintFile(pageCount, paint);
    } else if (QPrinterInfo::printerInfo(printerName).isNull() || !PaintPages(pageCount, paint) ||
               WasJobRefused()) {
        throw EPrinterError(printerName.toStdString());
    }
    return true;
}

// An empty chooser brings back the dialog of AskForFile.
void SetPdfFileChooser(TPdfFileChooser chooser) {
    pdfFileChooser = std::move(chooser);
}
