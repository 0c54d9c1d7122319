#include "reports/print/ZNReportPrintBase.h"

#include "base/Abort.h"
#include "base/Errors.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/ProgTexts.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "reports/model/PageControl.h"

#include <algorithm>

namespace {

constexpr int LinesAfterHeader = 5; // number of lines that stay on the page of their group header
constexpr int HeadLetters = 60;     // minimum width for the page head, in average characters
// Tenths of a millimetre. Printers report their paper size in whole points, so that A4 is only
// 209.9 mm wide.
constexpr int SheetTolerance = 3;
constexpr int Left = 0, Centred = 1, Right = 2;

bool IsText(int zTyp) {
    return zTyp != ztLeer && zTyp != ztStrich && !IsPageControl(zTyp);
}

int CondFFLineCount(const TReportZeile& zeile) {
    bool isNumber;
    const int count = zeile.Zeilentext.toInt(&isNumber);
    return isNumber ? count : 1;
}

} // namespace

class TZNReportPrintBase::TCanvas : public TReportCanvas {
public:
    TCanvas(QPainter& painter, const TZNReportPrintBase& output)
        : TReportCanvas(painter, output.ReportWriter),
          output_(output),
          surface_(*output.surface_) {}

protected:
    TSpan GetSpan(const TRptLabel& column) const override {
        const int left = surface_.ToUnits(column.XPos);
        const int right = surface_.ToUnits(column.XPos + column.Breite - output_.ColW);
        return {surface_.ToPixels(left), surface_.ToPixels(right - left)};
    }
    double GetGap() const override { return surface_.ToPixels(surface_.ToUnits(output_.ColW)); }
    QFont GetFont(const TZNFont& font) const override { return surface_.GetFont(font); }
    double GetLineDist(const TRptLabelListe& liste) const override {
        return surface_.ToPixels(liste.prLineDist);
    }
    QPen GetRulePen() const override {
        return surface_.GetPen(output_.Weight, Report.DefaultFont.Color);
    }
    // Messages are printed in the default font, which also determines the height of their lines.
    const TZNFont& GetMessageFont(const TRptLabel&) const override { return Report.DefaultFont; }

private:
    const TZNReportPrintBase& output_;
    const TOutputSurface& surface_;
};

TZNReportPrintBase::TZNReportPrintBase(TZNReportWriter& report, TReportHead head)
    : ReportWriter(report),
      Zeilen(report.ZeilenListe),
      FktStr(MLText(report.ListTitel)),
      head_(std::move(head)),
      DatumStr(report.GetListDatumOrNow()) {}

// --- Sizes ---

void TZNReportPrintBase::BeginOutput(TOutputSurface& surface, const TPageSetup& setup) {
    surface_ = &surface;
    prSeitentrennen = setup.Seitentrennen;
    const QRect area = ComputePrintArea(setup.Margins);
    prLRand = surface.ToUnits(area.x() - surface.Printable.x());
    prORand = surface.ToUnits(area.y() - surface.Printable.y());
    LineWakt = surface.ToUnits(area.width());
    DruckHoehe = surface.ToUnits(area.height());

    const TZNFontMetrics standard = surface.Measure(ReportWriter.DefaultFont);
    ColW = Rounded(setup.Gap * standard.CharWidth / surface.PixelFaktor);
    Weight = standard.Step;
    DefLineDist = standard.Descent;
    DefLineH = standard.Height + standard.ExternalLeading;

    const TFontMeasure measure = [&](const TZNFont& font) { return surface.Measure(font); };
    ReportWriter.HeaderLabelListe.SetPrinterLineHeight(measure, DefLineH, DefLineDist);
    for (TRptLabelListe& liste : ReportWriter.RptLabelListe) {
        liste.SetPrinterLineHeight(measure, DefLineH, DefLineDist);
    }
    CheckWidthAndConfirm(area.width(), standard.CharWidth);
}

// The margins include what the printer can't reach.
QRect TZNReportPrintBase::ComputePrintArea(const QMargins& margins) const {
    const QRect wanted = QRect(QPoint(), surface_->Paper).marginsRemoved(margins);
    const QRect area = wanted.intersected(surface_->Printable);
    if (!wanted.isValid() || area.isEmpty()) {
        throw EError(MLText("Die Raender lassen keinen Platz auf der Seite").toStdString());
    }
    return area;
}

