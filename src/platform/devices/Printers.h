// The system's printers, and the one in use: the next output goes there.
//
// Besides the installed printers there is always one that prints into a PDF file, so every list and
// label has a sheet to be laid out for.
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

QStringList PrinterNames();

// False after three seconds without an answer. One that doesn't answer holds up whoever asks
// it for minutes, so a thread of its own asks first. Until that has its answer there are no
// printers but those that were in use before, and nothing here waits for the service again.
bool DoesPrintServiceAnswer();

// Takes the printer into use, and the system's usual one when that name is empty or not installed.
// All choices have the numbers that Windows gives them, on every system. Below 0, and where the
// printer doesn't offer it, its own choice stays.
void SetPrinterOptions(const QString& name, bool landscape, int paper = -1, int source = -1,
                       int duplex = -1, int color = -1);

QPrinter& CurrentPrinter(); // with these options, to paint on and for the number of copies
QString CurrentPrinterName();

// Pixels of the printer in use.
struct TPrinterPage {
    double HorzFaktor, VertFaktor; // in a millimetre
    QSize Paper;
    QRect Printable; // the part of the paper that the printer reaches
};
TPrinterPage GetPrinterPage();

struct TPaperInfo {
    int Number;
    QString Name;
    QSize Size; // tenths of a millimetre, upright
};
std::vector<TPaperInfo> GetPaperList(); // of the printer in use

struct TPrinterChoice {
    int Number;
    QString Name; // native
    int Tray = 0; // stands behind the name of a numbered one
};
// What the printer in use offers; empty where there is nothing to choose.
std::vector<TPrinterChoice> GetBinList();
std::vector<TPrinterChoice> GetDuplexList();
std::vector<TPrinterChoice> GetColorList();
int CurrentDuplex(); // what the next job will have
int CurrentColor();

QString GetPrinterPort(); // where it is, for people

// Before painting. Asks for the file when it goes into one; false when the user gives none.
bool PreparePrintJob(QWidget* owner, const QString& title);

// The printer doesn't take a job; the text is its name.
class EPrinterError : public EError {
public:
    using EError::EError;
};

// One whole job for the printer in use: prepares it, and has each of the pages painted. False when
// the user gives no file; raises EPrinterError, or EFileError for a file.
//
// Not every system can take back a job that has begun, and all windows share the printer. So decide
// beforehand, and neither raise nor let events through while painting.
bool RunPrintJob(QWidget* owner, const QString& title, int pageCount,
                 const std::function<void(QPainter& painter, int page)>& paint);

// The same for the printer in use as it is now, but not for PdfPrinterName: a job that any thread
// can run, since a print service that doesn't answer holds up whoever asks it. It raises
// EPrinterError.
std::function<void()> TakePrintJob(const QString& title, int pageCount,
                                   const std::function<void(QPainter& painter, int page)>& paint);

// A printer beside the installed ones. It gets each job as the content of a PDF file, and raises
// EPrinterError when it refuses one.
using TPrintService = std::function<void(const QByteArray& pdf)>;
void AddPrinter(const QString& name, TPrintService service);

// How PreparePrintJob asks: gets the title, returns the file's name or nothing.
using TPdfFileChooser = std::function<QString(QWidget* owner, const QString& title)>;
void SetPdfFileChooser(TPdfFileChooser chooser);
