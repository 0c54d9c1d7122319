// The system's printers, and the one in use: the next output goes there.
//
// Besides the installed printers there is always one that prints into a PDF file, so every list and
// label has a sheet to be laid out for.
#pragma once

#include <QRect>
#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

class QPrinter;
class QWidget;

extern const QString PdfPrinterName;

QStringList PrinterNames();

// Takes the printer into use, and the system's usual one when that name is empty or not installed.
// Papers and sources have the numbers that Windows gives them, on every system; below 0 the
// printer's own choice stays.
void SetPrinterOptions(const QString& name, bool landscape, int paper = -1, int source = -1);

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

struct TPaperSource {
    int Number;
    QString Name;
};
std::vector<TPaperSource> GetBinList(); // may be empty

QString GetPrinterPort(); // where it is, for people
void ShowPrinterProperties(QWidget* owner);

// Before painting. Asks for the file when it goes into one; false when the user gives none.
bool PreparePrintJob(QWidget* owner, const QString& title);

// How PreparePrintJob asks: gets the title, returns the file's name or nothing.
using TPdfFileChooser = std::function<QString(QWidget* owner, const QString& title)>;
void SetPdfFileChooser(TPdfFileChooser chooser);