void TZNReportPrintBase::CheckWidthAndConfirm(int druckBreite, int charWidth) {
    int lineWFull = ReportWriter.HeaderLabelListe.GetPrinterGesamtBreite();
    for (const TRptLabelListe& liste : ReportWriter.RptLabelListe) {
        lineWFull = std::max(lineWFull, liste.GetPrinterGesamtBreite());
    }
    isTooWide_ = druckBreite + SheetTolerance < lineWFull;
    const bool headTooWide = DoPrintHeader && druckBreite < HeadLetters * charWidth;
    if (!ShowBox || !(isTooWide_ || headTooWide)) return;

    // The first output of an automatic report may ask, although it runs unattended: the user is
    // still there.
    const TAttendedScope starting;
    const TWaitCursor usual(false);
    if (!FrageNein(ReportWriter.ReportForm, "Bericht ist zu breit fuer diesen Drucker",
                   "Sie sollten den Ausdruck abbrechen und das Berichts-Layout anpassen.\\\\n"
                   "Trotzdem drucken?")) {
        Abort();
    }
}

int TZNReportPrintBase::GetLineHeight(int zTyp) const {
    if (zTyp == ztHeader || zTyp > ztListe) return ReportWriter.ColumnsOfLineType(zTyp).prLineH;
    if (zTyp == ztLeer) return Rounded(DefLineH / 2.0);
    return IsPageControl(zTyp) ? 0 : DefLineH;
}

// --- Page breaks ---

int TZNReportPrintBase::HeightWithFollowing(int followingLines) const {
    const int end = std::min<int>(aktZeile + followingLines + 1, std::ssize(Zeilen));
    int height = 0;
    for (int i = aktZeile; i < end; ++i) height += GetLineHeight(Zeilen[i].zTyp);
    return height;
}

bool TZNReportPrintBase::FitsOnPage(int followingLines) const {
    return aktPosY + HeightWithFollowing(followingLines) <= prORand + DruckHoehe;
}

bool TZNReportPrintBase::FitsOnNewPage(int followingLines) const {
    int first = aktZeile;
    while (first < std::ssize(Zeilen) && IsPageControl(Zeilen[first].zTyp)) ++first;
    const bool beginsGroup = first < std::ssize(Zeilen) && Zeilen[first].zTyp == ztHeader;
    int y = firstPosY_;
    if (!beginsGroup && LastHeader) {
        y += GetLineHeight(ztHeader) + GetLineHeight(ztLeer);
        for (const TReportZeile* zeile : SubHeaders) y += GetLineHeight(zeile->zTyp);
    }
    return y + HeightWithFollowing(followingLines) <= prORand + DruckHoehe;
}

bool TZNReportPrintBase::NeedsNewPage() const {
    if (Seite == 0) return true;
    const TReportZeile& zeile = Zeilen[aktZeile];
    switch (zeile.zTyp) {
    case ztHeader:
        return (prSeitentrennen && hasPrintedLine_) || !FitsOnPage(LinesAfterHeader);
    case ztFF:
        return true;
    case ztCondFF:
        return !FitsOnPage(CondFFLineCount(zeile)) && FitsOnNewPage(CondFFLineCount(zeile));
    case ztResetPageNo:
        return !FitsOnPage(0);
    default: {
        // Prevents the last text line from standing alone on the next page.
        const bool isFollowed =
            aktZeile + 1 < std::ssize(Zeilen) && IsText(Zeilen[aktZeile + 1].zTyp);
        return !FitsOnPage(isFollowed ? 1 : 0);
    }
    }
}

// Skips blank lines, horizontal lines and page breaks, since no page should begin with them.
void TZNReportPrintBase::SkipBreakLines() {
    for (; !AtEnd(); ++aktZeile) {
        const int zTyp = Zeilen[aktZeile].zTyp;
        if (IsText(zTyp)) return;
        if (zTyp == ztResetPageNo && Seite != 0) Seite = -1;
        if (!IsPageControl(zTyp)) lastBlock_ = nullptr;
        AfterLine();
    }
}

