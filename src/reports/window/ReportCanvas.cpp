#include "reports/window/ReportCanvas.h"

#include <QFontMetricsF>

void TReportCanvas::DrawFieldText(TSpan span, double baseline, const QString& text,
                                  const TZNFont& font, int format) {
    if (text.isEmpty() || span.Width <= 0) return;
    const QFont drawn = GetFont(font);
    const QFontMetricsF metrics(drawn, Painter.device());
    const double unused = span.Width - metrics.horizontalAdvance(text);
    const double left = span.Left + (format == 2 ? unused : format == 1 ? unused / 2 : 0);

    Painter.setFont(drawn);
    Painter.setPen(font.Color);
    if (unused >= 0) {
        Painter.drawText(QPointF(left, baseline), text);
        return;
    }
    const double height = metrics.height();
    Painter.save();
    Painter.setClipRect(QRectF(span.Left, baseline - height, span.Width, 2 * height),
                        Qt::IntersectClip);
    Painter.drawText(QPointF(left, baseline), text);
    Painter.restore();
}

void TReportCanvas::DrawLine(const TReportZeile& zeile, const QRectF& rect, TFontStyles styles) {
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
        break;
    }

    const TRptLabelListe& liste = Report.GetLabelListe(zeile.zTyp);
    const bool hasColumns = zeile.zTyp == ztHeader || zeile.zTyp > ztListe;
    const double baseline = rect.bottom() - GetLineDist(liste);
    // Each field ends with a TAB; a message may have none.
    qsizetype start = 0;
    for (int i = 0; i < liste.Count() && start < zeile.Zeilentext.size(); ++i) {
        qsizetype end = zeile.Zeilentext.indexOf('\t', start);
        if (end < 0) end = zeile.Zeilentext.size();
        QString text = zeile.Zeilentext.mid(start, end - start);
        start = end + 1;

        const TRptLabel& column = liste[i];
        if (text.isEmpty() || (hasColumns && !column.ShowField)) continue;
        const TFontStyles own = ParseRptFontStyle(text);
        const TZNFont font = WithStyles(column.Font.value_or(Report.DefaultFont), own | styles);
        TSpan span = GetSpan(column);
        if (!hasColumns) {
            // Messages begin at the left edge and are as long as they like.
            if (i == 0) span.Left = 0;
            span.Width = rect.width() - span.Left;
        }
        span.Left += rect.left();
        DrawFieldText(span, baseline, text, font, hasColumns ? column.Format : 0);
    }
}

void TReportCanvas::DrawCaptions(const TRptLabelListe& liste, const QRectF& rect,
                                 const TZNFont& font) {
    const double baseline =
        rect.bottom() - QFontMetricsF(GetFont(font), Painter.device()).descent();
    for (const TRptLabel& column : liste) {
        if (!column.ShowField) continue;
        TSpan span = GetSpan(column);
        span.Left += rect.left();
        DrawFieldText(span, baseline, column.Caption, font, column.Format);
    }
}
