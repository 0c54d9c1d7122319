#include "reports/editors/PageMeasures.h"

#include "reports/model/ZNReportWriter.h"
#include "reports/print/PrinterSurface.h"

#include <algorithm>

TPageMeasures MeasurePage(const TPrinterPage& page, const QMargins& margins) {
    const QRect& area = page.Printable;
    const QMargins border(area.x(), area.y(), page.Paper.width() - area.x() - area.width(),
                          page.Paper.height() - area.y() - area.height());
    const auto margin = [](int tenths, int unreached, double faktor) {
        return Rounded(std::max(Rounded(tenths * faktor / 10), unreached) / faktor);
    };
    const double horz = page.HorzFaktor, vert = page.VertFaktor;
    // Returns the part of a margin inside the printable area, in millimetres.
    const auto reduction = [&](int tenths, int unreached) {
        return std::max(0, tenths - Rounded(10 * unreached / horz)) / 10;
    };
    return {.Paper = {Rounded(page.Paper.width() / horz), Rounded(page.Paper.height() / vert)},
            .Margins = {margin(margins.left(), border.left(), horz),
                        margin(margins.top(), border.top(), vert),
                        margin(margins.right(), border.right(), horz),
                        margin(margins.bottom(), border.bottom(), vert)},
            .LineWidth = Rounded(area.width() / horz) - reduction(margins.left(), border.left()) -
                         reduction(margins.right(), border.right())};
}

TPageMeasures ActivatePrinterAndMeasurePage(const TZNReportWriter& report) {
    ActivateLayoutPrinter(report);
    return MeasurePage(GetPrinterPage(), {report.LRand, report.ORand, report.RRand, report.URand});
}