void TZNReportPrintBase::PrintPages() {
    aktZeile = Seite = 0;
    hasPrintedLine_ = false;
    LastHeader = lastBlock_ = nullptr;
    SubHeaders.clear();
    for (; !AtEnd(); ++aktZeile) {
        if (NeedsNewPage()) {
            SkipBreakLines();
            if (AtEnd()) return;
            StartPage();
        }
        PrintReportLine();
        AfterLine();
    }
}

void TZNReportPrintBase::StartPage() {
    const bool beginsGroup = Zeilen[aktZeile].zTyp == ztHeader;
    IsTrennseite = beginsGroup && prSeitentrennen && hasPrintedLine_;
    NewPage();
    IsTrennseite = false;
    Seite = std::max(Seite, 0) + 1;
    aktPosY = prORand;

    PrintPictures();
    if (DoPrintHeader) {
        PrintPageHead();
        PrintColumnHeadings();
    }
    firstPosY_ = aktPosY;
    if (!beginsGroup) PrintContinuation();
}

// --- The top of a page ---

void TZNReportPrintBase::PrintPictures() {
    const QPoint offset = surface_->Printable.topLeft();
    const auto x = [&](int mm) { return surface_->ToUnits(mm * 10 - offset.x()); };
    const auto y = [&](int mm) { return surface_->ToUnits(mm * 10 - offset.y()); };
    for (const TGrafikFeld& feld : ReportWriter.GrafikListe) {
        const QImage& picture = pictures_.Get(feld.Dateiname);
        if (picture.isNull()) continue;
        const int left = x(feld.XPos);
        const int top = y(feld.YPos - PictureHeight(picture, feld.Breite));
        surface_->DrawPicture({left, top, x(feld.XPos + feld.Breite) - left, y(feld.YPos) - top},
                              picture);
    }
}

void TZNReportPrintBase::PrintRule(int y) {
    surface_->DrawRule(prLRand, prLRand + LineWakt, y, Weight, ReportWriter.DefaultFont.Color);
}

void TZNReportPrintBase::PrintPageHead() {
    const TZNFont& font = ReportWriter.DefaultFont;
    const int gap = surface_->ToUnits(ColW);
    const int left = prLRand + gap, right = prLRand + LineWakt - gap;
    const auto printLine = [&](const QString& leftText, const QString& rightText) {
        aktPosY += DefLineH;
        const int rightBegin = right - surface_->TextWidth(rightText, font);
        surface_->DrawText(left, rightBegin - gap, aktPosY - DefLineDist, leftText, font, Left);
        surface_->DrawText(left, right, aktPosY - DefLineDist, rightText, font, Right);
    };

    aktPosY += Weight + 1;
    PrintRule(aktPosY);
    aktPosY += 2 * Weight;
    printLine(head_.WKStr, DatumStr);
    if (head_.PrintExtraLine2) printLine(head_.L2LeftStr, head_.L2RightStr);
    const QString seite = MLText("Seite") + ' ' + QString::number(Seite);
    printLine(FktStr, seite);
    PrintProgCaption(left + surface_->TextWidth(FktStr, font) + gap,
                     right - surface_->TextWidth(seite, font) - gap, aktPosY);
    aktPosY += Weight;
    PrintRule(aktPosY);
    aktPosY += DefLineH;
}

void TZNReportPrintBase::PrintProgCaption(int left, int right, int bottom) {
    TZNFont font = ReportWriter.DefaultFont;
    StrToFontStyle({}, font);
    font.Size = Rounded(font.Size * 2 / 3.0);
    const QString caption = ' ' + MLText(FullProgramName()) + ' ';
    const bool fits = surface_->TextWidth(caption, font) <= right - left;
    surface_->DrawText(left, right, bottom - surface_->Measure(font).Descent, caption, font,
                       fits ? Centred : Left);
}

void TZNReportPrintBase::PrintColumnHeadings() {
    for (const TRptLabelListe& liste : ReportWriter.RptLabelListe) {
        if (!liste.HeaderAusgeben) continue;
        const QRectF rect = surface_->ToPixels(QRect(prLRand, aktPosY, LineWakt, DefLineH));
        DrawOnCanvas([this, &liste, rect](TReportCanvas& canvas) {
            canvas.DrawCaptions(liste, rect, ReportWriter.DefaultFont);
        });
        aktPosY += DefLineH;
    }
    aktPosY += DefLineH;
}

