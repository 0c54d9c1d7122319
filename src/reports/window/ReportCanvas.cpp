/*
 * Lays out report lines and captions as positioned texts and then draws them. Layout turns each
 * visible, non-empty field or caption into a text with font, colour and span, and FitLineTexts
 * then handles the line as a whole. Positions are relative to the line's left edge, which is added
 * only when drawing.
 */
#include "reports/window/ReportCanvas.h"

#include <QFontMetricsF>

#include <algorithm>

void TReportCanvas::DrawText(QPainter& painter, TSpan span, double baseline, const QString& text,
                             const QFont& font, const QColor& color, int alignment) {
    if (text.isEmpty() || span.Width <= 0) return;
    // The text starts at 0 because DrawTexts adds span.Left.
    std::vector<TLineText> texts{{0, text, font, color, alignment, 0, span.Width}};
    FitLineTexts(texts, span.Width, 0, painter.device());
    DrawTexts(painter, texts, span.Left, baseline);
}

const TZNFont& TReportCanvas::GetColumnFont(const TRptLabel& column) const {
    return column.Font ? *column.Font : Report.DefaultFont;
}

const TZNFont& TReportCanvas::GetMessageFont(const TRptLabel& column) const {
    return GetColumnFont(column);
}

// Splits the line at its TABs and matches the fields to the columns by position. "A\tB\t" gives
// "A" from 0 to 1, then "B" from 2 to 3, and ends at start 4. Fields beyond the last column are
// dropped.
std::vector<TLineText> TReportCanvas::LayOutLine(const TReportZeile& zeile, double width,
                                                 TFontStyles styles) {
    const TRptLabelListe& liste = Report.ColumnsOfLineType(zeile.zTyp);
    const bool hasColumns = zeile.zTyp == ztHeader || zeile.zTyp > ztListe;
    std::vector<TLineText> texts;
    // Each field ends with a TAB. A line without columns may have no TAB.
    qsizetype start = 0;
    for (int i = 0; i < liste.Count() && start < zeile.Zeilentext.size(); ++i) {
        qsizetype end = zeile.Zeilentext.indexOf('\t', start);
        if (end < 0) end = zeile.Zeilentext.size();
        QString text = zeile.Zeilentext.mid(start, end - start);
        // Moves on before any field is skipped, so a hidden column still uses up its field and the
        // later ones stay in their columns.
        start = end + 1;

        const TRptLabel& column = liste[i];
        if (text.isEmpty() || (hasColumns && !column.ShowField)) continue;
        const TFontStyles fieldStyles = ParseRptFontStyle(text);
        // Checked again because a field may hold nothing but style marks.
        if (text.isEmpty()) continue;
        const TZNFont font = WithAddedStyles(
            hasColumns ? GetColumnFont(column) : GetMessageFont(column), fieldStyles | styles);
        TSpan span = GetSpan(column);
        if (!hasColumns) {
            // In a line without columns, fields may extend to the right edge, and the first field
            // begins at the left edge.
            if (i == 0) span.Left = 0;
            // Uses the Left set above: with a width of 500, the first field gets all 500, and a
            // field at 120 gets 380.
            span.Width = width - span.Left;
        }
        // Without columns the format is 0, so the text starts at the left of its span.
        texts.push_back({i, text, GetFont(font), font.Color, hasColumns ? column.Format : 0,
                         span.Left, span.Width});
    }
    FitLineTexts(texts, width, GetGap(), Painter.device());
    return texts;
}

std::vector<TLineText> TReportCanvas::LayOutCaptions(const TRptLabelListe& liste, double width,
                                                     const TZNFont& font) {
    std::vector<TLineText> texts;
    for (int i = 0; i < liste.Count(); ++i) {
        const TRptLabel& column = liste[i];
        if (!column.ShowField || column.Caption.isEmpty()) continue;
        const TSpan span = GetSpan(column);
        // Keeps the column's index even if columns before it were skipped.
        texts.push_back(
            {i, column.Caption, GetFont(font), font.Color, column.Format, span.Left, span.Width});
    }
    FitLineTexts(texts, width, GetGap(), Painter.device());
    return texts;
}

void TReportCanvas::DrawTexts(QPainter& painter, const std::vector<TLineText>& texts, double left,
                              double baseline) {
    for (const TLineText& text : texts) {
        // Never negative, so a text wider than its span starts at the span's left edge instead of
        // before it.
        const double unused = std::max(0.0, text.Width - text.TextWidth);
        if (painter.font() != text.Font) painter.setFont(text.Font);
        painter.setPen(text.Color);
        // Format 0 aligns left, 1 centres and 2 aligns right. A text 60 wide in a span of 100
        // leaves 40 unused and is moved by 0, 20 or 40.
        painter.drawText(QPointF(left + text.Left + unused * text.Format / 2, baseline), text.Text);
    }
}

void TReportCanvas::DrawZeile(const TReportZeile& zeile, const QRectF& rect, TFontStyles styles) {
    // Blank lines, page breaks and page number resets draw nothing. A rule is drawn across the
    // middle of its rectangle.
    switch (zeile.zTyp) {
    case ztLeer:
    case ztFF:
    case ztCondFF:
    case ztResetPageNo:
        return;
    case ztStrich: {
        const double middle = rect.top() + rect.height() / 2;
        Painter.setPen(GetRulePen());
        Painter.drawLine(QPointF(rect.left(), middle), QPointF(rect.right(), middle));
        return;
    }
    default:
        // The baseline lies above the bottom by the line distance of this line type's columns.
        DrawTexts(Painter, LayOutLine(zeile, rect.width(), styles), rect.left(),
                  rect.bottom() - GetLineDist(Report.ColumnsOfLineType(zeile.zTyp)));
    }
}

void TReportCanvas::DrawCaptions(const TRptLabelListe& liste, const QRectF& rect,
                                 const TZNFont& font) {
    // Raises the baseline by the font's descent, so that the lower parts of letters stay inside
    // the rectangle.
    const double descent = QFontMetricsF(GetFont(font), Painter.device()).descent();
    DrawTexts(Painter, LayOutCaptions(liste, rect.width(), font), rect.left(),
              rect.bottom() - descent);
}
