#include "reports/print/PrinterSurface.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "platform/devices/Printers.h"
#include "platform/files/Files.h"
#include "reports/output/OutputFiles.h"

void ActivateLayoutPrinter(const TReportLayouts& layout) {
    SetPrinterOptions(layout.Drucker, layout.Orientation == poLandscape, layout.DmPaper,
                      layout.DmBin, layout.DmDuplex, layout.DmColor);
}

QString PrinterErrorText(const QString& printer) {
    return MLText("Fehler beim Zugriff auf den Drucker") + ":\n" + printer;
}

QString ChoosePrintFile(QWidget* owner, const QString& title) {
    if (TAutomaticPrintFiles::IsOn()) {
        return PrefixFileName(ProposedFileName(owner, title, ".pdf"), GetDateTimeStamp());
    }
    if (IsUnattended()) {
        FailOutcome(MLText("Fehler beim Zugriff auf den Drucker") + ": " + MLText(PdfPrinterName));
        return {};
    }
    QString file = ProposedFileName(owner, title, ".pdf");
    const TWaitCursor usual(false);
    const TFormPtr dialog(CreateForm<TZNFileForm>(owner));
    const bool isChosen = dialog->SelectFile(file, {".pdf"}, true);
    return isChosen && ConfirmOverwrite(owner, title, {file}) ? file : QString();
}

TPrinterSurface::TPrinterSurface(const TReportLayouts& layout, TUnit unit) : layout_(layout) {
    constexpr double MMPerInch = 25.4;
    ActivateLayoutPrinter(layout);
    const TPrinterPage page = GetPrinterPage();
    const double dpi = page.VertFaktor * MMPerInch;
    SetResolution(dpi, unit == puPixel ? dpi : 10 * MMPerInch);

    const auto x = [&](int pixels) { return Rounded(10 * pixels / page.HorzFaktor); };
    const auto y = [&](int pixels) { return Rounded(10 * pixels / page.VertFaktor); };
    const QRect& area = page.Printable;
    Paper = {x(page.Paper.width()), y(page.Paper.height())};
    Printable = {x(area.x()), y(area.y()), x(area.width()), y(area.height())};
}

void TPrinterSurface::Paint(QPainter& painter, int page) const {
    for (const TDrawing& drawing : pages_[page]) drawing(painter);
}

void TPrinterSurface::Print(const QString& title) const {
    if (pages_.empty()) return;
    ActivateLayoutPrinter(layout_);
    const auto paint = [this](QPainter& painter, int page) { Paint(painter, page); };
    try {
        if (!RunPrintJob(layout_.ReportForm, title, static_cast<int>(pages_.size()), paint))
            Abort();
    } catch (const EPrinterError& error) {
        throw EPrinterError(PrinterErrorText(error.what()).toStdString());
    }
}

std::function<void()> TPrinterSurface::CreateJob(std::shared_ptr<const TPrinterSurface> surface,
                                                 const QString& title) {
    ActivateLayoutPrinter(surface->layout_);
    const int pageCount = static_cast<int>(surface->pages_.size());
    return CreatePrintJob(title, pageCount,
                          [surface = std::move(surface)](QPainter& painter, int page) {
                              surface->Paint(painter, page);
                          });
}
