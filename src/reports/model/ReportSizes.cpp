// Converts the sizes of layouts from tenths of a millimetre to screen pixels. Measures fonts at 96
// dpi, like all controls.

#include "reports/model/ReportPreview.h"
#include "reports/model/Rounded.h"
#include "reports/model/ZNReportWriter.h"

#include <QFontMetrics>
#include <QImage>
#include <QPainter>

#include <algorithm>

namespace {

constexpr int Dpi = 96;
constexpr int PointsPerInch = 72;
constexpr int TenthsPerInch = 254;

QFont ScreenFont(const TZNFont& font, int size) {
    QFont result = font.ToQFont();
    // A size in pixels makes the result independent of the screen's real resolution: 10 points
    // become 10 * 96 / 72 = 13.33, so 13 pixels. The minimum is 1 because Qt rejects a pixel size
    // of 0.
    result.setPixelSize(std::max(1, Rounded(double(size) * Dpi / PointsPerInch)));
    return result;
}

TZNFontMetrics MeasureOnScreen(const TZNFont& font) {
    // A painter needs a device to supply metrics. One pixel is enough, since nothing is drawn.
    QImage image(1, 1, QImage::Format_RGB32);
    QPainter canvas(&image);
    canvas.setFont(ScreenFont(font, font.Size));
    return GetFontMetrics(canvas);
}

} // namespace

// Rounding makes the two conversions inexact inverses: 100 tenths become 38 pixels, and 38 pixels
// become 101 tenths.
int TZNReportWriter::GetMMFromPixel(int pixel) {
    return Rounded(double(pixel) * TenthsPerInch / Dpi);
}

int TZNReportWriter::GetPixelFromMM(int zehntelMM) {
    return Rounded(double(zehntelMM) * Dpi / TenthsPerInch);
}

// Leaves the zoom out, since lengths on paper don't depend on it.
int TZNReportWriter::GetMMFromSpalten(int count) const {
    const QFontMetricsF metrics(ScreenFont(DefaultFont, DefaultFont.Size));
    return GetMMFromPixel(Rounded(GetAvgCharSize(metrics) * count));
}

// ZoomFaktor is a percentage: 15 at 150 gives 22.5, which is rounded to the even 22.
int TZNReportWriter::ScaleToScreen(double value) const {
    return Rounded(value * ZoomFaktor / 100);
}

QFont TZNReportWriter::GetScreenFont(const TZNFont& font) const {
    return ScreenFont(font, ScaleToScreen(font.Size));
}

// Can run again after each change of zoom, font or columns, since it derives every size afresh
// from the layout. ColW and DefaultRowHeight must come first, because the steps below use them.
void TZNReportWriter::CalcSizes() {
    const TZNFontMetrics standard = MeasureOnScreen(DefaultFont);
    ColW = ScaleToScreen(standard.CharWidth);
    DefaultRowHeight = ScaleToScreen(standard.Height);

    const auto calc = [&](TRptLabelListe& liste) {
        liste.SetLineHeight(MeasureOnScreen, standard.Height, standard.Descent);
        // SetLineHeight has just stored unscaled values, so the zoom doesn't build up over several
        // calls.
        liste.LineH = ScaleToScreen(liste.LineH);
        liste.LineDist = ScaleToScreen(liste.LineDist);
        for (TRptLabel& column : liste) {
            column.rgXPos = ScaleToScreen(GetPixelFromMM(column.XPos));
            column.rgBreite = ScaleToScreen(GetPixelFromMM(column.Breite));
            const int letter =
                column.Font ? ScaleToScreen(MeasureOnScreen(*column.Font).CharWidth) : ColW;
            // A column of 200 tenths is 76 pixels wide at 100 percent. With letters of 7 pixels
            // that is 10.86, so 11 characters. The minimum of 1 prevents a division by zero when a
            // small zoom rounds the letter width to 0.
            column.AnzSpalten = Rounded(double(column.rgBreite) / std::max(1, letter));
        }
        maxZeilenBreite = std::max(maxZeilenBreite, liste.GetGesamtBreite());
    };
    // Also drops any width that UpdateMaxLineWidth has set, so that the report can become narrower
    // again.
    maxZeilenBreite = 0;
    calc(HeaderLabelListe);
    for (TRptLabelListe& liste : RptLabelListe) calc(liste);

    const auto captions = std::count_if(RptLabelListe.begin(), RptLabelListe.end(),
                                        [](const auto& liste) { return liste.HeaderAusgeben; });
    const int margin = DefaultRowHeight / 4;
    // Each list with captions takes one row, with a margin above and below them all: two lists and
    // a row height of 16 give 2 * 4 + 2 * 16 = 40.
    HeaderHeight = captions == 0 ? 0 : 2 * margin + static_cast<int>(captions) * DefaultRowHeight;
    if (ReportGrid) ReportGrid->SizesChanged();
}

void TZNReportWriter::UpdateMaxLineWidth(int width) {
    if (maxZeilenBreite >= width) return;
    maxZeilenBreite = width;
    if (ReportGrid) ReportGrid->SizesChanged();
}

// Returns 0 for an index outside the list. Page breaks and page number resets take no space, while
// blank lines and rules take half a line, rounded down.
int TZNReportWriter::CalcRowHeight(int index) const {
    if (index < 0 || index >= static_cast<int>(ZeilenListe.size())) return 0;
    const int zTyp = ZeilenListe[index].zTyp;
    const int height = ColumnsOfLineType(zTyp).LineH;
    switch (zTyp) {
    case ztFF:
    case ztCondFF:
    case ztResetPageNo:
        return 0;
    case ztLeer:
    case ztStrich:
        return height / 2;
    default:
        return height;
    }
}