void TZNReportPrintBase::PrintContinuation() {
    if (LastHeader && !LastHeader->Zeilentext.isEmpty()) RepeatGroupHeader();
    const int zTyp = Zeilen[aktZeile].zTyp;
    const bool belongsToBlock = zTyp > ztListe && zTyp != ztListe + ReportWriter.BlockLabelNr;
    if (lastBlock_ && belongsToBlock) PrintLine(*lastBlock_, fsItalic);
}

void TZNReportPrintBase::RepeatGroupHeader() {
    const TRptLabelListe& header = ReportWriter.HeaderLabelListe;
    const QString forts = MLText("(Forts.)");
    const TZNFont font = WithAddedStyles(ReportWriter.DefaultFont, fsItalic);
    const int gap = surface_->ToUnits(ColW);
    const int left = surface_->ToUnits(header.GetPrinterGesamtBreite() - ColW) + 3 * gap;
    const int right = LineWakt - gap;
    const bool isBeside = header.IsVisible() && left + surface_->TextWidth(forts, font) <= right;
    PrintLine(*LastHeader, fsItalic, isBeside ? left - gap : LineWakt);
    if (isBeside) {
        surface_->DrawText(prLRand + left, prLRand + right, aktPosY - header.prLineDist, forts,
                           font);
    } else { // if there is no room beside the header's columns
        aktPosY += DefLineH;
        surface_->DrawText(prLRand, prLRand + right, aktPosY - DefLineDist, forts, font, Right);
    }
    aktPosY += GetLineHeight(ztLeer);

    if (SubHeaders.empty()) return;
    for (const TReportZeile* zeile : SubHeaders) PrintLine(*zeile);
    aktPosY += DefLineH;
}

// --- Lines ---

void TZNReportPrintBase::CollectSubHeaders() {
    SubHeaders.clear();
    if (!ReportWriter.SubHeaderAktiv) return;
    for (int i = aktZeile + 1; i < std::ssize(Zeilen); ++i) {
        const int zTyp = Zeilen[i].zTyp;
        if (zTyp == ztHeader || (zTyp <= ztListe && !SubHeaders.empty())) return;
        if (zTyp == ztListe + ReportWriter.SubHeaderLabelNr) SubHeaders.push_back(&Zeilen[i]);
    }
}

void TZNReportPrintBase::PrintReportLine() {
    const TReportZeile& zeile = Zeilen[aktZeile];
    if (zeile.zTyp == ztResetPageNo) Seite = -1;
    if (IsPageControl(zeile.zTyp)) return;
    if (zeile.zTyp == ztHeader) {
        LastHeader = &zeile;
        CollectSubHeaders();
    }
    if (zeile.zTyp <= ztListe) lastBlock_ = nullptr;
    if (zeile.zTyp == ztListe + ReportWriter.BlockLabelNr) lastBlock_ = &zeile;
    PrintLine(zeile);
    if (zeile.zTyp != ztLeer) hasPrintedLine_ = true;
}

void TZNReportPrintBase::PrintLine(const TReportZeile& zeile, TFontStyles styles) {
    PrintLine(zeile, styles, zeile.zTyp == ztLog ? LineWakt - surface_->ToUnits(ColW) : LineWakt);
}

void TZNReportPrintBase::PrintLine(const TReportZeile& zeile, TFontStyles styles, int width) {
    const int height = GetLineHeight(zeile.zTyp);
    const QRectF rect = surface_->ToPixels(QRect(prLRand, aktPosY, width, height));
    DrawOnCanvas(
        [&zeile, rect, styles](TReportCanvas& canvas) { canvas.DrawZeile(zeile, rect, styles); });
    aktPosY += height;
}

// If the report is too wide, cuts the drawing off at the right margin.
void TZNReportPrintBase::DrawOnCanvas(std::function<void(TReportCanvas&)> drawing) {
    surface_->Draw([this, drawing = std::move(drawing)](QPainter& painter) {
        TCanvas canvas(painter, *this);
        if (!isTooWide_) return drawing(canvas);
        const int height = surface_->ToUnits(surface_->Paper.height());
        painter.save();
        painter.setClipRect(surface_->ToPixels(QRect(0, 0, prLRand + LineWakt, height)));
        drawing(canvas);
        painter.restore();
    });
}
