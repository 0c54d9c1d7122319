// The system's printers, and another printer that creates PDF files. The current printer gets all
// output, and determines the page size of lists and labels.
#pragma once

#include "base/Errors.h"

#include <QRect>
#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

class QPainter;
class QPrinter;
class QWidget;

extern const QString PdfPrinterName;

QStringList ReadPrinterNames();

// Returns false if the print service doesn't answer within three seconds. A separate thread asks,
// since the service can block callers for minutes. Until it answers, only printers that were used
// before are available, and no other function waits for it.
bool DoesPrintServiceAnswer();

// Selects the current printer, or the system's default printer if the name is empty or not
// installed. The options are Windows numbers on every system. If a number is negative or the
// printer doesn't offer the option, the printer chooses.
void SetPrinterOptions(const QString& name, bool landscape, int paper = -1, int source = -1,
                       int duplex = -1, int color = -1);

QPrinter& CurrentPrinter(); // with these options; paint on it and set the number of copies
QString CurrentPrinterName();

// Sizes of the current printer's page, in pixels.
struct TPrinterPage {
    double HorzFaktor, VertFaktor; // pixels per millimetre
    QSize Paper;
    QRect Printable;
};
TPrinterPage GetPrinterPage();

struct TPaperInfo {
    int Number;
    QString Name;
    QSize Size; // tenths of a millimetre, in portrait orientation
};
std::vector<TPaperInfo> GetPaperList(); // of the current printer

struct TPrinterChoice {
    int Number;
    QString Name; // German or the driver's own, for MLText
    int Tray = 0; // number that is shown behind the name; 0: none
};
// Options of the current printer. Empty if there is no choice.
std::vector<TPrinterChoice> GetBinList();
std::vector<TPrinterChoice> GetDuplexList();
std::vector<TPrinterChoice> GetColorModeList();
int CurrentDuplexNumber(); // used for the next job
int CurrentColorModeNumber();

QString GetPrinterPort(); // where the printer is, for users

// Call it before painting. For a PDF file, asks the user for a name, and returns false if he gives
// none.
bool PreparePrintJob(QWidget* owner, const QString& title);

// Thrown if the printer refuses a job. The text is the printer's name.
class EPrinterError : public EError {
public:
    using EError::EError;
};

// Prints a complete job on the current printer, and calls `paint` for each page. For a PDF file,
// asks the user for a name, and returns false if he gives none. Throws EPrinterError or EFileError.
//
// `paint` must neither throw nor process events, since some systems can't cancel a job, and all
// windows share the printer.
bool RunPrintJob(QWidget* owner, const QString& title, int pageCount,
                 const std::function<void(QPainter& painter, int page)>& paint);

// Like RunPrintJob, but returns a function that prints the job with the present options. Call the
// returned function on another thread, since the print service may block it. The current printer
// must not be PdfPrinterName.
std::function<void()> CreatePrintJob(const QString& title, int pageCount,
                                     const std::function<void(QPainter& painter, int page)>& paint);

// Adds a printer besides the installed ones. `service` gets each job as a PDF file, and throws
// EPrinterError to refuse it.
using TPrintService = std::function<void(const QByteArray& pdf)>;
void AddOwnPrinter(const QString& name, TPrintService service);

// Replaces the file dialog of PreparePrintJob. `chooser` returns the file's name or an empty text.
using TPdfFileChooser = std::function<QString(QWidget* owner, const QString& title)>;
void SetPdfFileChooser(TPdfFileChooser chooser);
